// CCartoon: flat colours within black lines.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CCartoonParams : CFilterParamsOf<CCartoonParams> {
    int m_usmStrength = 75; // sharpening first
    int m_usmRadius = 20;
    int m_usmThreshold = 50;
    int m_sbStrength = 75; // then a smart blur
    int m_sbThreshold = 60;
    int m_geIntensity = 60; // then the lines
    bool m_removeSmallDetails = true;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"USMStrength", m_usmStrength, 0, 1000}, {"USMRadius", m_usmRadius, 0, 1000},
            {"USMThreshold", m_usmThreshold, 0, 255}, {"SBStrength", m_sbStrength, 0, 100},
            {"SBThreshold", m_sbThreshold, 0, 100}, {"GEIntensity", m_geIntensity, 0, 1000},
            {"RemoveSmallDetails", m_removeSmallDetails}};
    }
};

class CCartoon : public CImageFilter {
public:
    CCartoon();
    [[nodiscard]] int GetNameID() const override { return 8212; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
