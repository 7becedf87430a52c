// CAddNoise: sprinkles a picture with grain. The same settings always give the same grain.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CAddNoiseParams : CFilterParamsOf<CAddNoiseParams> {
    int m_intensity = 100;      // of 1,000 pixels so many change
    int m_colorProximity = 200; // by up to so many levels
    bool m_adjustColor = false; // coloured grain leans towards m_noiseColorAdjust
    bool m_adjustArea = false;  // the further a colour is from m_noiseSource, the less grain it gets
    bool m_monochrome = true;
    ColorQuad m_noiseColorAdjust, m_noiseSource;
    int m_randomSeed = 97;     // 1 to 999
    bool m_noiseImage = false; // nothing but grey noise

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Intensity", m_intensity, 0, 1000}, {"ColorProximity", m_colorProximity, 0, 255},
            {"AdjustColor", m_adjustColor}, {"AdjustArea", m_adjustArea}, {"MonochromeNoise", m_monochrome},
            {"noiseColorAdjust", m_noiseColorAdjust}, {"noiseSource", m_noiseSource},
            {"RandomSeed", m_randomSeed, 0, 999}, Unstored(m_noiseImage)};
    }
};

class CAddNoise : public CImageFilter {
public:
    CAddNoise();
    [[nodiscard]] int GetNameID() const override { return 8135; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
