// Where a zoomed picture lies in a view. All lengths are pixels of the screen.
#pragma once

#include <QRect>

#include <algorithm>
#include <cmath>

namespace orv {

constexpr double MinZoom = 0.01, MaxZoom = 100;

inline QSize Scaled(QSize size, double by)
{
    return {std::max(int(std::lround(size.width() * by)), 1), std::max(int(std::lround(size.height() * by)), 1)};
}

// `scroll`: the point of the zoomed picture that stands at the view's corner, as far as there is room to scroll.
inline QRect PlaceIn(QSize view, QSize picture, QPointF scroll)
{
    const auto axis = [](int room, int length, double at) {
        return length <= room ? (room - length) / 2 : -std::clamp(int(std::lround(at)), 0, length - room);
    };
    return {
        {axis(view.width(), picture.width(), scroll.x()), axis(view.height(), picture.height(), scroll.y())}, picture};
}

// Where this part of a buffer lies when all of it is at `place`.
inline QRect PlaceOfPart(const QRect& part, QSize buffer, const QRect& place)
{
    const double across = double(place.width()) / buffer.width(), down = double(place.height()) / buffer.height();
    return QRectF(place.left() + part.left() * across, place.top() + part.top() * down, part.width() * across,
        part.height() * down)
        .toRect();
}

} // namespace orv
