#include "Common/PImage/Filters/Looks/CDiffuseGlow.h"

#include "Common/PImage/Blend/BlendImage.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CDiffuseGlow::CDiffuseGlow()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CDiffuseGlow::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CDiffuseGlowParams>(params);
    const double radius
        = std::min(std::max(wanted.m_amount * std::min(source->GetWidth(), source->GetHeight()) * 0.002, 1.0),
            240.0 * wanted.m_pixelScale);
    const CDIBPtr soft = BlurredWhole(source, std::floor(radius), PartOf(params, 0, 0.8));
    return soft ? CompositeImages(source, {}, soft, {}, {.blendMode = BlendMode::Screen}, PartOf(params, 0.8, 1))
                : soft;
}

} // namespace orv
