// CD2DEffectExposure: brightness in stops, and contrast around middle grey. The effect to imitate.
#pragma once

#include "Common/PImage/Effects/CPixelEffect.h"

namespace orv {

class CD2DEffectExposure : public CPixelEffect {
public:
    void SetExposure(float stops) { m_exposure = ClampProperty(stops, -5, 5); }
    void SetContrast(float contrast) { m_contrast = ClampProperty(contrast, -1, 1); }

    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    float m_exposure = 0, m_contrast = 0;
};

} // namespace orv
