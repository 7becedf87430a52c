// A blur whose weights fall off as the square of a triangle, for the filters that model a surface.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/Threads/Parallel.h"

namespace orv {

// Grey of 8 or 16 bits, or colours of 24 or 64; the alpha of those stays. At the edges only what lies inside counts.
// Empty for other formats, for a radius outside 1 to 248, when stopped and without memory.
[[nodiscard]] CDIBPtr SmoothDIBBits(const CDIB& source, int radius, const Progress& progress = {});

} // namespace orv
