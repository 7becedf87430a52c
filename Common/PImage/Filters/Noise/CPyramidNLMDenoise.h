// CPyramidNLMDenoise: takes out noise by averaging each pixel with those whose surroundings look alike, at four scales.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CPyramidNLMDenoiseParams : CFilterParamsOf<CPyramidNLMDenoiseParams> {
    float m_zoom = 1; // at which the result is seen: less smoothing below 1. Counts together with m_pixelScale
    float m_lumaAmount = 0;
    float m_lumaStrength = 1; // how far a pixel goes towards the average
    float m_colorAmount = 0;
    float m_colorStrength = 1;
    float m_preserveDetail = 0;             // edges get a milder treatment
    float m_preserveDetailThreshold = 0.5F; // higher: weaker edges too
    // Instead of the picture: the noise that is left, or where detail is kept.
    bool m_visualizeLumaNoise = false;
    bool m_visualizeColorNoise = false;
    bool m_showDetailMask = false;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Zoom", m_zoom, 0.001, 64}, {"LumaAmount", m_lumaAmount, 0, 1}, {"LumaStrength", m_lumaStrength, 0, 1},
            {"ColorAmount", m_colorAmount, 0, 1}, {"ColorStrength", m_colorStrength, 0, 1},
            {"PreserveDetail", m_preserveDetail, 0, 1}, {"PreserveDetailThreshold", m_preserveDetailThreshold, 0, 1},
            {"VisualizeLumaNoise", m_visualizeLumaNoise}, {"VisualizeColorNoise", m_visualizeColorNoise},
            Unstored(m_showDetailMask)};
    }
};

class CPyramidNLMDenoise : public CImageFilter {
public:
    CPyramidNLMDenoise();
    [[nodiscard]] int GetNameID() const override { return 8159; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
    [[nodiscard]] bool HandlesAlpha(const CFilterParams& /*params*/) const override { return false; }
};

} // namespace orv
