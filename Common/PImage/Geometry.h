// Turning and mirroring pixel buffers. Empty results as in Convert.h.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"

namespace orv {

// Clockwise by 0, 90, 180 or 270 degrees; other full quarters are brought there, anything else gives nothing.
[[nodiscard]] CDIBPtr IP_Rotate90(const CDIBPtr& source, int degrees, const Progress& progress = {});

// Left and right change places, top and bottom, or both. Neither gives a copy.
[[nodiscard]] CDIBPtr IP_Flip(const CDIBPtr& source, bool mirror, bool flip, const Progress& progress = {});

} // namespace orv
