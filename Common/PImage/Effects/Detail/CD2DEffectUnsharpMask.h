// CD2DEffectUnsharpMask: sharpens brightness, and leaves the colours, which would only fringe.
#pragma once

#include "Common/PImage/Effects/Detail/CD2DEffectGaussianBlur.h"

namespace orv {

class CD2DEffectUnsharpMask : public CSurroundEffect {
public:
    void SetStrength(float strength) { m_strength = ClampProperty(strength, -1, 1); }
    void SetRadius(float pixels) { m_blur.SetStandardDeviation(ClampProperty(pixels, 0, 1000) / 2); }
    // The higher, the more is faint texture, such as noise, left alone.
    void SetThreshold(float threshold) { m_threshold = ClampProperty(threshold, 0, 1); }
    // How much of the halo is let through that goes beyond a pixel's brightest and darkest neighbour.
    void SetDetail(float percent) { m_detailPercent = ClampProperty(percent, 0, 100); }

    CD2DEffectUnsharpMask() { SetRadius(0); }

    [[nodiscard]] QRect MapOutputRectToInputRect(size_t input, const QRect& output) const override;
    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    [[nodiscard]] bool Prepare(const Progress& progress) override { return PrepareInner(m_blur, progress); }

    float m_strength = 0, m_threshold = 0, m_detailPercent = 0;
    CD2DEffectGaussianBlur m_blur;
};

} // namespace orv
