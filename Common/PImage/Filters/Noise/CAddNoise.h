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

    [[nodiscard]] auto Settings() const
    {
        return std::tie(m_intensity, m_colorProximity, m_adjustColor, m_adjustArea, m_monochrome, m_noiseColorAdjust,
            m_noiseSource, m_randomSeed, m_noiseImage);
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
