// CWeave: strips of the picture, woven over and under each other.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CWeaveParams : CFilterParamsOf<CWeaveParams> {
    int m_stripWidth = 100; // thousandths of the shorter side
    int m_gapWidth = 100;   // 250 is as wide as a strip
    ColorQuad m_bgColor;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"StripWidth", m_stripWidth, 0, 1000}, {"GapWidth", m_gapWidth, 0, 1000}, {"BGColor", m_bgColor}};
    }
};

class CWeave : public CImageFilter {
public:
    CWeave();
    [[nodiscard]] int GetNameID() const override { return 8193; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
