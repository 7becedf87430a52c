// CNegative: every colour becomes its opposite. The alpha stays.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CNegativeParams : CFilterParamsOf<CNegativeParams> {
    FieldList Fields() override { return {}; }
};

class CNegative : public CImageFilter {
public:
    CNegative();
    [[nodiscard]] int GetNameID() const override { return 8179; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
