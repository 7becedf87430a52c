#include "Common/PImage/Filters/Colour/CSaturation.h"

#include "Common/PImage/Private/Saturated.h"

namespace orv {

CSaturation::CSaturation()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CSaturation::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CSaturationParams>(params);
    return MapColours(
        *source, params, [factor = float(wanted.m_saturation) / 100 + 1, most = MostOf(*source)](Rgb colour) {
            return Saturated(colour, factor, most);
        });
}

} // namespace orv
