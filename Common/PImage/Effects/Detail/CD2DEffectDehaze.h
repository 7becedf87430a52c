// CD2DEffectDehaze: takes the veil of the air from a picture, by its dark channel (He, Sun, Tang), and brings back the
// texture that lay behind it.
#pragma once

#include "Common/PImage/Effects/Detail/CD2DEffectLocalToneMap.h"

namespace orv {

class CD2DEffectDehaze : public CSurroundEffect {
public:
    void SetAmount(float amount) { m_amount = ClampProperty(amount, 0, 1); }
    void SetQualityLevel(int level) { m_qualityLevel = std::clamp(level, 0, 2); } // 0 leaves the texture

    [[nodiscard]] QRect MapOutputRectToInputRect(size_t input, const QRect& output) const override;
    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    [[nodiscard]] bool Prepare(const Progress& progress) override;
    [[nodiscard]] Planes MakeVeil(const Progress& progress);
    [[nodiscard]] CPlane WithClarity(CPlane luma, const CPlane& veil) const;

    float m_amount = 0;
    int m_qualityLevel = 1;

    CD2DEffectLocalToneMap m_base;
    CPlane m_veil;                                    // the least channel of a reduced and blurred copy
    float m_airlight = 1;                             // how bright the haze itself is
    std::vector<std::vector<float>> m_clarityWeights; // of each level's blur
};

} // namespace orv
