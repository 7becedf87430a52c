// CContours: few flat tones with lines between them.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CContoursParams : CFilterParamsOf<CContoursParams> {
    int m_rounding = 10; // pixels
    int m_lines = 8;
    bool m_justOutline = false;
    int m_strength = 45;
    ColorQuad m_lineColor;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Rounding", m_rounding, 0, 1000}, {"Lines", m_lines, 2, 255}, {"JustOutline", m_justOutline},
            {"Strength", m_strength, 1, 100}, {"LineColor", m_lineColor}};
    }
};

class CContours : public CImageFilter {
public:
    CContours();
    [[nodiscard]] int GetNameID() const override { return 8174; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
