// CInpaintD: fills what a mask marks with patches from the rest of the picture, so that the thing seems never to have
// been there. The patches are chosen on a reduced copy (InpaintPlan.h) and laid at full size.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Params/RepairParams.h"

namespace orv {

class CInpaintD : public CImageFilter {
public:
    CInpaintD();
    [[nodiscard]] int GetNameID() const override { return 28102; }

    // With more than half of the picture marked there is too little to take from, and no result.
    [[nodiscard]] static bool IsTooLarge(const CDIBPtr& mask);

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
