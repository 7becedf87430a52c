// CWaterDrops: drops of water lie on the picture and magnify it.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Pixels/CSampler.h"

namespace orv {

struct CWaterDropsParams : CFilterParamsOf<CWaterDropsParams> {
    int m_dropDensity = 300; // so many are tried; those that would touch another are left out
    int m_radius = 150;
    int m_strength = 25;
    int m_randomSeed = 1;
    Interpolation m_quality = Interpolation::Bilinear; // Nearest: only their light and shade

    [[nodiscard]] FieldList Fields() override
    {
        return {{"DropDensity", m_dropDensity, 0, 5000}, {"Radius", m_radius, 0, 1000},
            {"Strength", m_strength, 0, 1000}, {"RandomSeed", m_randomSeed}, {"Quality", m_quality, 0, 2}};
    }
};

class CWaterDrops : public CImageFilter {
public:
    CWaterDrops();
    [[nodiscard]] int GetNameID() const override { return 8192; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
