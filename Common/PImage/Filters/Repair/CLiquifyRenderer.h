// CLiquifyRenderer: a picture as if it were wet paint. It keeps where each point of the result comes from, on a grid
// that is the same for the picture at any scale. Places are shares of the picture, from its top left.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/Threads/Parallel.h"

#include <QPointF>
#include <QVector2D>

namespace orv {

class CLiquifyRenderer {
public:
    struct Brush {
        double radius = 0.2;      // a share of the picture's width
        double feathering = 0.25; // the share of the radius over which it fades
        double pressure = 1;
    };

    explicit CLiquifyRenderer(QSize picture);

    void AddDispMapSegment(const Brush& brush, QPointF start, QPointF end);
    void AddBulgePoint(const Brush& brush, QPointF centre) { Swell(brush, centre, 1); }
    void AddPinchPoint(const Brush& brush, QPointF centre) { Swell(brush, centre, -1); }
    void RestoreAtPoint(const Brush& brush, QPointF centre);

    // `fill` shows where the picture was pulled away from its edge. Empty when stopped, and without memory.
    [[nodiscard]] CDIBPtr Render(const CDIBPtr& picture, ColorQuad fill, const Progress& progress = {}) const;

private:
    void Swell(const Brush& brush, QPointF centre, float direction);
    // `change(place, weight)` gives the new displacement of each grid point under the brush.
    template<typename Change>
    void Dab(const Brush& brush, QPointF centre, const Change& change);
    template<typename Sample>
    void RenderRow(const CDIB& source, CDIB& result, int y, const Sample* fill) const;
    [[nodiscard]] QVector2D ToGrid(QPointF share) const;
    [[nodiscard]] QVector2D At(QVector2D place) const;

    QSize m_grid;
    std::vector<QVector2D> m_map; // from a point to its origin, in cells
    QRect m_touched;
};

} // namespace orv
