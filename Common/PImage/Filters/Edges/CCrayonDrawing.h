// CCrayonDrawing: broad coloured lines on white.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CCrayonDrawingParams : CFilterParamsOf<CCrayonDrawingParams> {
    [[nodiscard]] FieldList Fields() override { return {}; }
};

class CCrayonDrawing : public CImageFilter {
public:
    CCrayonDrawing();
    [[nodiscard]] int GetNameID() const override { return 8143; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
