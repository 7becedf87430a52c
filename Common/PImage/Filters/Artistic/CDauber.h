// CDauber: dabs a picture with ragged blots of its own colours.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CDauberParams : CFilterParamsOf<CDauberParams> {
    int m_intensity = 500; // their size
    int m_frequency = 200;
    bool m_useOriginalColor = true; // the picture shows between them; else m_color
    ColorQuad m_color;
    int m_randomSeed = 1;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Intensity", m_intensity, 0, 1000}, {"Frequency", m_frequency, 0, 1000},
            {"UseOriginalColor", m_useOriginalColor}, {"Color", m_color}, {"RandomSeed", m_randomSeed}};
    }
};

class CDauber : public CImageFilter {
public:
    CDauber();
    [[nodiscard]] int GetNameID() const override { return 8146; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
