// CGradientMap: replaces each pixel by a colour between a dark and a bright one.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Params/AdjustParams.h"

namespace orv {

class CGradientMap : public CImageFilter {
public:
    CGradientMap();
    [[nodiscard]] int GetNameID() const override { return 8236; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
