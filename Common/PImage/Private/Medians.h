// Middle values without branches, so that loops over them become vector code.
#pragma once

#include <algorithm>

namespace orv {

template<typename T>
[[nodiscard]] T Median3(T a, T b, T c)
{
    return std::max(std::min(a, b), std::min(std::max(a, b), c));
}

template<typename T>
[[nodiscard]] T Median5(T a, T b, T c, T d, T e)
{
    return Median3(c, std::max(std::min(a, b), std::min(d, e)), std::min(std::max(a, b), std::max(d, e)));
}

} // namespace orv
