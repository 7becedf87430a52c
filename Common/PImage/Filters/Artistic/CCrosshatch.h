// CCrosshatch: draws a picture in crossing strokes of ink on white.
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
