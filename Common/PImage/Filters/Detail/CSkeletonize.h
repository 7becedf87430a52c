// CSkeletonize: thins bright shapes down to lines.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CSkeletonizeParams : CFilterParamsOf<CSkeletonizeParams> {
    [[nodiscard]] FieldList Fields() override { return {}; }
};

class CSkeletonize : public CImageFilter {
public:
    CSkeletonize();
    [[nodiscard]] int GetNameID() const override { return 8134; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
