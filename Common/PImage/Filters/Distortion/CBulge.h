// CBulge: blows up or pinches a round part of a picture.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Pixels/CSampler.h"

namespace orv {

struct CBulgeParams : CFilterParamsOf<CBulgeParams> {
    int m_horizontalPos = 500, m_verticalPos = 500; // of the centre, in thousandths from the left and from the bottom
    int m_radius = 300;                             // thousandths of the diagonal
    int m_strength = 100;                           // below 0: pinches
    bool m_bulgeHorizontally = true, m_bulgeVertically = true;
    bool m_useOriginalColor = false; // what would come from outside the picture stays; else it gets m_color
    ColorQuad m_color;
    Interpolation m_quality = Interpolation::Bilinear;

    [[nodiscard]] auto Settings() const
    {
        return std::tie(m_horizontalPos, m_verticalPos, m_radius, m_strength, m_bulgeHorizontally, m_bulgeVertically,
            m_useOriginalColor, m_color, m_quality);
    }
};

class CBulge : public CImageFilter {
public:
    CBulge();
    [[nodiscard]] int GetNameID() const override { return 8138; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
