// CCurves: sends each channel through its own curve and a common one, whose changes add up.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CCurvesParams : CFilterParamsOf<CCurvesParams> {
    // The result for each value: 256 entries or 65536, whatever the picture's depth. An empty curve changes nothing.
    std::vector<int> m_masterCurve;
    std::vector<int> m_redCurve;
    std::vector<int> m_greenCurve;
    std::vector<int> m_blueCurve;
    bool m_showClipping = false; // red where the curves burn out, green where they drown

    [[nodiscard]] FieldList Fields() override
    {
        return {Unstored(m_masterCurve), Unstored(m_redCurve), Unstored(m_greenCurve), Unstored(m_blueCurve),
            Unstored(m_showClipping)};
    }
};

class CCurves : public CImageFilter {
public:
    CCurves();
    [[nodiscard]] int GetNameID() const override { return 8145; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
