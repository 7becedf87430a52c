// Tables over the circle of hues, in 256 steps, for what acts on some colours only.
#pragma once

#include "Common/PImage/Colour/CAdvancedColorProcessorParams.h"

namespace orv {

using HueTable = std::array<float, 256>;

// From the values of the eight bands, red to magenta: level within each band, soft between them.
[[nodiscard]] HueTable BuildHueWeightTable(const std::array<float, 8>& bands);

// How much a colour belongs to a selection of the colour wheel, 0 to 1.
class CColorMembership {
public:
    explicit CColorMembership(const ColorWheelSelection& selection);
    [[nodiscard]] float operator()(int hueStep, int saturationStep) const
    {
        return m_hues[size_t(hueStep)] * m_saturations[size_t(saturationStep)];
    }

private:
    HueTable m_hues{}, m_saturations{};
};

} // namespace orv
