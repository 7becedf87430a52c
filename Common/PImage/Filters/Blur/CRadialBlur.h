// CRadialBlur: smears a picture along circles.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CRadialBlurParams : CFilterParamsOf<CRadialBlurParams> {
    int m_horizontalPos = 500; // of the centre, in thousandths from the left
    int m_verticalPos = 500;   // and from the bottom
    int m_angle = 45;
    bool m_clockwise = true;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"HorizontalPos", m_horizontalPos, 0, 1000}, {"VerticalPos", m_verticalPos, 0, 1000},
            {"Angle", m_angle, 0, 360}, {"Clockwise", m_clockwise}};
    }
};

class CRadialBlur : public CImageFilter {
public:
    CRadialBlur();
    [[nodiscard]] int GetNameID() const override { return 8160; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
