// CD2DEffectSkinTune: smooths what has the colour of skin, and lets it glow.
#pragma once

#include "Common/PImage/Effects/Detail/CD2DEffectLocalToneMap.h"

namespace orv {

class CD2DEffectSkinTune : public CSurroundEffect {
public:
    void SetSmoothing(float strength) { m_smoothing = ClampProperty(strength, 0, 1); }
    void SetGlow(float strength) { m_glow = ClampProperty(strength, 0, 1); }
    void SetRadius(float partOfDiagonal) { m_radius = ClampProperty(partOfDiagonal, 0, 1); }

    // The radius that a slider of 0 to 1 stands for.
    [[nodiscard]] static float RadiusOfSlider(float position) { return position * position * 0.02F + 0.0005F; }

    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    [[nodiscard]] bool Prepare(const Progress& progress) override;
    [[nodiscard]] bool IsNeutral() const { return m_smoothing == 0 && m_glow == 0; }

    float m_smoothing = 0, m_glow = 0, m_radius = 0.01F;
    CD2DEffectLocalToneMap m_smooth;
};

} // namespace orv
