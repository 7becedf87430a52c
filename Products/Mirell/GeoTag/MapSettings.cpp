#include "Products/Mirell/GeoTag/MapSettings.h"

#include "Common/Settings/COptions.h"

#include <QHostAddress>
#include <QUrl>

using namespace Qt::StringLiterals;

orv::RegKey OpenMapKey()
{
    orv::RegKey key;
    key.OpenWithMachineDefaults(QString::fromUtf16(orv::ApplicationKeyPath) + u"\\Map"_s);
    return key;
}

MapServices MapServices::GetDefault()
{
    return {u"https://tile.openstreetmap.org/{z}/{x}/{y}.png"_s, u"© OpenStreetMap contributors"_s, {}};
}

MapServices MapServices::Load()
{
    const orv::RegKey key = OpenMapKey();
    const MapServices usual = GetDefault();
    return {key.GetString(u"TileAddress"_s, usual.tiles), key.GetString(u"TileCredit"_s, usual.credit),
        key.GetString(u"PlaceService"_s, usual.places)};
}

bool MapServices::Save() const
{
    const orv::RegKey key = OpenMapKey();
    orv::CRegistryTransaction together;
    (void)key.SetString(u"TileAddress"_s, tiles);
    (void)key.SetString(u"TileCredit"_s, credit);
    (void)key.SetString(u"PlaceService"_s, places);
    return together.Commit() == orv::RegResult::Done;
}

bool IsTileAddress(const QString& address)
{
    const QUrl url(QString(address).remove(u'{').remove(u'}'));
    return url.isValid() && (url.scheme() == u"https" || url.scheme() == u"http") && !url.host().isEmpty()
        && address.contains(u"{z}") && address.contains(u"{x}") && address.contains(u"{y}");
}

bool IsSafeServiceAddress(const QString& address)
{
    const QUrl url(address, QUrl::StrictMode);
    const bool isHere = url.host() == u"localhost" || QHostAddress(url.host()).isLoopback();
    return url.isValid() && !url.host().isEmpty() && (url.scheme() == u"https" || (url.scheme() == u"http" && isHere));
}
