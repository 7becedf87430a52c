// CWind: blows streaks off the edges in a picture.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Edges/ConvolutionKernel.h"

namespace orv {

struct CWindParams : CFilterParamsOf<CWindParams> {
    int m_angle = 160;
    int m_strength = 20; // their length
    int m_threshold = 60;
    ColorQuad m_color{255, 255, 255};
    int m_chanceOfWind = 50;
    bool m_useOriginalColor = false; // streaks have the colour of their edge
    bool m_useOriginalBGColor = true;
    ColorQuad m_backgroundColor;
    ConvolutionKernel m_filter{ConvolutionKernel::EdgeDetect3}; // finds the edges
    int m_randomSeed = 0;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Angle", m_angle, 0, 359}, {"Strength", m_strength, 1, 100}, {"Threshold", m_threshold, 1, 255},
            {"Color", m_color}, {"ChanceOfWind", m_chanceOfWind, 1, 100}, {"UseOriginalColor", m_useOriginalColor},
            {"UseOriginalBGColor", m_useOriginalBGColor}, {"BackgroundColor", m_backgroundColor}, {"Filter", m_filter},
            {"RandomSeed", m_randomSeed, 0, 999}};
    }
};

class CWind : public CImageFilter {
public:
    CWind();
    [[nodiscard]] int GetNameID() const override { return 8194; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
