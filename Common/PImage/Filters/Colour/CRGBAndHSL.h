// CRGBAndHSL: turns the hues and shifts the lightness, then weighs red, green and blue.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CRGBAndHSLParams : CFilterParamsOf<CRGBAndHSLParams> {
    int m_red = 0; // percent
    int m_green = 0;
    int m_blue = 0;
    int m_hue = 0; // 200 is a full turn
    int m_lightness = 0;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Red", m_red, -100, 100}, {"Green", m_green, -100, 100}, {"Blue", m_blue, -100, 100},
            {"Hue", m_hue, -200, 200}, {"Lightness", m_lightness, -200, 200}};
    }
};

class CRGBAndHSL : public CImageFilter {
public:
    CRGBAndHSL();
    [[nodiscard]] int GetNameID() const override { return 8239; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
