// CRain: streaks of rain before a softened picture.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CRainParams : CFilterParamsOf<CRainParams> {
    int m_angle = 280;
    int m_strength = 500; // their length; 1000 is 30 % of the diagonal
    int m_opacity = 50;
    int m_amount = 500; // tens of streaks
    int m_angleVariance = 10;
    int m_strengthVariance = 25; // percent
    int m_backgroundBlur = 3;    // pixels
    ColorQuad m_color{200, 200, 200};

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Angle", m_angle, -360, 360}, {"Strength", m_strength, 0, 1000}, {"Opacity", m_opacity, 0, 255},
            {"Amount", m_amount, 0, 1000}, {"AngleVariance", m_angleVariance, 0, 360},
            {"StrengthVariance", m_strengthVariance, 0, 100}, {"BackgroundBlur", m_backgroundBlur, 0, 250},
            {"Color", m_color}};
    }
};

class CRain : public CImageFilter {
public:
    CRain();
    [[nodiscard]] int GetNameID() const override { return 8185; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
