// CVibrance: more or less colour, pale colours first and skin last; and a change of its own for each hue.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Params/AdjustParams.h"

namespace orv {

class CVibrance : public CImageFilter {
public:
    CVibrance();
    [[nodiscard]] int GetNameID() const override { return 8233; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
