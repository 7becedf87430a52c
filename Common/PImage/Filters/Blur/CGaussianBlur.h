// CGaussianBlur: softens a picture. The time it takes doesn't depend on the radius.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CGaussianBlurParams : CFilterParamsOf<CGaussianBlurParams> {
    float m_radius = 30; // pixels
    // Near the edges only what lies inside counts; else the edge goes on outside.
    bool m_stopBlurringAtBorders = true;

    [[nodiscard]] auto Settings() const { return std::tie(m_radius, m_stopBlurringAtBorders); }
};

class CGaussianBlur : public CImageFilter {
public:
    CGaussianBlur();
    [[nodiscard]] int GetNameID() const override { return 8124; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
