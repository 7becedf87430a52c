#include "reel/FramePlacement.h"

#include <algorithm>
#include <array>

namespace {

constexpr int s_referenceWidth = 1280; // frames have the same sizes on all screens
constexpr int s_reach = 30;            // of a screen's edge
constexpr QPoint s_firstPlace(10, 10);

QPoint LastPlaceOn(const QRect& monitor, QSize frame)
{
    return {monitor.x() + monitor.width() - frame.width(), monitor.y() + monitor.height() - frame.height()};
}

} // namespace

QSize GetFrameSize(int size)
{
    const int width = s_referenceWidth / std::array{6, 4, 2}[static_cast<size_t>(std::clamp(size, 0, 2))];
    return {width, width * 3 / 4};
}

QPoint FitRectToMonitors(const QRect& frame, const Monitors& monitors)
{
    const auto holds = [&](const QPoint& corner) {
        return std::ranges::find_if(monitors, [&](const QRect& monitor) { return monitor.contains(corner); });
    };
    const auto first = holds(frame.topLeft()), second = holds(frame.bottomRight());
    if (monitors.isEmpty() || (first != monitors.end() && second != monitors.end()))
        return frame.topLeft(); // it may lie across two screens
    if (first == monitors.end() && second == monitors.end())
        return monitors.first().topLeft();
    const QRect& monitor = first != monitors.end() ? *first : *second;
    const QPoint last = LastPlaceOn(monitor, frame.size());
    return {std::max(monitor.x(), std::min(frame.x(), last.x())), std::max(monitor.y(), std::min(frame.y(), last.y()))};
}

QPoint SnapToMonitorEdges(const QRect& frame, const Monitors& monitors)
{
    for (const QRect& monitor : monitors) {
        if (!monitor.contains(frame))
            continue;
        const auto snap = [](int place, int first, int last) {
            return place - first <= s_reach ? first : last - place <= s_reach ? last : place;
        };
        const QPoint last = LastPlaceOn(monitor, frame.size());
        return {snap(frame.x(), monitor.x(), last.x()), snap(frame.y(), monitor.y(), last.y())};
    }
    return frame.topLeft();
}

QPoint PlaceNewFrame(QSize size, const QList<QRect>& frames, const Monitors& monitors)
{
    if (frames.isEmpty()) {
        const QRect screen = monitors.value(0);
        return {screen.x() + screen.width() - size.width() - 35, screen.y() + 35};
    }
    const auto findOn = [&](const QRect& place) {
        return std::ranges::find_if(frames, [&](const QRect& frame) { return frame.intersects(place); });
    };
    // Beside the last one, or in the next row; where another one lies, beside that.
    QPoint place = s_firstPlace;
    QRect beside = findOn({place, size}) == frames.end() ? QRect() : frames.last();
    for (qsizetype tries = 0; !beside.isNull() && tries <= frames.size(); ++tries) {
        place = {beside.x() + beside.width() + 2, beside.y()};
        if (place.x() + size.width() > s_referenceWidth)
            place = {s_firstPlace.x(), beside.y() + beside.height() + 2};
        const auto other = findOn({place, size});
        beside = other == frames.end() ? QRect() : *other;
    }
    place = FitRectToMonitors({place, size}, monitors);
    while (std::ranges::any_of(frames, [&](const QRect& frame) { return frame.topLeft() == place; }))
        place += QPoint(24, 24); // where the screen is full, each can still be seen
    return place;
}
