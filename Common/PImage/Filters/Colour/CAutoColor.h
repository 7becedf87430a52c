// CAutoColor: stretches red, green and blue each to the full range, which takes out a tint as well.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/ImageHistogram.h"

namespace orv {

struct CAutoColorParams : CFilterParamsOf<CAutoColorParams> {
    double m_lowStrength = 0.1;                   // percent of the pixels that may become black
    double m_highStrength = 0.1;                  // and white
    const ImageHistogram* m_pHistogram = nullptr; // of the whole picture, the caller's; null: that of the source
    bool m_showClipping = false;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"LowStrength", m_lowStrength, 0, 50}, {"HighStrength", m_highStrength, 0, 50}, Unstored(m_pHistogram),
            Unstored(m_showClipping)};
    }
};

class CAutoColor : public CImageFilter {
public:
    CAutoColor();
    [[nodiscard]] int GetNameID() const override { return 8137; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

struct ChannelFactors {
    float red = 1, green = 1, blue = 1, alpha = 1;
};
// How strong each channel is in what is bright and nearly grey. Nothing without memory.
[[nodiscard]] std::optional<ChannelFactors> EstimateWhiteBalance(const CDIBPtr& picture);
// What makes the means of all channels that of the strongest.
[[nodiscard]] std::optional<ChannelFactors> GreyWorldGains(const CDIBPtr& picture, bool withAlpha);

} // namespace orv
