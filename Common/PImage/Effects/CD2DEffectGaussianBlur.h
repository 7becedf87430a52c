// CD2DEffectGaussianBlur: softens a picture within an effect graph; the edges of the picture go on outside.
//
// A wide blur works on a reduced copy of the whole picture, which makes it ten times faster and no different to the
// eye.
#pragma once

#include "Common/PImage/Effects/CPixelEffect.h"

namespace orv {

class CD2DEffectGaussianBlur : public CPixelEffect {
public:
    void SetStandardDeviation(float pixels) { m_deviation = ClampProperty(pixels, 0, 250); }

    [[nodiscard]] QRect MapOutputRectToInputRect(size_t input, const QRect& output) const override;
    [[nodiscard]] bool PrepareForRender(const QRect& image, const Progress& progress) override;
    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    struct Plane {
        int width = 0, height = 0;
        std::vector<float> values;
        [[nodiscard]] const float* Row(int y) const
        {
            return &values[size_t(std::clamp(y, 0, height - 1)) * size_t(width)];
        }
    };

    [[nodiscard]] int Reach() const { return int(m_weights.size()) - 1; }
    void TakeReduced(const EffectTile& tile);
    void BlurReduced(Plane& plane) const;

    float m_deviation = 3;
    std::vector<float> m_weights;   // of the middle pixel and its neighbours on one side
    int m_reduction = 1;            // of the copy; 1: there is none
    std::array<Plane, 4> m_reduced; // the blurred copy
};

} // namespace orv
