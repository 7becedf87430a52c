// Masks that fade across a picture.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/Threads/Parallel.h"

namespace orv {

// Full up to the line through `full`, fading to nothing at the one through `empty`; both lines are square to the way
// between the two. Rows count from the bottom. Dithered, alike at each call. Equal points give a full mask.
// Empty when stopped and without memory.
[[nodiscard]] CDIBPtr MakeLinearGradientMask(QSize size, QPoint full, QPoint empty, const Progress& progress = {});

} // namespace orv
