#include "Common/PImage/Colour/ColorCubeQuantizer.h"

namespace orv {

namespace {

// 0 to 63, each once in 8 x 8 pixels and as far as possible from its neighbours in value.
constexpr int Pattern(int x, int y)
{
    int value = 0;
    for (int bit = 0; bit < 3; ++bit)
        value |= ((x ^ y) >> bit & 1) << (5 - 2 * bit) | (y >> bit & 1) << (4 - 2 * bit);
    return value;
}

// At most half the distance between two levels, up or down.
constexpr int PatternOffset(int x, int y, int levels)
{
    return (63 - 2 * Pattern(x & 7, y & 7)) * 255 / (128 * (levels - 1));
}

std::array<int, 3> ChooseLevels(int colours)
{
    if (colours == 240)
        return {5, 8, 6};
    int side = 2;
    while ((side + 1) * (side + 1) * (side + 1) <= colours)
        ++side;
    std::array<int, 3> levels{side, side, side};
    for (const size_t channel : {1, 2, 0}) { // green first: the eye sees it best
        const int more = levels[0] * levels[1] * levels[2] / levels[channel] * (levels[channel] + 1);
        if (more > colours)
            break;
        ++levels[channel];
    }
    return levels;
}

} // namespace

ColorCubeQuantizer::ColorCubeQuantizer(int colours, Dithering dithering, int width)
    : m_dithering(dithering)
    , m_width(width)
    , m_levels(ChooseLevels(colours))
    , m_diffuser(width)
{
    const auto value = [&](int level, size_t channel) {
        return uint8_t((level * 255 + (m_levels[channel] - 1) / 2) / (m_levels[channel] - 1));
    };
    for (int blue = 0; blue < m_levels[0]; ++blue)
        for (int green = 0; green < m_levels[1]; ++green)
            for (int red = 0; red < m_levels[2]; ++red)
                m_palette.push_back({value(blue, 0), value(green, 1), value(red, 2), 0});

    const std::array<int, 3> steps{m_levels[1] * m_levels[2], m_levels[2], 1};
    for (size_t channel = 0; channel < 3; ++channel)
        for (int i = 0; i < 256; ++i)
            m_numbers[channel][size_t(i)] = uint8_t((i * (m_levels[channel] - 1) + 127) / 255 * steps[channel]);
}

void ColorCubeQuantizer::MapRow(const uint8_t* from, uint8_t* to, int row)
{
    if (m_dithering == Dithering::ErrorDiffusion) {
        m_diffuser.MapRow(
            from, to, nullptr, [this](int blue, int green, int red) { return FindNearest(blue, green, red); },
            [this](int number) { return m_palette[size_t(number)]; });
        return;
    }
    for (int x = 0; x < m_width; ++x, from += 3) {
        const auto shifted = [&](int channel) {
            const int offset = m_dithering == Dithering::Ordered ? PatternOffset(x, row, m_levels[size_t(channel)]) : 0;
            return std::clamp(from[channel] + offset, 0, 255);
        };
        to[x] = uint8_t(FindNearest(shifted(0), shifted(1), shifted(2)));
    }
}

void MapRowTo555(const uint8_t* from, uint16_t* to, int pixels, int row, bool ordered)
{
    for (int x = 0; x < pixels; ++x, from += 3) {
        const auto five = [&](int channel) {
            return ordered ? (std::clamp(from[channel] + PatternOffset(x, row, 32), 0, 255) * 31 + 127) / 255
                           : from[channel] >> 3;
        };
        to[x] = uint16_t(five(2) << 10 | five(1) << 5 | five(0));
    }
}

} // namespace orv
