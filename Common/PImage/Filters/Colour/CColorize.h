// CColorize: gives a picture one hue, at its own brightness. A grey picture is given back in colour.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CColorizeParams : CFilterParamsOf<CColorizeParams> {
    int m_hue = 8; // hundredths of the circle; -100: none
    int m_saturation = 24;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"HuePer", m_hue, -100, 100}, {"SatPer", m_saturation, 0, 100}};
    }
};

class CColorize : public CImageFilter {
public:
    CColorize();
    [[nodiscard]] int GetNameID() const override { return 8141; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
