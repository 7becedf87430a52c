// PolygonSpanMap: keeps upright rectangles inside a convex outline, as a crop frame stays within a turned picture.
//
// HERE A RECTANGLE'S RIGHT AND BOTTOM BELONG TO IT. An outline isn't closed by itself: repeat its first point.
#pragma once

#include "Common/Base/Values.h"

#include <QPolygon>

#include <optional>
#include <span>
#include <vector>

namespace orv {

// Every pixel along the lines between the points.
[[nodiscard]] QPolygon RasterisePolyline(const QPolygon& points);

// What a person drags; the opposite corner or edge stays.
enum class FrameHandle { Whole, BottomRight, BottomLeft, TopRight, TopLeft, Bottom, Right, Left, Top };

class PolygonSpanMap {
public:
    using Aspect = std::optional<double>; // width by height, when that is to be kept

    // Nothing for an outline without an area or with a negative coordinate.
    [[nodiscard]] static std::optional<PolygonSpanMap> Build(const QPolygon& polygon);

    [[nodiscard]] bool ContainsPoint(QPoint point) const;
    [[nodiscard]] bool ContainsRect(const Rect& rect) const;

    // Of about equally large ones that nearest to the point, or to the middle.
    [[nodiscard]] std::optional<Rect> FindLargestRect(std::optional<QPoint> near = {}, Aspect aspect = {}) const;
    [[nodiscard]] std::optional<Rect> MoveRectInside(const Rect& rect) const; // by the shortest way

    // True when it lies inside afterwards. `testCorners`: a whole frame that fits keeps its size whatever its aspect.
    bool ConstrainRect(Rect& rect, FrameHandle handle, Aspect aspect = {}, bool testCorners = false) const;

private:
    struct Span {
        int low, high;
    };

    [[nodiscard]] Rect FitWhole(const Rect& rect, Aspect aspect, bool testCorners) const;
    [[nodiscard]] Rect FitCorner(Rect rect, bool movesRight, bool movesBottom, Aspect aspect) const;
    [[nodiscard]] Rect FitEdge(Rect rect, FrameHandle handle, Aspect aspect) const;

    std::vector<Span> m_rows, m_columns; // from 0 on
    Rect m_bounds;
};

[[nodiscard]] Rect ClampRect(Rect rect, const Rect& limits);
void ClampPoints(QSize size, std::span<QPoint> points);

} // namespace orv
