// CD2DEffectClarity: more or less texture in the midtones, and two kinds of glow, all from a smoothed copy.
#pragma once

#include "Common/PImage/Effects/Detail/CD2DEffectGaussianBlur.h"
#include "Common/PImage/Effects/Detail/CD2DEffectLocalToneMap.h"

namespace orv {

class CD2DEffectClarity : public CSurroundEffect {
public:
    void SetClarity(float strength) { m_clarity = ClampProperty(strength, -1, 1); }
    void SetOrton(float strength) { m_orton = ClampProperty(strength, 0, 1); }
    void SetSoftLight(float strength) { m_softLight = ClampProperty(strength, 0, 1); }
    void SetTonalWidth(float width) { m_tonalWidth = ClampProperty(width, 0, 1); }
    void SetEnhancedEdgeProcessing(bool keepsEdges) { m_keepsEdges = keepsEdges; }
    void SetRadius(float partOfDiagonal) { m_radius = ClampProperty(partOfDiagonal, 0, 1); }

    [[nodiscard]] QRect MapOutputRectToInputRect(size_t input, const QRect& output) const override;
    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    [[nodiscard]] bool Prepare(const Progress& progress) override;

    float m_clarity = 0, m_orton = 0, m_softLight = 0, m_tonalWidth = 0.5F, m_radius = 0.01F;
    bool m_keepsEdges = true;

    CD2DEffectLocalToneMap m_toneMap;
    CD2DEffectGaussianBlur m_blur;
    CSurroundEffect* m_pBase = nullptr; // one of the two; null when there is nothing to do
};

} // namespace orv
