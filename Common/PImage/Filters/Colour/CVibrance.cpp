#include "Common/PImage/Filters/Colour/CVibrance.h"

#include "Common/PImage/Colour/CVibranceHueWeights.h"
#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Private/FilterRows.h"

namespace orv {

namespace {

Rgb Limited(float red, float green, float blue, int most)
{
    const auto level = [most](float value) { return std::clamp(int(value + 0.5F), 0, most); };
    return {level(red), level(green), level(blue)};
}

// Towards a grey that looks as bright, which the lightness of HSL doesn't.
Rgb Paler(Rgb colour, float kept, int most)
{
    const float grey = (1 - kept) * float(79 * colour.red + 156 * colour.green + 21 * colour.blue) / 256;
    return Limited(
        float(colour.red) * kept + grey, float(colour.green) * kept + grey, float(colour.blue) * kept + grey, most);
}

// Midtones move most, and pale colours hardly.
Rgb Lighter(Rgb colour, Hsl tone, int levels, int most)
{
    const float room = 1 - 0.2F * std::pow(4.8F, 1.04F - 2.6F * std::min(tone.lightness, 1 - tone.lightness));
    const float added = float(levels * (most + 1) / 128) * room * tone.saturation;
    return Limited(float(colour.red) + added, float(colour.green) + added, float(colour.blue) + added, most);
}

} // namespace

CVibrance::CVibrance()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CVibrance::Run(const CDIBPtr& source, const CFilterParams& params)
{
    constexpr size_t steps = CVibranceParams::HueSteps;
    auto wanted = Clamped<CVibranceParams>(params);
    for (auto* curve : {&wanted.m_saturationCurve, &wanted.m_hueCurve, &wanted.m_lightnessCurve})
        curve->resize(steps);
    CVibranceHueWeights weights;
    weights.Compute({wanted.m_skinFilterRange, wanted.m_lipFilterRange, wanted.m_skinAvoidingStrength,
        wanted.m_lipAvoidingStrength});
    const float amount = float(wanted.m_strength) / 100 * (wanted.m_strength > 0 ? 2 : 3);
    const std::span<const float> share = amount < 0 ? weights.ForWeakening() : weights.ForRaising();
    const int most = MostOf(*source);

    return MapColours(*source, params, [&](Rgb colour) {
        const Hsl tone = RGBToHSL(colour, most);
        if (tone.hue == Hsl::NoHue)
            return colour;
        const size_t step = std::min(size_t(tone.hue * steps), steps - 1);
        const int more = wanted.m_saturationCurve[step], turn = wanted.m_hueCurve[step],
                  lighter = wanted.m_lightnessCurve[step];
        const float own = tone.saturation, vibrance = amount * share[step];
        float saturation = own * (1 + float(more) / (more >= 0 ? 64 : 100));
        saturation += amount > 0 ? saturation * vibrance * (1 - own) : 0.4F * vibrance * own;

        if (turn != 0 || saturation > own)
            colour = HSLToRGB(
                {WrapHue(tone.hue - float(turn) / steps), std::min(std::max(saturation, own), 1.0F), tone.lightness},
                most);
        if (saturation < own)
            colour = Paler(colour, std::max(saturation, 0.0F) / own, most);
        return lighter == 0 ? colour : Lighter(colour, tone, lighter, most);
    });
}

} // namespace orv
