// CEmboss: a grey relief whose heights are the picture's brightness.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CEmbossParams : CFilterParamsOf<CEmbossParams> {
    int m_azimuth = 0; // where the light comes from, in degrees
    int m_elevation = 15;
    int m_weight = 15;                // higher: steeper
    bool m_keepOriginalFormat = true; // else 8-bit grey

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Azimuth", m_azimuth, -360, 720}, {"Elevation", m_elevation, 0, 180}, {"Weight", m_weight, 0, 1000},
            {"KeepOriginalFormat", m_keepOriginalFormat}};
    }
};

class CEmboss : public CImageFilter {
public:
    CEmboss();
    [[nodiscard]] int GetNameID() const override { return 8150; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
