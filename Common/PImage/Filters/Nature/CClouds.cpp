#include "Common/PImage/Filters/Nature/CClouds.h"

#include "Common/PImage/Filters/Nature/CPerlinNoise2D.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CClouds::CClouds()
    : CImageFilter({FormatGray8, FormatBGR24})
{
}

CDIBPtr CClouds::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CCloudParams>(params);
    if (source->GetBitCount() != 8 && source->GetBitCount() != 24)
        return {};
    const CPerlinNoise2D noise(
        source->GetWidth(), wanted.m_octaves, wanted.m_noiseScale, wanted.m_persistence, wanted.m_pixelScale);
    double range = 1;
    for (int octave = 1; octave < wanted.m_octaves; ++octave)
        range += wanted.m_persistence / octave;
    std::array<uint8_t, 512> greys{};
    for (int density = -wanted.m_cover; uint8_t & grey : greys)
        grey = uint8_t(255 - 255 * std::pow(wanted.m_sharpness, std::max(density++, 0)));
    return MakeRows(
        *source, params, [&, gain = float(255 / range), channels = source->GetChannelCount()](int y, uint8_t* to) {
            for (const float value : noise.Row(y))
                to = std::fill_n(to, channels, greys[size_t(Saturate(127 + value * gain, 511))]);
        });
}

} // namespace orv
