// CShear: slants a picture.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Pixels/CSampler.h"

namespace orv {

struct CShearParams : CFilterParamsOf<CShearParams> {
    int m_amount = 200;        // 333 slants by 45 degrees
    int m_fulcrum = 0;         // the line that stays, in thousandths from the middle
    bool m_horizontal = false; // that line is a column, and columns slide; else rows do
    Interpolation m_quality = Interpolation::Bilinear;
    ColorQuad m_color; // of what is uncovered

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Amount", m_amount, -1000, 1000}, {"Fulcrum", m_fulcrum, -500, 500}, {"Horizontal", m_horizontal},
            {"Quality", m_quality, 0, 2}, {"Color", m_color}};
    }
};

class CShear : public CImageFilter {
public:
    CShear();
    [[nodiscard]] int GetNameID() const override { return 8166; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
