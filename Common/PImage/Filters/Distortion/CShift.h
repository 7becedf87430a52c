// CShift: slides strips of a picture along themselves, each by chance.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CShiftParams : CFilterParamsOf<CShiftParams> {
    int m_angle = 45;
    int m_strength = 150;            // 1000 is 30 % of the diagonal
    int m_width = 80;                // likewise
    bool m_useOriginalColor = false; // what would come from outside the picture stays; else it gets m_color
    ColorQuad m_color;
    int m_randomSeed = 10;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Angle", m_angle, -360, 360}, {"Strength", m_strength, 0, 1000}, {"Width", m_width, 0, 1000},
            {"UseOriginalColor", m_useOriginalColor}, {"Color", m_color}, {"RandomSeed", m_randomSeed}};
    }
};

class CShift : public CImageFilter {
public:
    CShift();
    [[nodiscard]] int GetNameID() const override { return 8188; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
