#include "Common/PImage/Filters/Geometry/PolygonSpanMap.h"

#include <algorithm>
#include <cmath>

namespace orv {

namespace {

int64_t Squared(QPoint way)
{
    return int64_t(way.x()) * way.x() + int64_t(way.y()) * way.y();
}

QPoint CentreOf(const Rect& rect)
{
    return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}

int Round(double length)
{
    return int(std::min(length + 0.5, 1e9));
}

} // namespace

QPolygon RasterisePolyline(const QPolygon& points)
{
    QPolygon chain;
    for (qsizetype i = 0; i + 1 < points.size(); ++i) {
        const QPoint way = points[i + 1] - points[i];
        const int steps = std::max(std::abs(way.x()), std::abs(way.y()));
        for (int step = 0; step < steps; ++step)
            chain << points[i]
                    + QPoint(int(std::lround(double(way.x()) * step / steps)),
                        int(std::lround(double(way.y()) * step / steps)));
    }
    return points.isEmpty() ? chain : chain << points.last();
}

std::optional<PolygonSpanMap> PolygonSpanMap::Build(const QPolygon& polygon)
{
    const QRect box = polygon.boundingRect();
    if (box.left() < 0 || box.top() < 0 || box.width() < 2 || box.height() < 2
        || std::max(box.right(), box.bottom()) > 1 << 24)
        return std::nullopt;
    PolygonSpanMap map;
    map.m_bounds = {box.left(), box.top(), box.right(), box.bottom()};
    map.m_rows.assign(size_t(box.bottom()) + 1, {box.right() + 1, -1});
    map.m_columns.assign(size_t(box.right()) + 1, {box.bottom() + 1, -1});
    const auto widen = [](Span& span, int to) { span = {std::min(span.low, to), std::max(span.high, to)}; };
    for (const QPoint pixel : RasterisePolyline(polygon)) {
        widen(map.m_rows[size_t(pixel.y())], pixel.x());
        widen(map.m_columns[size_t(pixel.x())], pixel.y());
    }
    return map;
}

bool PolygonSpanMap::ContainsPoint(QPoint point) const
{
    return point.y() >= 0 && point.y() <= m_bounds.bottom && point.x() >= m_rows[size_t(point.y())].low
        && point.x() <= m_rows[size_t(point.y())].high;
}

bool PolygonSpanMap::ContainsRect(const Rect& rect) const
{
    return rect.left <= rect.right && rect.top <= rect.bottom && ContainsPoint({rect.left, rect.top})
        && ContainsPoint({rect.right, rect.top}) && ContainsPoint({rect.left, rect.bottom})
        && ContainsPoint({rect.right, rect.bottom});
}

std::optional<Rect> PolygonSpanMap::FindLargestRect(std::optional<QPoint> near, Aspect aspect) const
{
    const QPoint aim
        = near.value_or(QPoint(m_bounds.left + (m_bounds.Width() + 1) / 2, m_bounds.top + (m_bounds.Height() + 1) / 2));
    Rect best;
    int64_t largest = 0, bestDistance = Squared(aim);
    for (int top = m_bounds.top; top <= m_bounds.bottom; ++top) {
        Span common{0, m_bounds.right};
        for (int bottom = top; bottom <= m_bounds.bottom; ++bottom) {
            common = {
                std::max(common.low, m_rows[size_t(bottom)].low), std::min(common.high, m_rows[size_t(bottom)].high)};
            const int room = common.high - common.low + 1, height = bottom - top + 1;
            int width = aspect ? Round(height * *aspect) : room;
            width -= width == room + 1;
            if (width > room || room <= 0)
                break;
            const int left = std::clamp(aim.x() - (width + 1) / 2, common.low, common.high - width + 1);
            const Rect rect{left, top, left + width - 1, bottom};
            const int64_t area = int64_t(width) * height, gain = area - largest, rim = 2 * (width + height),
                          distance = Squared(CentreOf(rect) - aim);
            if (gain > rim || (gain > 0 && distance <= bestDistance + 1)
                || (std::abs(gain) < rim && distance < bestDistance - 1)) {
                best = rect;
                bestDistance = distance;
                largest = std::max(largest, area);
            }
        }
    }
    return largest > 0 ? std::optional(best) : std::nullopt;
}

std::optional<Rect> PolygonSpanMap::MoveRectInside(const Rect& rect) const
{
    std::optional<Rect> best;
    int64_t shortest = INT64_MAX;
    for (int top = 0; rect.Height() >= 0 && top + rect.Height() <= m_bounds.bottom; ++top) {
        const Span first = m_rows[size_t(top)], last = m_rows[size_t(top + rect.Height())];
        const int low = std::max(first.low, last.low), high = std::min(first.high, last.high);
        if (rect.Width() < 0 || high - low < rect.Width())
            continue;
        const int left = std::clamp(rect.left, low, high - rect.Width());
        if (const int64_t way = Squared({left - rect.left, top - rect.top}); way < shortest) {
            shortest = way;
            best = Rect{left, top, left + rect.Width(), top + rect.Height()};
        }
    }
    return best;
}

Rect PolygonSpanMap::FitWhole(const Rect& rect, Aspect aspect, bool testCorners) const
{
    const QPoint centre = CentreOf(rect);
    const Rect largest = FindLargestRect(centre, aspect).value_or(Rect());
    int width = std::min(largest.Width(), rect.Width()), height = std::min(largest.Height(), rect.Height());
    const bool fits = rect.left >= largest.left && rect.top >= largest.top && rect.right < largest.right
        && rect.bottom < largest.bottom;
    if (aspect && !(testCorners && fits)) {
        const double area
            = std::min(double(largest.Width()) * largest.Height(), std::abs(double(rect.Width()) * rect.Height()));
        width = std::min(Round(std::sqrt(area * *aspect)), largest.Width());
        height = std::min(Round(width / *aspect), largest.Height());
    }
    const int left = centre.x() - width / 2, top = centre.y() - height / 2;
    const Rect sized{left, top, left + width, top + height};
    return MoveRectInside(sized).value_or(sized);
}

Rect PolygonSpanMap::FitCorner(Rect rect, bool movesRight, bool movesBottom, Aspect aspect) const
{
    const QPoint asked(movesRight ? rect.right : rect.left, movesBottom ? rect.bottom : rect.top);
    rect = ClampRect(rect, {0, 0, m_bounds.right, m_bounds.bottom});
    const auto inwards = [](int place, Span span, bool isLow, int most) {
        return isLow ? std::max(place, std::min(most, span.low)) : std::min(place, std::max(0, span.high));
    };
    QPoint fixed(movesRight ? rect.left : rect.right, movesBottom ? rect.top : rect.bottom);
    fixed.setX(inwards(fixed.x(), m_rows[size_t(fixed.y())], movesRight, m_bounds.right));
    fixed.setY(inwards(fixed.y(), m_columns[size_t(fixed.x())], movesBottom, m_bounds.bottom));

    const int across = movesRight ? 1 : -1, down = movesBottom ? 1 : -1;
    const auto frame = [&](int width, int height) {
        const QPoint moved = fixed + QPoint(across * width, down * height);
        return Rect{std::min(fixed.x(), moved.x()), std::min(fixed.y(), moved.y()), std::max(fixed.x(), moved.x()),
            std::max(fixed.y(), moved.y())};
    };
    const int widest = std::max(movesRight ? rect.right - fixed.x() : fixed.x() - rect.left, 0);
    const int highest = std::max(movesBottom ? rect.bottom - fixed.y() : fixed.y() - rect.top, 0);
    Rect best = frame(widest, highest);
    int64_t shortest = INT64_MAX;
    const auto consider = [&](int width, int height) {
        const int64_t way = Squared(fixed + QPoint(across * width, down * height) - asked);
        if (width >= 0 && way < shortest && ContainsRect(frame(width, height))) {
            shortest = way;
            best = frame(width, height);
        }
    };
    for (int width = widest; aspect && width >= 0; --width)
        consider(width, Round(width / *aspect));
    const auto roomIn
        = [&](int y) { return movesRight ? m_rows[size_t(y)].high - fixed.x() : fixed.x() - m_rows[size_t(y)].low; };
    for (int height = 0; !aspect && height <= highest; ++height)
        consider(std::min({widest, roomIn(fixed.y()), roomIn(fixed.y() + down * height)}), height);
    return best;
}

Rect PolygonSpanMap::FitEdge(Rect rect, FrameHandle handle, Aspect aspect) const
{
    using enum FrameHandle;
    rect = ClampRect(rect, {0, 0, m_bounds.right, m_bounds.bottom});
    const QPoint centre = CentreOf(rect);
    const bool movesRow = handle == Top || handle == Bottom;
    int32_t& edge = handle == Bottom ? rect.bottom
        : handle == Right            ? rect.right
        : handle == Left             ? rect.left
                                     : rect.top;
    for (;; edge += handle == Left || handle == Top ? 1 : -1) {
        if (aspect && movesRow) {
            const int width = Round(rect.Height() * *aspect);
            rect.left = centre.x() - (width + 1) / 2;
            rect.right = rect.left + width;
        } else if (aspect) {
            const int height = Round(rect.Width() / *aspect);
            rect.top = centre.y() - (height + 1) / 2;
            rect.bottom = rect.top + height;
        }
        if (ContainsRect(rect) || (movesRow ? rect.Height() : rect.Width()) == 0)
            return rect;
    }
}

bool PolygonSpanMap::ConstrainRect(Rect& rect, FrameHandle handle, Aspect aspect, bool testCorners) const
{
    using enum FrameHandle;
    if (!aspect && ContainsRect(rect))
        return true;
    if (handle < Whole || handle > Top || (aspect && !(*aspect > 0)))
        return false;
    if (handle == Whole)
        rect = FitWhole(rect, aspect, testCorners);
    else if (handle <= TopLeft)
        rect = FitCorner(
            rect, handle == BottomRight || handle == TopRight, handle == BottomRight || handle == BottomLeft, aspect);
    else
        rect = FitEdge(rect, handle, aspect);
    return ContainsRect(rect);
}

Rect ClampRect(Rect rect, const Rect& limits)
{
    const auto clamp = [](int value, int low, int high) { return std::max(std::min(value, high), low); };
    rect.right = clamp(rect.right, limits.left, limits.right);
    rect.bottom = clamp(rect.bottom, limits.top, limits.bottom);
    rect.left = clamp(rect.left, limits.left, rect.right);
    rect.top = clamp(rect.top, limits.top, rect.bottom);
    return rect;
}

void ClampPoints(QSize size, std::span<QPoint> points)
{
    for (QPoint& point : points)
        point
            = {std::max(std::min(point.x(), size.width() - 1), 0), std::max(std::min(point.y(), size.height() - 1), 0)};
}

} // namespace orv
