#include "Common/PImage/Effects/CD2DEffectExposure.h"

#include <algorithm>
#include <cmath>

namespace orv {

void CD2DEffectExposure::RenderTile(const EffectTile& output, std::span<const EffectTile> /*in place*/) const
{
    const float gain = std::exp2(m_exposure);
    const float slope = 1 + m_contrast;
    for (int y = output.area.top(); y <= output.area.bottom(); ++y) {
        const float* alpha = output.Row(3, y);
        for (int plane = 0; plane < 3; ++plane) {
            float* value = output.Row(plane, y);
            // Middle grey of a premultiplied colour is half its alpha.
            for (int x = 0; x < output.area.width(); ++x) {
                const float moved = (value[x] * gain - 0.5F * alpha[x]) * slope + 0.5F * alpha[x];
                value[x] = std::min(std::max(moved, 0.0F), alpha[x]);
            }
        }
    }
}

} // namespace orv
