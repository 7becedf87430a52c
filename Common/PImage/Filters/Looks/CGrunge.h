// CGrunge: gritty, pale and scratched.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CGrungeParams : CFilterParamsOf<CGrungeParams> {
    int m_color = 0; // of the tint, in hundredths of the circle; 0: none

    [[nodiscard]] FieldList Fields() override { return {{"Color", m_color, 0, 100}}; }
};

class CGrunge : public CImageFilter {
public:
    CGrunge();
    [[nodiscard]] int GetNameID() const override { return 8247; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
