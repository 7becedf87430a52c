// Where positions lie on a map: a square world in the projection that all web maps use.
//
// It is 2^29 pixels wide, which is zoom 21 with tiles of 256 pixels. At zoom z a distance is 2^(21 - z) times smaller.
#pragma once

#include "Common/Metadata/GeoCoordinate.h"

#include <QPointF>

inline constexpr int MapLastZoom = 21;
inline constexpr int MapTileSize = 256;
inline constexpr double MapWorldSize = 1 << 29;

struct MapPoint {
    int32_t x, y;
};

// Places beyond 85 degrees stand at the edge.
[[nodiscard]] MapPoint ToMapPoint(const GeoPosition& position);
[[nodiscard]] GeoPosition ToGeoPosition(QPointF worldPixel); // one beyond the date line comes back on the other side

[[nodiscard]] inline double MapPixelsPerWorldPixel(double zoom)
{
    return std::exp2(zoom - MapLastZoom);
}
[[nodiscard]] double KilometresPerWorldPixel(double latitude);
