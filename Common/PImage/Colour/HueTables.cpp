#include "Common/PImage/Colour/HueTables.h"

#include <algorithm>
#include <cmath>

namespace orv {

HueTable BuildHueWeightTable(const std::array<float, 8>& bands)
{
    // Red comes twice, before and behind the others. Each band is level from 10 degrees inside of its borders.
    constexpr std::array<float, 10> borders{-43, 0, 47, 80, 143, 195, 235, 280, 327, 370};
    HueTable table{};
    for (size_t step = 0; step < table.size(); ++step) {
        const float degrees = float(step) * 1.40625F;
        size_t nearest = 0;
        for (size_t band = 0; band < 9; ++band) {
            const float outside = std::max({borders[band] + 10 - degrees, degrees - borders[band + 1] + 10, 0.0F});
            table[step] += bands[band % 8] * std::exp(-0.005F * outside * outside);
            if (band < 8 && std::abs(degrees - borders[band + 1]) < std::abs(degrees - borders[nearest + 1]))
                nearest = band;
        }
        const auto [low, high] = std::minmax(bands[nearest], bands[(nearest + 1) % 8]);
        table[step] = std::clamp(table[step], low, high);
    }
    return table;
}

CColorMembership::CColorMembership(const ColorWheelSelection& selection)
{
    const float ramp = 0.3F * float(selection.Smoothness);
    const auto beyond
        = [&](int steps) { return steps <= 0 ? 1 : std::max(1 - float(steps) / std::max(ramp, 1.0F), 0.0F); };
    const int start = int(std::floor(256 * selection.HueRangeX)),
              width = int(std::floor(256 * selection.HueRangeY)) - start;
    const int low = int(255 * selection.SatRangeLow), high = int(255 * selection.SatRangeHigh);
    for (int step = 0; step < 256; ++step) {
        const int around = (step - start) & 255;
        m_hues[size_t(step)] = beyond(std::min(around - width, 256 - around));
        m_saturations[size_t(step)] = beyond(std::max(low - step, step - high));
    }
}

} // namespace orv
