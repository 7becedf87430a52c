// CMaskBlur: feathers a mask. Only the surroundings of what it selects are blurred, so a small selection is quick.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CMaskBlurParams : CFilterParamsOf<CMaskBlurParams> {
    int m_radius = 0; // pixels

    [[nodiscard]] FieldList Fields() override { return {Unstored(m_radius)}; }
};

class CMaskBlur : public CImageFilter {
public:
    CMaskBlur();
    [[nodiscard]] int GetNameID() const override { return 8124; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
