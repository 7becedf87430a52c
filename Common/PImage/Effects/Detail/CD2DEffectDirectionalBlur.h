// CD2DEffectDirectionalBlur: smears a picture along one direction, as a moving camera does.
//
// A long smear works on a copy that is reduced along one axis only, so that what runs with it stays sharp.
#pragma once

#include "Common/PImage/Effects/Detail/CSurroundEffect.h"

namespace orv {

class CD2DEffectDirectionalBlur : public CSurroundEffect {
public:
    void SetStandardDeviation(float pixels) { m_deviation = ClampProperty(pixels, 0, 250); }
    void SetAngle(float degrees) { m_angleDegrees = ClampProperty(degrees, -3600, 3600); } // from level, to the left

    [[nodiscard]] QRect MapOutputRectToInputRect(size_t input, const QRect& output) const override;
    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    [[nodiscard]] bool Prepare(const Progress& progress) override;
    [[nodiscard]] Planes ReduceAlong(const Progress& progress) const;
    void EnlargeAlong(const CPlane& reduced, const CPlane& to) const;

    // Places are told along the axis that the direction is nearer to, and across it.
    [[nodiscard]] QPoint Place(int along, int across) const;
    [[nodiscard]] QPointF Step(int pixelsAlong) const;

    float m_deviation = 3, m_angleDegrees = 0;

    bool m_isSteep = false; // along is y
    float m_slope = 0;      // across for each pixel along, -1 to 1
    std::vector<float> m_weights;
    int m_reduction = 1;
    Planes m_blurredCopy;
};

} // namespace orv
