// ApplyCurve: the part of all filters that change each colour value by itself.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/Threads/Parallel.h"

#include <functional>

namespace orv {

// `curve` takes and gives 0 (black) to 1; it is asked once for each value that a channel can have. Alpha stays.
// Empty when stopped, without memory and for pixels of 5-5-5 bits.
[[nodiscard]] CDIBPtr ApplyCurve(
    const CDIBPtr& source, const std::function<double(double)>& curve, const Progress& progress = {});

} // namespace orv
