// CHSL: turns the hues and adds to saturation and lightness. Grey stays grey.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CHSLParams : CFilterParamsOf<CHSLParams> {
    int m_hue = 0;                         // hundredths of a full turn
    int m_saturation = 0, m_lightness = 0; // hundredths

    [[nodiscard]] FieldList Fields() override
    {
        return {
            {"Hue", m_hue, -100, 100}, {"Saturation", m_saturation, -100, 100}, {"Lightness", m_lightness, -100, 100}};
    }
};

class CHSL : public CImageFilter {
public:
    CHSL();
    [[nodiscard]] int GetNameID() const override { return 8153; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
