// CSheetMetal: a picture pressed into metal.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CSheetMetalParams : CFilterParamsOf<CSheetMetalParams> {
    int m_rounding = 4; // pixels
    int m_detail = 5;   // tones
    int m_angle = 45;
    bool m_indented = false;
    ColorQuad m_metalColor;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Rounding", m_rounding, 1, 248}, {"Detail", m_detail, 2, 255}, {"Angle", m_angle, 0, 359},
            {"Indented", m_indented}, {"MetalColor", m_metalColor}};
    }
};

class CSheetMetal : public CImageFilter {
public:
    CSheetMetal();
    [[nodiscard]] int GetNameID() const override { return 8187; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
