// CLinearBlur: smears a picture along one direction, as a moving camera does.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CLinearBlurParams : CFilterParamsOf<CLinearBlurParams> {
    int m_angle = 0;
    int m_strength = 50; // pixels

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Angle", m_angle, -360, 360}, {"Strength", m_strength, 0, 10000}};
    }
};

class CLinearBlur : public CImageFilter {
public:
    CLinearBlur();
    [[nodiscard]] int GetNameID() const override { return 8225; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
