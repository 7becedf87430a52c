// The usual zooms, through which keys and wheel go in every view.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>

namespace orv {

constexpr std::array ZoomSteps{1, 2, 3, 5, 7, 10, 15, 20, 30, 50, 70, 100, 150, 200, 300, 500, 700, 1000, 2000, 3000,
    5000, 7000, 10000}; // percent

// The next one in this direction; at the ends the last one.
[[nodiscard]] inline double NextZoomStep(double zoom, int direction)
{
    const int percent = int(std::lround(zoom * 100));
    const auto above = std::ranges::upper_bound(ZoomSteps, percent);
    if (direction > 0)
        return (above == ZoomSteps.end() ? ZoomSteps.back() : *above) / 100.0;
    const auto notBelow = std::ranges::lower_bound(ZoomSteps, percent);
    return (notBelow == ZoomSteps.begin() ? ZoomSteps.front() : *(notBelow - 1)) / 100.0;
}

} // namespace orv
