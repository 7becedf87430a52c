// What the effects of a layer, such as bevel and outline, are made of.
#pragma once

#include "Common/PImage/Effects/CPixelEffect.h"

namespace orv {

// Fades its input.
class CD2DEffectAdjustAlpha : public CPixelEffect {
public:
    void SetAdjust(float opacity) { m_opacity = ClampProperty(opacity, 0, 1); }

    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    float m_opacity = 1;
};

// Makes a hard shape of a soft one, with an edge that is one pixel wide.
class CD2DEffectAlphaThreshold : public CPixelEffect {
public:
    void SetAlphaThreshold(float alpha) { m_threshold = ClampProperty(alpha, 0, 1); } // 0: all that can be seen
    void SetMaxOpacity(float opacity) { m_opacity = ClampProperty(opacity, 0, 1); }

    [[nodiscard]] QRect MapOutputRectToInputRect(size_t input, const QRect& output) const override;
    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    float m_threshold = 0, m_opacity = 1;
};

// Takes the brightness of its input as heights, and lights them. The result is opaque, and middle grey where flat.
class CD2DEffectEmboss : public CPixelEffect {
public:
    // In half turns: the light comes from the right at 0, from above at 0.5; it stands overhead at an elevation of 0.5.
    void SetAzimuth(float halfTurns) { m_azimuth = ClampProperty(halfTurns, -1, 1); }
    void SetElevation(float halfTurns) { m_elevation = ClampProperty(halfTurns, -1, 1); }
    void SetWeight(float weight) { m_weight = ClampProperty(weight, -10, 10); } // grows with the picture
    void SetScale(float scale)
    {
        m_scale = ClampProperty(scale, 0, 100);
    } // of the rendering, which makes slopes steeper

    [[nodiscard]] QRect MapOutputRectToInputRect(size_t input, const QRect& output) const override;
    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    float m_azimuth = 0, m_elevation = 0, m_weight = 0, m_scale = 1;
};

// Lights input 0 with the grey of input 1, as hard light: middle grey changes nothing.
class CD2DEffectBumpMapBlend : public CPixelEffect {
public:
    void SetExaggerate(float amount) { m_exaggerate = ClampProperty(amount, 0, 1); }

    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    float m_exaggerate = 0.5F;
};

} // namespace orv
