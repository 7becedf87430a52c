#include "Common/PImage/Colour/CVibranceHueWeights.h"

#include "Common/PImage/Curves.h"

#include <algorithm>

namespace orv {

void CVibranceHueWeights::Compute(const Shape& shape)
{
    const auto bell = [](float hue, int percent, int width) {
        return IP_MakeGaussianCurve(hue * Steps, 0, float(percent) / 100, std::max(float(width) / 5, 0.01F), Steps);
    };
    const auto skin = bell(0.054F, shape.skinAmount, shape.skinWidth);
    const auto red = bell(0.001F, shape.redAmount, shape.redWidth),
               redAgain = bell(0.999F, shape.redAmount, shape.redWidth);
    for (size_t i = 0; i < Steps; ++i) {
        const float spared = std::max({skin[i], red[i], redAgain[i]});
        m_raising[i] = 1 - spared;
        m_weakening[i] = 1 - spared / 3;
    }
}

} // namespace orv
