// The way from a colour's grey through the colour, on which saturation and levels move it.
#pragma once

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

// 0 is grey, 1 the colour itself.
[[nodiscard]] inline Rgb Saturated(Rgb colour, float factor, int most)
{
    const float grey = float(79 * colour.red + 156 * colour.green + 21 * colour.blue) * ((1 - factor) / 256);
    return EachChannel(colour, [=](int value) { return Saturate(float(value) * factor + grey, most); });
}

} // namespace orv
