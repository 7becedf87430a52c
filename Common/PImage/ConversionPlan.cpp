#include "Common/PImage/ConversionPlan.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>

namespace orv {

namespace {

constexpr std::array s_formats{FormatRGB555, FormatBGR24, FormatRGBA64, FormatGray1, FormatGray4, FormatGray8,
    FormatGray16, FormatPalette1, FormatPalette4, FormatPalette8, FormatBGRA32};

// Rows: from; columns: to; both in the order above.
constexpr int8_t s_costs[11][11] = {
    {0, 1, 3, 10, 8, 6, 7, 9, 5, 4, 2},
    {3, 0, 2, 10, 8, 6, 7, 9, 5, 4, 1},
    {3, 2, 0, 10, 8, 7, 6, 9, 5, 4, 1},
    {7, 8, 10, 0, 2, 4, 6, 1, 3, 5, 9},
    {5, 6, 8, 10, 0, 2, 4, 9, 1, 3, 7},
    {6, 3, 5, 10, 8, 0, 2, 9, 7, 1, 4},
    {6, 4, 1, 10, 8, 2, 0, 9, 7, 3, 5},
    {5, 3, 4, 9, 8, 6, 7, 0, 1, 2, 10},
    {5, 2, 3, 10, 8, 6, 7, 9, 0, 1, 4},
    {4, 1, 3, 10, 8, 5, 6, 9, 7, 0, 2},
    {3, 2, 1, 10, 8, 6, 7, 9, 5, 4, 0},
};

} // namespace

int IP_GetConversionCost(PixelFormat from, PixelFormat to)
{
    const auto row = std::ranges::find(s_formats, from), column = std::ranges::find(s_formats, to);
    return row == s_formats.end() || column == s_formats.end()
        ? -1
        : s_costs[row - s_formats.begin()][column - s_formats.begin()];
}

PixelFormat IP_ChooseBestPixelFormat(PixelFormat from, std::span<const PixelFormat> formats)
{
    PixelFormat best = FormatNone;
    int lowest = -1;
    for (size_t i = formats.size(); i-- > 0;) {
        const int cost = IP_GetConversionCost(from, formats[i]);
        if (cost >= 0 && (lowest < 0 || cost < lowest)) {
            best = formats[i];
            lowest = cost;
        }
    }
    return best;
}

} // namespace orv
