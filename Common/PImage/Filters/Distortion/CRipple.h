// CRipple: rings of waves around a centre, lit and shaded.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CRippleParams : CFilterParamsOf<CRippleParams> {
    int m_horizontalPos = 500; // of the centre, in thousandths from the left
    int m_verticalPos = 500;   // and from the bottom
    int m_amplitude = 8;
    int m_wavelength = 20;
    int m_lightStrength = 30;
    bool m_rippleHorizontally = true;
    bool m_rippleVertically = true;
    bool m_useOriginalColor = true; // what would come from outside the picture stays; else it gets m_color
    ColorQuad m_color;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"HorizontalPos", m_horizontalPos, 0, 1000}, {"VerticalPos", m_verticalPos, 0, 1000},
            {"Amplitude", m_amplitude, 1, 100}, {"Wavelength", m_wavelength, 1, 100},
            {"LightStrength", m_lightStrength, 0, 100}, {"RippleHorizontally", m_rippleHorizontally},
            {"RippleVertically", m_rippleVertically}, {"UseOriginalColor", m_useOriginalColor}, {"Color", m_color}};
    }
};

class CRipple : public CImageFilter {
public:
    CRipple();
    [[nodiscard]] int GetNameID() const override { return 8164; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
