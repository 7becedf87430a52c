// CPencil: a drawing in pencil: dark where a place is darker than its surroundings.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CPencilParams : CFilterParamsOf<CPencilParams> {
    [[nodiscard]] FieldList Fields() override { return {}; }
};

class CPencil : public CImageFilter {
public:
    CPencil();
    [[nodiscard]] int GetNameID() const override { return 8182; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
