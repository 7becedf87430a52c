// How large a picture becomes in a given space.
#pragma once

#include <QSize>

namespace orv {

// Fits a picture into a box without enlarging it; a side of 0 takes the picture's own. At least 1 x 1.
[[nodiscard]] QSize FitSize(int width, int height, int nativeWidth, int nativeHeight);

// The size with the same proportions and about this many pixels; it may enlarge.
[[nodiscard]] QSize FitByArea(int area, int width, int height);

} // namespace orv
