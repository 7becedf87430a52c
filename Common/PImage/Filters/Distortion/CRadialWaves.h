// CRadialWaves: folds a picture into waves that spread from a centre like rays, their flanks lit and shaded.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CRadialWavesParams : CFilterParamsOf<CRadialWavesParams> {
    int m_horizontalPos = 500, m_verticalPos = 500; // of the centre, in thousandths from the left and from the bottom
    int m_amplitude = 200;                          // ten-thousandths of the diagonal
    int m_wavelength = 400;                         // there are 500 waves less this number
    int m_lightStrength = 30;
    bool m_waveHorizontally = true, m_waveVertically = true;
    bool m_useOriginalColor = true; // what would come from outside the picture stays; else it gets m_color
    ColorQuad m_color;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"HorizontalPos", m_horizontalPos, 0, 1000}, {"VerticalPos", m_verticalPos, 0, 1000},
            {"Amplitude", m_amplitude, 0, 1000}, {"Wavelength", m_wavelength, 0, 500},
            {"LightStrength", m_lightStrength, 0, 100}, {"WaveHorizontally", m_waveHorizontally},
            {"WaveVertically", m_waveVertically}, {"UseOriginalColor", m_useOriginalColor}, {"Color", m_color}};
    }
};

class CRadialWaves : public CImageFilter {
public:
    CRadialWaves();
    [[nodiscard]] int GetNameID() const override { return 8161; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
