// CConvolve: each pixel becomes a weighted sum of the square around it.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CConvolveParams : CFilterParamsOf<CConvolveParams> {
    // A square with an odd side, its bottom row first.
    std::vector<int> m_matrix{0, -1, 0, -1, 4, -1, 0, -1, 0};
    int m_divisionFactor = 1;    // 0 and 1: the sum of the weights
    int m_bias = 0;              // added at the end
    bool m_restoreEdges = false; // where the square would leave the picture, pixels stay as they are
    int m_spacing = 1;           // pixels from one weight to the next; above 1 the source is softened first

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Matrix", m_matrix, -9999, 9999}, {"DivisionFactor", m_divisionFactor, -99999, 99999},
            {"Bias", m_bias, -9999, 9999}, {"RestoreEdges", m_restoreEdges}, Unstored(m_spacing)};
    }
};

class CConvolve : public CImageFilter {
public:
    CConvolve();
    [[nodiscard]] int GetNameID() const override { return 8142; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

struct ConvolutionKernel;

// Gives the settings a kernel's weights, factor and bias.
[[nodiscard]] CConvolveParams WithKernel(CConvolveParams params, const ConvolutionKernel& kernel, int spacing = 1);

} // namespace orv
