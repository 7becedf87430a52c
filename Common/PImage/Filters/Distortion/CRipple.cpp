#include "Common/PImage/Filters/Distortion/CRipple.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CRipple::CRipple()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CRipple::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CRippleParams>(params);
    if (source->GetBitCount() < 24)
        return {};
    const QPointF centre = PlaceIn(*source, wanted.m_horizontalPos, wanted.m_verticalPos);
    const double height = wanted.m_amplitude * source->GetDiagonal() * 0.002,
                 length = wanted.m_wavelength * source->GetDiagonal() * 0.0004;
    const CSampler sampler(*source,
        {.quality = Interpolation::Nearest, .fill = wanted.m_color, .keepsOriginal = wanted.m_useOriginalColor});
    const auto light = float(wanted.m_lightStrength * (MostOf(*source) / 255));
    return WithSamples(*source, [&]<typename Sample>(Sample) {
        return MakeRows(*source, params, [&](int y, uint8_t* to) {
            for (int x = 0; x < source->GetWidth(); ++x, to += source->GetBytesPerPixel()) {
                const QPointF own(x, y), way = own - centre;
                const double distance = LengthOf(way);
                const float wave = std::sin(float(distance / length));
                const QPointF push = way * (wave * height / std::max(distance, 1e-9));
                auto* pixel = reinterpret_cast<Sample*>(to);
                if (sampler.Sample(own
                            + QPointF(wanted.m_rippleHorizontally * push.x() + 0.5,
                                wanted.m_rippleVertically * push.y() + 0.5),
                        own, to))
                    StoreRgb(Lighter(LoadRgb(pixel), int(-light * wave), Sample(~0)), pixel);
            }
        });
    });
}

} // namespace orv
