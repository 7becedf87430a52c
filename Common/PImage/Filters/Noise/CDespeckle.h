// CDespeckle: wears down single bright and dark specks, and keeps edges.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CDespeckleParams : CFilterParamsOf<CDespeckleParams> {
    [[nodiscard]] FieldList Fields() override { return {}; }
};

class CDespeckle : public CImageFilter {
public:
    CDespeckle();
    [[nodiscard]] int GetNameID() const override { return 8134; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
