#include "Common/PImage/Filters/Distortion/CRadialWaves.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CRadialWaves::CRadialWaves()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CRadialWaves::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CRadialWavesParams&>(params);
    if (source->GetBitCount() < 24)
        return {};
    const QPointF centre(
        wanted.m_horizontalPos * 0.001 * source->GetWidth(), wanted.m_verticalPos * 0.001 * source->GetHeight());
    const double diagonal = source->GetDiagonal();
    const CSampler sampler(*source,
        {.quality = Interpolation::Nearest, .fill = wanted.m_color, .keepsOriginal = wanted.m_useOriginalColor});
    return WithSamples(*source, [&]<typename Sample>(Sample) {
        return MakeRows(*source, params, [&](int y, uint8_t* to) {
            for (int x = 0; x < source->GetWidth(); ++x, to += source->GetBytesPerPixel()) {
                const QPointF at(x, y), away = at - centre;
                const double wave = std::sin((500.0 - wanted.m_wavelength) * std::atan2(away.y(), away.x()));
                const QPointF from = at + away * (wanted.m_amplitude * 0.0001 * wave) + QPointF(0.5, 0.5);
                if (!sampler.Sample(
                        {wanted.m_waveHorizontally ? from.x() : x, wanted.m_waveVertically ? from.y() : y}, at, to))
                    continue;
                const int shade = int(std::trunc(-wave * wanted.m_lightStrength) * LengthOf(away) / diagonal);
                auto* pixel = reinterpret_cast<Sample*>(to);
                StoreRgb(Lighter(LoadRgb(pixel), shade * (Sample(~0) / 255), Sample(~0)), pixel);
            }
        });
    });
}

} // namespace orv
