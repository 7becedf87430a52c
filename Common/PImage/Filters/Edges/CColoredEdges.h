// CColoredEdges: paints the edges in a picture with one colour.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Edges/ConvolutionKernel.h"

namespace orv {

struct CColoredEdgesParams : CFilterParamsOf<CColoredEdgesParams> {
    int m_intensity = 20;
    ColorQuad m_color;
    ConvolutionKernel m_filter{ConvolutionKernel::SobelNorth}; // finds them
    ConvolutionKernel m_blurFilter{ConvolutionKernel::Blur3};  // softens them
    bool m_useBlurFilter = true;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Intensity", m_intensity, 1, 100}, {"Color", m_color}, {"Filter", m_filter},
            {"BlurFilter", m_blurFilter}, {"UseBlurFilter", m_useBlurFilter}};
    }
};

class CColoredEdges : public CImageFilter {
public:
    CColoredEdges();
    [[nodiscard]] int GetNameID() const override { return 8140; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
