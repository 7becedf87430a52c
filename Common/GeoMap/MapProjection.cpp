#include "Common/GeoMap/MapProjection.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double s_radius = MapWorldSize / 2 / std::numbers::pi;
constexpr double s_lastLatitude = 85.0511287;
constexpr double s_equatorKilometres = 40075.017;

double ToRadians(double degrees)
{
    return degrees * std::numbers::pi / 180;
}

} // namespace

MapPoint ToMapPoint(const GeoPosition& position)
{
    const double sine
        = std::sin(ToRadians(std::clamp(position.latitude.GetDegrees(), -s_lastLatitude, s_lastLatitude)));
    const double x = MapWorldSize / 2 + ToRadians(position.longitude.GetDegrees()) * s_radius;
    const double y = MapWorldSize / 2 - s_radius * std::log((1 + sine) / (1 - sine)) / 2;
    const auto within = [](double value) { return static_cast<int32_t>(std::clamp(value, 0., MapWorldSize - 1)); };
    return {within(x), within(y)};
}

GeoPosition ToGeoPosition(QPointF worldPixel)
{
    const double x = worldPixel.x() - std::floor(worldPixel.x() / MapWorldSize) * MapWorldSize;
    const double longitude = (x - MapWorldSize / 2) / s_radius;
    const double latitude = std::atan(std::sinh((MapWorldSize / 2 - worldPixel.y()) / s_radius));
    const auto toDegrees = [](double radians) { return GeoCoordinate(radians * 180 / std::numbers::pi); };
    return {toDegrees(latitude), toDegrees(longitude)};
}

double KilometresPerWorldPixel(double latitude)
{
    return s_equatorKilometres * std::cos(ToRadians(std::clamp(latitude, -s_lastLatitude, s_lastLatitude)))
        / MapWorldSize;
}
