// CSmartBlur: softens areas and stops at edges.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CSmartBlurParams : CFilterParamsOf<CSmartBlurParams> {
    int m_radius = 80;    // 100 is 4 % of the diagonal
    int m_threshold = 40; // a neighbour that differs by three quarters of it is an edge

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Radius", m_radius, 0, 100}, {"Threshold", m_threshold, 0, 340}};
    }
};

class CSmartBlur : public CImageFilter {
public:
    CSmartBlur();
    [[nodiscard]] int GetNameID() const override { return 8201; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
