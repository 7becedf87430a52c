// CClouds: a grey sky of the source's size.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CCloudParams : CFilterParamsOf<CCloudParams> {
    int m_octaves = 4;
    double m_persistence = 0.8;  // how much each octave counts, relative to the one before
    double m_noiseScale = 0.033; // waves for each pixel
    int m_cover = 20;            // higher: more clear sky, which is black
    double m_sharpness = 0.99;   // lower: harder edges

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Octaves", m_octaves, 0, 16}, {"Persistence", m_persistence, 0, 1},
            {"NoiseScale", m_noiseScale, 0.0001, 15}, {"Cover", m_cover, 0, 255}, {"Sharpness", m_sharpness, 0, 1}};
    }
};

class CClouds : public CImageFilter {
public:
    CClouds();
    [[nodiscard]] int GetNameID() const override { return 8134; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
