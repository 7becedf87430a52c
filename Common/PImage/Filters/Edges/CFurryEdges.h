// CFurryEdges: grows hair on the edges in a picture.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Edges/ConvolutionKernel.h"

namespace orv {

struct CFurryEdgesParams : CFilterParamsOf<CFurryEdgesParams> {
    int m_frequency = 200; // thousandths of the edge pixels
    int m_threshold = 60;
    int m_furLength = 350;                                     // 1000 is a fifth of the diagonal
    ConvolutionKernel m_filter{ConvolutionKernel::SobelNorth}; // finds the edges
    bool m_useOriginalColor = false;                           // a hair has the colour of what it covers
    ColorQuad m_color;
    bool m_useOriginalCanvasColor = true;
    ColorQuad m_canvasColor{255, 255, 255};
    int m_angle = 0;
    int m_variance = 25;
    int m_randomSeed = 1;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Frequency", m_frequency, 1, 1000}, {"Threshold", m_threshold, 1, 255},
            {"FurLength", m_furLength, 1, 1000}, {"Filter", m_filter}, {"UseOriginalColor", m_useOriginalColor},
            {"Color", m_color}, {"UseOriginalCanvasColor", m_useOriginalCanvasColor}, {"CanvasColor", m_canvasColor},
            {"Angle", m_angle, 0, 359}, {"Variance", m_variance, 1, 359}, {"RandomSeed", m_randomSeed, 0, 999}};
    }
};

class CFurryEdges : public CImageFilter {
public:
    CFurryEdges();
    [[nodiscard]] int GetNameID() const override { return 8175; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
