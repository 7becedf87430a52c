#include "Products/Mirell/GeoTag/CGeoTagScript.h"

#include "Common/Platform/RegistryStore.h"
#include "Common/Settings/COptions.h"
#include "Products/Mirell/GeoTag/MapSettings.h"

#include <cmath>
#include <cstring>

using namespace Qt::StringLiterals;

MapViewState MapViewState::Load()
{
    const orv::RegKey key = OpenMapKey();
    const MapViewState usual;
    const auto read = [&key](const QString& name, const GeoCoordinate& otherwise, double most) {
        const auto bytes = key.QueryValue(name);
        double degrees = 0;
        if (!bytes || bytes->size() != sizeof degrees)
            return otherwise;
        std::memcpy(&degrees, bytes->constData(), sizeof degrees);
        return std::abs(degrees) <= most ? GeoCoordinate(degrees) : otherwise;
    };
    return {{read(u"CenterLat"_s, usual.center.latitude, 90), read(u"CenterLng"_s, usual.center.longitude, 180)},
        std::clamp(static_cast<int>(key.GetDWORD(u"Zoom"_s, static_cast<uint32_t>(usual.zoom))),
            CGeoTagScript::FirstZoom, CGeoTagScript::LastZoom),
        key.GetDWORD(u"Type"_s, 0) == 0 ? MapType::Streets : MapType::BuiltIn};
}

void MapViewState::Save() const
{
    const orv::RegKey key = OpenMapKey();
    const orv::CRegistryTransaction together;
    for (const auto& [name, coordinate] :
        {std::pair(u"CenterLat"_s, center.latitude), {u"CenterLng"_s, center.longitude}}) {
        const double degrees = coordinate.GetDegrees();
        (void)key.SetBinary(name, QByteArrayView(reinterpret_cast<const char*>(&degrees), sizeof degrees));
    }
    (void)key.SetDWORD(u"Zoom"_s, static_cast<uint32_t>(zoom));
    (void)key.SetDWORD(u"Type"_s, static_cast<uint32_t>(type));
}

CGeoTagScript::CGeoTagScript(const MapViewState& state)
    : m_zoom(state.zoom)
    , m_type(state.type)
{
    const MapPoint center = ToMapPoint(state.center);
    m_center = QPointF(center.x, center.y);
}

void CGeoTagScript::ResizeMap(QSize size)
{
    m_size = size;
    MoveTo(m_center, m_zoom);
}

void CGeoTagScript::SetMapType(MapType type)
{
    if (std::exchange(m_type, type) == type)
        return;
    Q_EMIT TypeChanged();
    Q_EMIT Moved();
}

void CGeoTagScript::SetMapBounds(const GeoBounds& bounds)
{
    const MapPoint southWest = ToMapPoint(bounds.southWest), northEast = ToMapPoint(bounds.northEast);
    double width = static_cast<double>(northEast.x) - southWest.x;
    if (width < 0)
        width += MapWorldSize; // across the date line
    const double height = static_cast<double>(southWest.y) - northEast.y;
    const QSizeF room = QSizeF(m_size) * .8;
    int zoom = m_type == MapType::Streets ? ClosestStreets : ClosestTowns;
    while (zoom > FirstZoom
        && (width * MapPixelsPerWorldPixel(zoom) > room.width()
            || height * MapPixelsPerWorldPixel(zoom) > room.height()))
        --zoom;
    MoveTo({southWest.x + width / 2, northEast.y + height / 2}, zoom);
}

void CGeoTagScript::PanMapBy(QPointF pixels)
{
    MoveTo(m_center - pixels / Factor(), m_zoom);
}

void CGeoTagScript::ZoomAround(QPointF fixed, int steps)
{
    const int zoom = std::clamp(m_zoom + steps, FirstZoom, LastZoom);
    const QPointF offset = fixed - QRectF(QPointF(), m_size).center();
    MoveTo(m_center + offset / Factor() - offset / MapPixelsPerWorldPixel(zoom), zoom);
}

// Around the world as often as one likes, but not beyond the poles.
void CGeoTagScript::MoveTo(QPointF center, int zoom)
{
    const bool zooms = std::exchange(m_zoom, std::clamp(zoom, FirstZoom, LastZoom)) != m_zoom;
    const double half = std::min(m_size.height() / 2 / Factor(), MapWorldSize / 2);
    m_center = {center.x() - std::floor(center.x() / MapWorldSize) * MapWorldSize,
        std::clamp(center.y(), half, MapWorldSize - half)};
    if (zooms)
        Q_EMIT ZoomChanged();
    Q_EMIT Moved();
}

GeoPosition CGeoTagScript::GetGeoLocation(QPointF pixel) const
{
    return ToGeoPosition((GetOrigin() + pixel) / Factor());
}

QPointF CGeoTagScript::GetPixel(MapPoint point) const
{
    const double dx = std::remainder(point.x - m_center.x(), MapWorldSize), dy = point.y - m_center.y();
    return QRectF(QPointF(), m_size).center() + QPointF(dx, dy) * Factor();
}

void CGeoTagScript::ForEachPixel(MapPoint point, double margin, const std::function<void(QPointF)>& visit) const
{
    const QPointF middle = GetPixel(point);
    if (middle.y() < -margin || middle.y() > m_size.height() + margin)
        return;
    const double world = MapWorldSize * Factor();
    const double first = middle.x() - std::floor((middle.x() + margin) / world) * world;
    for (double x = first; x <= m_size.width() + margin; x += world)
        visit({x, middle.y()});
}

QPointF CGeoTagScript::GetOrigin() const
{
    return m_center * Factor() - QRectF(QPointF(), m_size).center();
}
