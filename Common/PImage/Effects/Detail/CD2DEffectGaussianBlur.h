// CD2DEffectGaussianBlur: softens a picture within an effect graph.
//
// A wide blur works on a reduced copy of the whole picture, which makes it ten times faster and no different to the
// eye. There the edges of the picture go on outside; a narrow one takes what its input has there.
#pragma once

#include "Common/PImage/Effects/Detail/CSurroundEffect.h"

namespace orv {

class CD2DEffectGaussianBlur : public CSurroundEffect {
public:
    void SetStandardDeviation(float pixels) { m_deviation = ClampProperty(pixels, 0, 500); }

    [[nodiscard]] QRect MapOutputRectToInputRect(size_t input, const QRect& output) const override;
    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    [[nodiscard]] bool Prepare(const Progress& progress) override;

    float m_deviation = 3;
    std::vector<float> m_weights;
    int m_reduction = 1; // of the copy; 1: there is none
    Planes m_blurredCopy;
};

} // namespace orv
