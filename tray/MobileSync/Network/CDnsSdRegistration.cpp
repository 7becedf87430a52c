#include "tray/MobileSync/Network/CDnsSdRegistration.h"

#include "tray/MobileSync/Protocol/Traces.h"

#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusObjectPath>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>

using namespace Qt::StringLiterals;

namespace {

const QString s_avahi = u"org.freedesktop.Avahi"_s;

} // namespace

CDnsSdRegistration::CDnsSdRegistration(DnsSdService service, std::function<void(bool isAnnounced)> onChange)
    : m_service(std::move(service))
    , m_onChange(std::move(onChange))
    , m_watcher(s_avahi, m_bus)
{
    qDBusRegisterMetaType<QList<QByteArray>>();
    connect(&m_watcher, &QDBusServiceWatcher::serviceRegistered, this, &CDnsSdRegistration::Register);
    connect(&m_watcher, &QDBusServiceWatcher::serviceUnregistered, this, [this] {
        m_group.clear();
        m_onChange(false);
    });
    Register();
}

CDnsSdRegistration::~CDnsSdRegistration()
{
    if (!m_group.isEmpty())
        m_bus.send(QDBusMessage::createMethodCall(s_avahi, m_group, s_avahi + u".EntryGroup"_s, u"Free"_s));
}

void CDnsSdRegistration::Register()
{
    if (!m_group.isEmpty() || !m_bus.isConnected())
        return;
    const auto call = QDBusMessage::createMethodCall(s_avahi, u"/"_s, s_avahi + u".Server"_s, u"EntryGroupNew"_s);
    auto* const watcher = new QDBusPendingCallWatcher(m_bus.asyncCall(call), this);
    connect(watcher, &QDBusPendingCallWatcher::finished, this, [this, watcher] {
        watcher->deleteLater();
        const QDBusPendingReply<QDBusObjectPath> reply = *watcher;
        if (reply.isError() || !m_group.isEmpty()) {
            qCInfo(logPhone) << "not announced:" << reply.error().message();
            return;
        }
        m_group = reply.value().path();
        // On this computer, and with its own name.
        Call(u"AddService"_s,
            Identify()
                + QVariantList{QString(), QString(), QVariant::fromValue(ushort(m_service.port)),
                    QVariant::fromValue(MakeTxtRecord())});
        Call(u"Commit"_s, {}, m_onChange);
    });
}

void CDnsSdRegistration::UpdateTxtRecord(const QList<QPair<QByteArray, QByteArray>>& items)
{
    if (items == m_service.txtItems)
        return;
    m_service.txtItems = items;
    if (!m_group.isEmpty())
        Call(u"UpdateServiceTxt"_s, Identify() + QVariantList{QString(), QVariant::fromValue(MakeTxtRecord())});
}

QVariantList CDnsSdRegistration::Identify() const
{
    constexpr int anyNetwork = -1, anyProtocol = -1;
    return {anyNetwork, anyProtocol, uint(0), m_service.name, m_service.type};
}

// Each item has a length of one byte.
QList<QByteArray> CDnsSdRegistration::MakeTxtRecord() const
{
    QList<QByteArray> record;
    for (const auto& [key, value] : m_service.txtItems)
        if (const QByteArray item = value.isEmpty() ? key : key + '=' + value; !key.isEmpty() && item.size() <= 255)
            record.append(item);
    return record;
}

void CDnsSdRegistration::Call(
    const QString& method, const QVariantList& arguments, const std::function<void(bool)>& then)
{
    auto call = QDBusMessage::createMethodCall(s_avahi, m_group, s_avahi + u".EntryGroup"_s, method);
    call.setArguments(arguments);
    auto* const watcher = new QDBusPendingCallWatcher(m_bus.asyncCall(call), this);
    connect(watcher, &QDBusPendingCallWatcher::finished, this, [watcher, method, then] {
        watcher->deleteLater();
        if (watcher->isError())
            qCWarning(logPhone) << method << watcher->error().message();
        if (then)
            then(!watcher->isError());
    });
}
