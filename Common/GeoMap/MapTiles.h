// The built-in map as tiles: land, borders and the names of places, in the colours of the theme.
#pragma once

#include "Common/GeoMap/CMapData.h"

#include <QColor>
#include <QFont>
#include <QImage>

struct MapTile {
    int zoom, x, y;

    auto operator<=>(const MapTile&) const = default;
};

struct MapLook {
    QColor sea, land, border, text;
    QFont font;
};

// On any thread, in a few milliseconds. `scale`: pixels of the screen for each pixel of the map.
[[nodiscard]] QImage PaintMapTile(const CMapData& data, const MapTile& tile, const MapLook& look, qreal scale = 1);
