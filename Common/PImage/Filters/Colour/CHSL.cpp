#include "Common/PImage/Filters/Colour/CHSL.h"

#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Private/FilterRows.h"

namespace orv {

CHSL::CHSL()
    : CImageFilter({FormatBGR24, FormatRGBA64})
{
}

CDIBPtr CHSL::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CHSLParams&>(params);
    const Hsl change{float(wanted.m_hue) / 100, float(wanted.m_saturation) / 100, float(wanted.m_lightness) / 100};
    return MapColours(*source, params, [change, most = MostOf(*source)](Rgb colour) {
        Hsl tone = RGBToHSL(colour, most);
        if (tone.hue != Hsl::NoHue)
            tone.hue = WrapHue(tone.hue + change.hue);
        tone.saturation = std::clamp(tone.saturation + change.saturation, 0.0F, 1.0F);
        tone.lightness = std::clamp(tone.lightness + change.lightness, 0.0F, 1.0F);
        return HSLToRGB(tone, most);
    });
}

} // namespace orv
