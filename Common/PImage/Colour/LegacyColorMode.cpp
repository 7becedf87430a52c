// ColorMode::Curves of CAdvancedColorProcessor: older settings change hue, saturation and lightness by three curves.
#include "Common/PImage/Colour/CAdvancedColorProcessor.h"
#include "Common/PImage/Colour/CCurveTable.h"
#include "Common/PImage/Colour/Hsl.h"

namespace orv {

TileColour CAdvancedColorProcessor::ApplyCurves(TileColour colour, const Local& local) const
{
    const auto deep = [](float channel) { return int(Unit(channel) * 65535 + 0.5F); };
    const Hsl tone = RGBToHSL({deep(colour.red), deep(colour.green), deep(colour.blue)}, 65535);
    if (tone.hue == Hsl::NoHue)
        return colour;

    const auto step = size_t(tone.hue * 255 + 0.5F);
    float percent = (m_params.GlobalSaturation + local.saturation) * 100 + float(m_params.SaturationCurve[step]);
    auto shift = float(m_params.HueCurve[step]), brightness = float(m_params.BrightnessCurve[step]);
    for (const auto& [weight, tables] : local.bands) {
        percent += weight * tables->saturation[step] * 100;
        brightness += weight * tables->brightness[step] * 100;
        shift += weight * tables->hue[step] * 30;
    }
    float saturation = tone.saturation * (1 + percent / (percent < 0 ? 100.0F : 64.0F));
    if (const float vibrance = m_params.GlobalVibrance + local.vibrance; vibrance > 0)
        saturation *= 1 + 2 * vibrance * m_vibranceWeights.ForRaising()[step] * (1 - tone.saturation);
    else
        saturation += vibrance * m_vibranceWeights.ForWeakening()[step] * tone.saturation * 1.2F;

    // A colour fades towards the grey of its own brightness, which is not that of its lightness.
    const Rgb turned = HSLToRGB(
        {WrapHue(tone.hue - shift / 256), std::clamp(saturation, tone.saturation, 1.0F), tone.lightness}, 65535);
    colour = {float(turned.red) / 65535, float(turned.green) / 65535, float(turned.blue) / 65535};
    const float kept = Unit(saturation / tone.saturation),
                grey = (79 * colour.red + 156 * colour.green + 21 * colour.blue) / 256;
    const float midway = 1 - 0.2F * std::pow(4.8F, 1.04F - 2.6F * std::min(tone.lightness, 1 - tone.lightness));
    const float added = tone.saturation * 2 * brightness / 255 * midway;
    return EachChannel([&](float channel) { return Unit(grey + (channel - grey) * kept + added); }, colour);
}

} // namespace orv
