// CD2DEffectLCE: brightens what lies in dark surroundings and darkens what lies in bright ones.
#pragma once

#include "Common/PImage/Effects/Detail/CD2DEffectLocalToneMap.h"

namespace orv {

class CD2DEffectLCE : public CSurroundEffect {
public:
    void SetBrightening(float strength) { m_brightening = ClampProperty(strength, 0, 1); }
    void SetDarkening(float strength) { m_darkening = ClampProperty(strength, 0, 1); }

    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    [[nodiscard]] bool Prepare(const Progress& progress) override;
    [[nodiscard]] bool IsNeutral() const { return m_brightening == 0 && m_darkening == 0; }

    float m_brightening = 0, m_darkening = 0;
    CD2DEffectLocalToneMap m_base;
};

} // namespace orv
