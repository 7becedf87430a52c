// CGeoTagScript: which part of the world a map shows, and all that moves it. It knows no window.
//
// "Pixels" are those of the map's window, from its upper left corner.
#pragma once

#include "Common/GeoMap/MapProjection.h"

#include <QObject>
#include <QSize>

#include <functional>

enum class MapType : int { Streets = 0, BuiltIn = 1 }; // as settings store it

// Where the map opens.
struct MapViewState {
    GeoPosition center{GeoCoordinate(20), GeoCoordinate(0)};
    int zoom = 2;
    MapType type = MapType::Streets;

    [[nodiscard]] static MapViewState Load();
    void Save() const;
};

class CGeoTagScript : public QObject {
    Q_OBJECT

public:
    static constexpr int FirstZoom = 1, LastZoom = 19;
    static constexpr int ClosestStreets = 16, ClosestTowns = 10; // for a single place

    explicit CGeoTagScript(const MapViewState& state);

    void ResizeMap(QSize size);
    [[nodiscard]] MapViewState GetState() const { return {GetMapCenter(), m_zoom, m_type}; }

    [[nodiscard]] GeoPosition GetMapCenter() const { return ToGeoPosition(m_center); }
    [[nodiscard]] int GetMapZoom() const { return m_zoom; }
    [[nodiscard]] MapType GetMapType() const { return m_type; }
    void SetMapType(MapType type);
    void SetMapBounds(const GeoBounds& bounds); // all of it, with some room around

    void PanMapBy(QPointF pixels);                          // the map follows the pointer: the other way than the view
    void ZoomMapIn(QPointF fixed) { ZoomAround(fixed, 1); } // what lies there stays there
    void ZoomMapOut(QPointF fixed) { ZoomAround(fixed, -1); }

    [[nodiscard]] GeoPosition GetGeoLocation(QPointF pixel) const;
    // The one that is nearest to the middle: the world is there as often as there is room.
    [[nodiscard]] QPointF GetPixel(MapPoint point) const;
    void ForEachPixel(MapPoint point, double margin, const std::function<void(QPointF)>& visit) const; // in sight
    // The first pixel of the window, counted from that of the world.
    [[nodiscard]] QPointF GetOrigin() const;

Q_SIGNALS:
    void Moved(); // also after all that follows
    void ZoomChanged();
    void TypeChanged();

private:
    [[nodiscard]] double Factor() const { return MapPixelsPerWorldPixel(m_zoom); }
    void ZoomAround(QPointF fixed, int steps);
    void MoveTo(QPointF center, int zoom);

    QPointF m_center; // in world pixels
    int m_zoom;
    MapType m_type;
    QSize m_size;
};
