// CGranite: a picture on rough stone.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CGraniteParams : CFilterParamsOf<CGraniteParams> {
    int m_angle = 0;  // of the light
    int m_radius = 1; // these two are kept for actions only
    int m_threshold = 0;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Angle", m_angle, -360, 360}, {"Radius", m_radius}, {"Threshold", m_threshold}};
    }
};

class CGranite : public CImageFilter {
public:
    CGranite();
    [[nodiscard]] int GetNameID() const override { return 8177; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
