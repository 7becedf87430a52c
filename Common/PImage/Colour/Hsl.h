// Colours as hue, saturation and lightness. Inline, since filters ask for each pixel.
#pragma once

#include "Common/PImage/Colour/Rgb.h"

#include <algorithm>
#include <cmath>

namespace orv {

// All from 0 to 1.
struct Hsl {
    static constexpr float NoHue = -1; // of greys

    float hue = NoHue, saturation = 0, lightness = 0;
};

[[nodiscard]] inline float WrapHue(float hue)
{
    return hue - std::floor(hue);
}

// `most` is the value of a full channel: 255 or 65535.
[[nodiscard]] inline Hsl RGBToHSL(Rgb colour, int most)
{
    const auto [red, green, blue] = colour;
    const auto [low, high] = std::minmax({red, green, blue});
    const float lightness = float(low + high) / float(2 * most);
    if (low == high)
        return {Hsl::NoHue, 0, lightness};
    const int range = high - low;
    const int sixths = high == red ? green - blue : high == green ? blue - red + 2 * range : red - green + 4 * range;
    return {
        WrapHue(float(sixths) / float(6 * range)), float(range) / float(most - std::abs(low + high - most)), lightness};
}

[[nodiscard]] inline Rgb HSLToRGB(Hsl tone, int most)
{
    const float swing = tone.hue == Hsl::NoHue ? 0 : tone.saturation * std::min(tone.lightness, 1 - tone.lightness);
    const auto channel = [&](float ownHue) { // full within a sixth of its own hue, empty beyond a third
        const float towardsOpposite = std::abs(WrapHue(tone.hue - ownHue) - 0.5F);
        return int((tone.lightness + swing * std::clamp(12 * towardsOpposite - 3, -1.0F, 1.0F)) * float(most) + 0.5F);
    };
    return {channel(0), channel(1.0F / 3), channel(2.0F / 3)};
}

} // namespace orv
