// CCrosshatch: makes a picture look hatched with short strokes.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CCrosshatchParams : CFilterParamsOf<CCrosshatchParams> {
    [[nodiscard]] FieldList Fields() override { return {}; }
};

class CCrosshatch : public CImageFilter {
public:
    CCrosshatch();
    [[nodiscard]] int GetNameID() const override { return 8144; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
