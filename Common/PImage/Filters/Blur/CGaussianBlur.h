// CGaussianBlur: softens a picture. The time it takes doesn't depend on the radius.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CGaussianBlurParams : CFilterParamsOf<CGaussianBlurParams> {
    float m_radius = 30;          // pixels
    bool m_integerRadius = false; // the curve ends on a whole pixel
    // Near the edges only what lies inside counts; else the edge goes on outside.
    bool m_stopBlurringAtBorders = true;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Radius", m_radius, 0, 3000}, {"IntegerRadius", m_integerRadius},
            {"StopBlurringAtBorders", m_stopBlurringAtBorders}};
    }
};

class CGaussianBlur : public CImageFilter {
public:
    CGaussianBlur();
    [[nodiscard]] int GetNameID() const override { return 8224; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
