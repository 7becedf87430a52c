// CDenoiseDN: takes out a sensor's noise, that of brightness and that of colour apart, at five scales.
//
// At each scale a pixel becomes the mean of those around it whose surroundings look alike.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CDenoiseDNParams : CFilterParamsOf<CDenoiseDNParams> {
    float m_lumaAmount = 0;
    float m_lumaStrength = 1; // how far a pixel goes towards the mean
    float m_lumaRange = 1;    // how far into the lights it goes
    float m_colorAmount = 0;
    float m_colorStrength = 1;
    float m_noiseScale = 0.5F;  // how coarse the noise is
    bool m_previewLuma = false; // shows the noise that is left instead of the picture
    bool m_previewColor = false;
    bool m_inPlace = false;            // the source may be changed and be the result
    CDIBPtr m_pLumaMask, m_pColorMask; // 8-bit grey of the source's size: a part of the amount for each pixel

    [[nodiscard]] FieldList Fields() override
    {
        return {{"LumaAmount", m_lumaAmount, 0, 1}, {"LumaStrength", m_lumaStrength, 0, 1},
            {"LumaRange", m_lumaRange, 0, 1}, {"ColorAmount", m_colorAmount, 0, 1},
            {"ColorStrength", m_colorStrength, 0, 1}, {"NoiseScale", m_noiseScale, 0, 1}, Unstored(m_previewLuma),
            Unstored(m_previewColor)};
    }
};

class CDenoiseDN : public CImageFilter {
public:
    // A piece of a picture comes out as in the whole one when it has this margin, and its top left corner lies at
    // multiples of the step.
    static constexpr int s_margin = 160, s_step = 16;

    CDenoiseDN();
    [[nodiscard]] int GetNameID() const override { return 8906; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
    [[nodiscard]] bool HandlesAlpha(const CFilterParams& /*params*/) const override { return true; }
};

} // namespace orv
