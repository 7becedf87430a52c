// CBlinds: slats that fade from the picture into a colour.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CBlindsParams : CFilterParamsOf<CBlindsParams> {
    int m_angle = 0;
    int m_width = 30; // thousandths of the diagonal
    int m_opacity = 68;
    ColorQuad m_color;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Angle", m_angle, -360, 360}, {"Width", m_width, 1, 1000}, {"Opacity", m_opacity, 1, 99},
            {"Color", m_color}};
    }
};

class CBlinds : public CImageFilter {
public:
    CBlinds();
    [[nodiscard]] int GetNameID() const override { return 8173; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
