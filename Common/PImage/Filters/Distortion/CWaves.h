// CWaves: slides the lines of a picture to and fro.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CWavesParams : CFilterParamsOf<CWavesParams> {
    int m_angle = 0;
    int m_waveLength = 10;           // pixels
    int m_amplitude = 20;            // pixels
    bool m_useOriginalColor = false; // what would come from outside the picture stays; else it gets m_color
    ColorQuad m_color;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Angle", m_angle, -360, 360}, {"WaveLength", m_waveLength, 1, 1000},
            {"Amplitude", m_amplitude, 0, 1000}, {"UseOriginalColor", m_useOriginalColor}, {"Color", m_color}};
    }
};

class CWaves : public CImageFilter {
public:
    CWaves();
    [[nodiscard]] int GetNameID() const override { return 8195; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
