// CPixelExplosion: scatters pixels along rays from a centre.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CPixelExplosionParams : CFilterParamsOf<CPixelExplosionParams> {
    int m_horizontalPos = 500; // of the centre, in thousandths from the left
    int m_verticalPos = 500;   // and from the bottom
    int m_intensity = 45;
    bool m_explodeHorizontally = true;
    bool m_explodeVertically = true;
    int m_randomSeed = 0;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"HorizontalPos", m_horizontalPos, 0, 1000}, {"VerticalPos", m_verticalPos, 0, 1000},
            {"Intensity", m_intensity, 1, 100}, {"ExplodeHorizontally", m_explodeHorizontally},
            {"ExplodeVertically", m_explodeVertically}, {"RandomSeed", m_randomSeed, 0, 999}};
    }
};

class CPixelExplosion : public CImageFilter {
public:
    CPixelExplosion();
    [[nodiscard]] int GetNameID() const override { return 8183; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
