#include "Common/PImage/Filters/Colour/CColorize.h"

#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CColorize::CColorize()
    : CImageFilter({FormatGray8, FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CColorize::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CColorizeParams>(params);
    const CDIBPtr picture = source->GetBitCount() == 8 ? IP_ConvertPixelFormat(source, FormatBGR24) : source;
    if (!picture)
        return {};
    const int most = MostOf(*picture);
    const float hue = wanted.m_hue == -100 ? Hsl::NoHue : WrapHue(float(wanted.m_hue) / 100);
    std::vector<Rgb> tones(size_t(most) + 1);
    for (size_t i = 0; i < tones.size(); ++i)
        tones[i] = HSLToRGB({hue, float(wanted.m_saturation) / 100, float(i) / float(most + 1)}, most);
    return MapColours(*picture, params, [tone = tones.data()](Rgb colour) { return tone[LumaOf(colour)]; });
}

} // namespace orv
