// CWhiteBalanceTintTemp: takes away the cast of a light of some temperature and tint.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Params/AdjustParams.h"

namespace orv {

class CWhiteBalanceTintTemp : public CImageFilter {
public:
    CWhiteBalanceTintTemp();
    [[nodiscard]] int GetNameID() const override { return 8243; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
