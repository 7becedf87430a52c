// CPosterize: leaves each channel only a few levels, as on a poster.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CPosterizeParams : CFilterParamsOf<CPosterizeParams> {
    int m_numLevels = 5; // 2 to 255

    [[nodiscard]] FieldList Fields() override { return {{"NumLevels", m_numLevels, 2, 255}}; }
};

class CPosterize : public CImageFilter {
public:
    CPosterize();
    [[nodiscard]] int GetNameID() const override { return 8158; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
