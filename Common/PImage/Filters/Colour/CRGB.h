// CRGB: makes red, green and blue stronger or weaker, each by itself.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CRGBParams : CFilterParamsOf<CRGBParams> {
    int m_percentRed = 0, m_percentGreen = 0, m_percentBlue = 0; // -100 takes the colour away

    [[nodiscard]] FieldList Fields() override
    {
        return {{"RGBPercentRed", m_percentRed, -100, 100}, {"RGBPercentGreen", m_percentGreen, -100, 100},
            {"RGBPercentBlue", m_percentBlue, -100, 100}};
    }
};

class CRGB : public CImageFilter {
public:
    CRGB();
    [[nodiscard]] int GetNameID() const override { return 8163; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
