// Luma: how bright a colour looks, taken from its stored values.
#pragma once

#include <algorithm>

namespace orv {

[[nodiscard]] constexpr float Luma(float red, float green, float blue)
{
    return 0.3F * red + 0.59F * green + 0.11F * blue;
}

// To 0 to `most`, without a branch. Not-a-number becomes 0.
[[nodiscard]] constexpr float Limited(float value, float most = 1)
{
    return std::min(std::max(0.0F, value), most);
}

[[nodiscard]] constexpr float Mix(float from, float to, float part)
{
    return from + (to - from) * part;
}

} // namespace orv
