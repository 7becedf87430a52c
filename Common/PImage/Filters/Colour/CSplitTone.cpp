#include "Common/PImage/Filters/Colour/CSplitTone.h"

#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Effects/Colour/ColourEffects.h"
#include "Common/PImage/Private/FilterRows.h"

namespace orv {

namespace {

// What becomes of a pixel of one lightness: a part of it is kept, and a colour is added.
struct Tint {
    float kept, red, green, blue;
};

std::vector<Tint> MakeTints(const CSplitToningParams& wanted, int most)
{
    std::vector<Tint> tints;
    for (int level = 0; level <= most; ++level) {
        const float lightness = float(level) / float(most),
                    weight = CD2DEffectSplitTone::ShadowWeight(lightness, float(wanted.m_balance));
        const Rgb dark = HSLToRGB({WrapHue(float(wanted.m_shadowsHue) / 360), 1, lightness}, most);
        const Rgb bright = HSLToRGB({WrapHue(float(wanted.m_highlightsHue) / 360), 1, lightness}, most);
        const float ofDark = float(wanted.m_shadowsSaturation) * 0.0075F * weight;
        const float ofBright = float(wanted.m_highlightsSaturation) * 0.0075F * (1 - weight);
        const auto added
            = [&](int Rgb::*channel) { return float(dark.*channel) * ofDark + float(bright.*channel) * ofBright; };
        tints.push_back({1 - ofDark - ofBright, added(&Rgb::red), added(&Rgb::green), added(&Rgb::blue)});
    }
    return tints;
}

} // namespace

CSplitTone::CSplitTone()
    : CImageFilter({FormatRGBA64, FormatBGR24})
{
}

CDIBPtr CSplitTone::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CSplitToningParams&>(params);
    if (wanted.m_shadowsSaturation == 0 && wanted.m_highlightsSaturation == 0)
        return source;
    const int most = MostOf(*source);
    const std::vector<Tint> tints = MakeTints(wanted, most);
    return MapColours(*source, params, [&](Rgb colour) {
        const auto [low, high] = std::minmax({colour.red, colour.green, colour.blue});
        const Tint& tint = tints[size_t(low + high + 1) / 2];
        const auto mix
            = [&](int value, float added) { return std::clamp(int(float(value) * tint.kept + added + 0.5F), 0, most); };
        return Rgb{mix(colour.red, tint.red), mix(colour.green, tint.green), mix(colour.blue, tint.blue)};
    });
}

} // namespace orv
