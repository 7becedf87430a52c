// CSaturation: moves colours away from their grey, or towards it.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CSaturationParams : CFilterParamsOf<CSaturationParams> {
    int m_saturation = 0; // percent

    [[nodiscard]] FieldList Fields() override { return {{"Saturation", m_saturation, -100, 1000}}; }
};

class CSaturation : public CImageFilter {
public:
    CSaturation();
    [[nodiscard]] int GetNameID() const override { return 8165; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
