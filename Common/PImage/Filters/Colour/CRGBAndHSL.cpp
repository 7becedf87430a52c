#include "Common/PImage/Filters/Colour/CRGBAndHSL.h"

#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CRGBAndHSL::CRGBAndHSL()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CRGBAndHSL::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CRGBAndHSLParams>(params);
    const int most = MostOf(*source);
    const float turn = float(wanted.m_hue) * 0.005F,
                lift = float(wanted.m_lightness) * (most == 255 ? 0.005F : 0.0025F);
    const auto gain = [](int percent) { return 1 + float(percent) / 100; };
    return MapColours(*source, params,
        [=, red = gain(wanted.m_red), green = gain(wanted.m_green), blue = gain(wanted.m_blue)](Rgb colour) {
            if (turn != 0 || lift != 0) {
                Hsl tone = RGBToHSL(colour, most);
                tone.hue = tone.hue == Hsl::NoHue ? tone.hue : WrapHue(tone.hue + turn);
                tone.lightness = std::clamp(tone.lightness + lift, 0.0F, 1.0F);
                colour = HSLToRGB(tone, most);
            }
            return Rgb{Saturate(float(colour.red) * red, most), Saturate(float(colour.green) * green, most),
                Saturate(float(colour.blue) * blue, most)};
        });
}

} // namespace orv
