// A picture whose columns, or rows, change places.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Filters/CFilterParams.h"

#include <functional>

namespace orv {

// `whence(place, count)` tells where each comes from; one that would come from outside stays. For 8 bits and more.
[[nodiscard]] CDIBPtr RearrangeLines(const CDIB& source, bool columns, const CFilterParams& params,
    const std::function<int(int place, int count)>& whence);

} // namespace orv
