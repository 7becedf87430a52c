// ApplyCurve: the part of all filters that change each colour value by itself.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/Threads/Parallel.h"

#include <functional>

namespace orv {

// `curve` takes and gives 0 (black) to 1; it is asked once for each value that a channel can have. Alpha stays.
// Formats: from 24 bits on, greys and palettes of 8 bits, 16-bit greys. Empty when stopped or without memory.
[[nodiscard]] CDIBPtr ApplyCurve(
    const CDIBPtr& source, const std::function<double(double)>& curve, const Progress& progress = {});

} // namespace orv
