// CEdgeDetect: bright where a pixel is darker than the eight around it.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CEdgeDetectParams : CFilterParamsOf<CEdgeDetectParams> {
    [[nodiscard]] FieldList Fields() override { return {}; }
};

class CEdgeDetect : public CImageFilter {
public:
    CEdgeDetect();
    [[nodiscard]] int GetNameID() const override { return 8196; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
