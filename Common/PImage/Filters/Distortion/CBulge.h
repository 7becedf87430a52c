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

    [[nodiscard]] FieldList Fields() override
    {
        return {{"HorizontalPos", m_horizontalPos, 0, 1000}, {"VerticalPos", m_verticalPos, 0, 1000},
            {"Radius", m_radius, 0, 1000}, {"Strength", m_strength, -1000, 1000},
            {"BulgeHorizontally", m_bulgeHorizontally}, {"BulgeVertically", m_bulgeVertically},
            {"UseOriginalColor", m_useOriginalColor}, {"Color", m_color}, {"Quality", m_quality, 0, 2}};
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
