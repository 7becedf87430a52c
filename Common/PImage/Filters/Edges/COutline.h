// COutline: a drawing in two colours: lines where a pixel differs from its surroundings.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct COutlineParams : CFilterParamsOf<COutlineParams> {
    int m_lineWidth = 20; // pixels
    int m_threshold = 50;
    bool m_useOriginalLineColor = true;
    ColorQuad m_lineColor;
    bool m_useOriginalBGColor = false;
    ColorQuad m_bgColor;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"LineWidth", m_lineWidth, 0, 1000}, {"Threshold", m_threshold, 0, 255},
            {"UseOriginalLineColor", m_useOriginalLineColor}, {"LineColor", m_lineColor},
            {"UseOriginalBGColor", m_useOriginalBGColor}, {"BGColor", m_bgColor}};
    }
};

class COutline : public CImageFilter {
public:
    COutline();
    [[nodiscard]] int GetNameID() const override { return 8181; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
