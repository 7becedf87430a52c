#include "Common/PImage/Effects/Colour/TableEffects.h"

#include "Common/PImage/Effects/Colour/CPhotoEffectResourceSource.h"
#include "Common/PImage/Effects/Colour/FloatHsl.h"

#include <numbers>

namespace orv {

namespace {

// Ottosson's colour space, from and to linear sRGB.
struct Oklab {
    float lightness, a, b;
};

Oklab ToOklab(TileColour c)
{
    const float l = std::cbrt(0.4122214708F * c.red + 0.5363325363F * c.green + 0.0514459929F * c.blue);
    const float m = std::cbrt(0.2119034982F * c.red + 0.6806995451F * c.green + 0.1073969566F * c.blue);
    const float s = std::cbrt(0.0883024619F * c.red + 0.2817188376F * c.green + 0.6299787005F * c.blue);
    return {0.2104542553F * l + 0.793617785F * m - 0.0040720468F * s,
        1.9779984951F * l - 2.428592205F * m + 0.4505937099F * s,
        0.0259040371F * l + 0.7827717662F * m - 0.808675766F * s};
}

TileColour FromOklab(Oklab c)
{
    const auto cubed = [](float x) { return x * x * x; };
    const float l = cubed(c.lightness + 0.3963377774F * c.a + 0.2158037573F * c.b);
    const float m = cubed(c.lightness - 0.1055613458F * c.a - 0.0638541728F * c.b);
    const float s = cubed(c.lightness - 0.0894841775F * c.a - 1.291485548F * c.b);
    return {4.0767416621F * l - 3.3077115913F * m + 0.2309699292F * s,
        -1.2684380046F * l + 2.6097574011F * m - 0.3413193965F * s,
        -0.0041960863F * l - 0.7034186147F * m + 1.707614701F * s};
}

// With as much of its chroma as a screen can show.
TileColour IntoGamut(Oklab colour)
{
    const auto withChroma = [&](float part) { return FromOklab({colour.lightness, colour.a * part, colour.b * part}); };
    const auto fits = [](TileColour light) { return light.Least() > -0.001F && light.Most() < 1.001F; };
    if (fits(withChroma(1)))
        return withChroma(1);
    float part = 0;
    for (float step = 0.5F; step > 0.001F; step /= 2)
        part += fits(withChroma(part + step)) ? step : 0;
    return withChroma(part);
}

} // namespace

void CD2DEffect3DLUT::ChangeColours(const EffectTile& tile) const
{
    MapTileColours(tile, [&table = *m_table](TileColour colour) { return table.At(colour); });
}

void CD2DEffectPhotoEffect::SetEffectIndex(int index)
{
    SetTable(CPhotoEffectResourceSource::LoadLookupTable(index));
}

void CD2DEffectColorBalance::SetChange(HslChange change)
{
    change = change.Clamped();
    if (change == HslChange())
        return SetTable(nullptr);
    const float chroma = (1 + change.saturation) * (1 - std::abs(change.lightness)),
                angle = change.hue * std::numbers::pi_v<float>;
    const float cosine = std::cos(angle) * chroma, sine = std::sin(angle) * chroma;
    SetTable(std::make_shared<CColourCube>(33, [&](TileColour colour) {
        const auto [lightness, a, b] = ToOklab(EachChannel(SrgbToLinearCurve(), colour));
        const Oklab changed{Lightened(lightness, change.lightness), a * cosine - b * sine, a * sine + b * cosine};
        return EachChannel(LinearToSrgbCurve(), IntoGamut(changed));
    }));
}

} // namespace orv
