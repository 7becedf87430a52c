#include "tray/MobileSync/Network/Addresses.h"

#include "Common/Platform/Files.h"

#include <QNetworkInterface>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool IsUp(const QNetworkInterface& network)
{
    return network.flags().testFlags(QNetworkInterface::IsUp | QNetworkInterface::IsRunning);
}

// As the kernel lists it: name, destination, gateway ...; the default route has the destination 0.
QString GetDefaultInterface()
{
    const auto routes = orv::ReadWholeFile(u"/proc/net/route"_s);
    if (routes)
        for (const QByteArray& line : routes->split('\n'))
            if (const auto fields = line.split('\t'); fields.value(1) == "00000000")
                return QString::fromLatin1(fields.first());
    return {};
}

} // namespace

QHostAddress ToPlainAddress(const QHostAddress& address)
{
    bool isIPv4 = false;
    const quint32 number = address.toIPv4Address(&isIPv4);
    return isIPv4 ? QHostAddress(number) : address;
}

bool AcceptConnection(const QHostAddress& phone)
{
    const QHostAddress address = ToPlainAddress(phone);
    if (address.isLoopback())
        return true;
    for (const QString& network :
        {u"10.0.0.0/8"_s, u"172.16.0.0/12"_s, u"192.168.0.0/16"_s, u"169.254.0.0/16"_s, u"fc00::/7"_s, u"fe80::/10"_s})
        if (address.isInSubnet(QHostAddress::parseSubnet(network)))
            return true;
    for (const QNetworkInterface& network : QNetworkInterface::allInterfaces())
        for (const QNetworkAddressEntry& own : IsUp(network) ? network.addressEntries() : QList<QNetworkAddressEntry>())
            if (own.prefixLength() > 0 && address.isInSubnet(own.ip(), own.prefixLength()))
                return true;
    return false;
}

QHostAddress GetOwnAddress()
{
    QList<QNetworkInterface> networks = QNetworkInterface::allInterfaces();
    const QString first = GetDefaultInterface();
    const auto rank = [&](const QNetworkInterface& network) {
        const bool isLoopback = network.flags().testFlag(QNetworkInterface::IsLoopBack);
        return isLoopback ? 3 : network.name() == first ? 0 : 1;
    };
    std::ranges::stable_sort(networks, {}, rank);
    for (const QNetworkInterface& network : networks)
        for (const QNetworkAddressEntry& own : IsUp(network) ? network.addressEntries() : QList<QNetworkAddressEntry>())
            if (own.ip().protocol() == QAbstractSocket::IPv4Protocol)
                return own.ip();
    return {};
}
