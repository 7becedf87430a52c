// Hue, saturation and lightness for effects: without branches, so that loops over pixels become vectors.
#pragma once

#include "Common/PImage/Effects/TilePixels.h"

#include <cmath>

namespace orv {

// All from 0 to 1. Greys have the hue 0.
struct FloatHsl {
    float hue, saturation, lightness;
};

[[nodiscard]] inline FloatHsl ToHsl(TileColour colour)
{
    const float most = colour.Most(), least = colour.Least(), range = most - least;
    const float sixths = most == colour.red ? colour.green - colour.blue
        : most == colour.green              ? colour.blue - colour.red + 2 * range
                                            : colour.red - colour.green + 4 * range;
    const float hue = sixths / std::max(6 * range, 1e-9F);
    return {
        hue - std::floor(hue), Limited(range / std::max(1 - std::abs(most + least - 1), 1e-6F)), (most + least) / 2};
}

// The hue may lie outside 0 to 1.
[[nodiscard]] inline TileColour FromHsl(FloatHsl tone)
{
    const float swing = Limited(tone.saturation) * std::min(tone.lightness, 1 - tone.lightness);
    const auto channel = [&](float ownHue) { // full within a sixth of its own hue, empty beyond a third
        const float away = tone.hue - ownHue, towardsOpposite = std::abs(away - std::floor(away) - 0.5F);
        return tone.lightness + swing * std::min(std::max(12 * towardsOpposite - 3, -1.0F), 1.0F);
    };
    return {channel(0), channel(1.0F / 3), channel(2.0F / 3)};
}

// `amount` from -1, black, to 1, white.
[[nodiscard]] inline float Lightened(float value, float amount)
{
    return value + amount * (amount > 0 ? 1 - value : value);
}

[[nodiscard]] inline TileColour Lightened(TileColour colour, float amount)
{
    return EachChannel([amount](float value) { return Lightened(value, amount); }, colour);
}

} // namespace orv
