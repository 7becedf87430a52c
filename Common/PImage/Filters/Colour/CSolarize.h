// CSolarize: makes the bright or the dark part of a picture its negative.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CSolarizeParams : CFilterParamsOf<CSolarizeParams> {
    int m_threshold = 180;  // 0 to 255
    bool m_solarize = true; // what is brighter than that; else what is darker

    [[nodiscard]] FieldList Fields() override { return {{"Threshold", m_threshold, 0, 255}, {"Solarize", m_solarize}}; }
};

class CSolarize : public CImageFilter {
public:
    CSolarize();
    [[nodiscard]] int GetNameID() const override { return 8168; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
