// CSwirl: twists a round part of a picture.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CSwirlParams : CFilterParamsOf<CSwirlParams> {
    int m_horizontalPos = 500; // of the centre, in thousandths from the left
    int m_verticalPos = 500;   // and from the bottom
    int m_radius = 600;        // thousandths of the diagonal
    int m_strength = 100;      // 200 is half a turn
    int m_focus = 6;           // higher: closer to the centre
    bool m_swirlHorizontally = true;
    bool m_swirlVertically = true;
    bool m_useOriginalColor = true; // what would come from outside the picture stays; else it gets m_color
    ColorQuad m_color;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"HorizontalPos", m_horizontalPos, 0, 1000}, {"VerticalPos", m_verticalPos, 0, 1000},
            {"Radius", m_radius, 0, 1000}, {"Strength", m_strength, -200, 200}, {"Focus", m_focus, 1, 100},
            {"SwirlHorizontally", m_swirlHorizontally}, {"SwirlVertically", m_swirlVertically},
            {"UseOriginalColor", m_useOriginalColor}, {"Color", m_color}};
    }
};

class CSwirl : public CImageFilter {
public:
    CSwirl();
    [[nodiscard]] int GetNameID() const override { return 8169; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
