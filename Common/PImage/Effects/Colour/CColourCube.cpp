#include "Common/PImage/Effects/Colour/CColourCube.h"

#include <cmath>

namespace orv {

CColourCube::CColourCube(int levels, const std::function<TileColour(TileColour)>& formula)
    : m_levels(levels)
    , m_data(NumbersFor(levels))
{
    const auto value = [levels](int level) { return float(level) / float(levels - 1); };
    (void)ParallelRows(levels * levels, levels, [&](int first, int end) {
        float* to = &m_data[size_t(first) * size_t(levels) * 3];
        for (int row = first; row < end; ++row)
            for (int blue = 0; blue < levels; ++blue) {
                const TileColour colour = formula({value(row / levels), value(row % levels), value(blue)});
                to = std::ranges::copy(std::array{colour.red, colour.green, colour.blue}, to).out;
            }
    });
}

size_t CColourCube::NumbersFor(int levels)
{
    return levels < 2 || levels > MostLevels ? 0 : size_t(levels * levels * levels) * 3;
}

std::shared_ptr<const CColourCube> CColourCube::FromData(int levels, std::vector<float> data)
{
    if (data.empty() || data.size() != NumbersFor(levels))
        return nullptr;
    std::ranges::replace_if(
        data, [](float value) { return !std::isfinite(value); }, 0);
    CColourCube cube;
    cube.m_levels = levels;
    cube.m_data = std::move(data);
    return std::make_shared<const CColourCube>(std::move(cube));
}

} // namespace orv
