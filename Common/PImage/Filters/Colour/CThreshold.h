// CThreshold: black where a picture is no brighter than a level, white elsewhere.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CThresholdParams : CFilterParamsOf<CThresholdParams> {
    int m_threshold = 128;
    bool m_keepColors = false; // in place of white

    [[nodiscard]] FieldList Fields() override { return {{"Threshold", m_threshold, -1, 255}, Unstored(m_keepColors)}; }
};

class CThreshold : public CImageFilter {
public:
    CThreshold();
    [[nodiscard]] int GetNameID() const override { return 8170; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
