#include "Common/PImage/Effects/Colour/ColourEffects.h"

#include "Common/PImage/Colour/CColorTemperatureConverter.h"
#include "Common/PImage/Effects/Colour/FloatHsl.h"

namespace orv {

namespace {

TileColour MixColours(TileColour from, TileColour to, float part)
{
    return EachChannel([part](float a, float b) { return Mix(a, b, part); }, from, to);
}

} // namespace

void CD2DEffectRGB::ChangeColours(const EffectTile& tile) const
{
    MapTileColours(tile,
        [factors = m_changes.Plus(1)](TileColour colour) { return EachChannel(std::multiplies(), colour, factors); });
}

void CD2DEffectSaturation::ChangeColours(const EffectTile& tile) const
{
    MapTileColours(tile, [part = m_part](TileColour colour) {
        return MixColours(TileColour{}.Plus(colour.Brightness()), colour, part);
    });
}

void CD2DEffectBlackAndWhite::SetBrightness(float brightness)
{
    const float exponent = std::exp2(-ClampProperty(brightness, -1, 1));
    m_brightness = CToneTable([exponent](float grey) { return std::pow(grey, exponent); });
}

void CD2DEffectBlackAndWhite::ChangeColours(const EffectTile& tile) const
{
    MapTileColours(
        tile, [weights = m_weights, brightened = m_brightness.Curve(), opacity = m_opacity](TileColour colour) {
            const float grey
                = brightened(colour.red * weights.red + colour.green * weights.green + colour.blue * weights.blue);
            return MixColours(TileColour{}.Plus(grey), colour, 1 - opacity);
        });
}

void CD2DEffectAddSolidColor::ChangeColours(const EffectTile& tile) const
{
    MapTileColours(
        tile, [added = m_colour, alpha = m_alpha](TileColour colour) { return MixColours(colour, added, alpha); });
}

void CD2DEffectGradientMap::ChangeColours(const EffectTile& tile) const
{
    MapTileColours(tile,
        [start = m_start, end = m_end](TileColour colour) { return MixColours(start, end, colour.Brightness()); });
}

bool CD2DEffectWhiteBalance::PrepareForRender(const QRect& /*image*/, const Progress& /*progress*/)
{
    const auto [red, green, blue] = WhiteBalanceGains(m_temperature, m_tint);
    m_gains = {red, green, blue};
    return true;
}

void CD2DEffectWhiteBalance::ChangeColours(const EffectTile& tile) const
{
    const TileColour factors = EachChannel([](float gain) { return 1 / std::max(gain, 1e-3F); }, m_gains);
    MapTileColours(tile, [factors, strength = m_strength](TileColour colour) {
        // What is burnt out has no cast, and would get one.
        const float square = colour.Brightness() * colour.Brightness(), eighthPower = square * square * square * square;
        return MixColours(colour, EachChannel(std::multiplies(), colour, factors), (1 - eighthPower) * strength);
    });
}

float CD2DEffectSplitTone::ShadowWeight(float lightness, float balance)
{
    const float edge = 0.25F + 0.015F * std::abs(balance);
    const auto falling
        = [edge](float x) { return x < edge ? 1 : std::exp(-(x - edge) * (x - edge) / (2 * 0.216F * 0.216F)); };
    return balance < 0 ? falling(lightness) : 1 - falling(1 - lightness);
}

bool CD2DEffectSplitTone::PrepareForRender(const QRect& /*image*/, const Progress& /*progress*/)
{
    m_shadowWeights = CToneTable([this](float lightness) { return ShadowWeight(lightness, m_balance); });
    return true;
}

void CD2DEffectSplitTone::ChangeColours(const EffectTile& tile) const
{
    constexpr float fullTint = 0.75F;
    const TileColour dark = FromHsl({m_shadows.hue, 1, 0.5F}), bright = FromHsl({m_highlights.hue, 1, 0.5F});
    MapTileColours(tile,
        [=, shadowAt = m_shadowWeights.Curve(), ofShadows = m_shadows.saturation * fullTint,
            ofHighlights = m_highlights.saturation * fullTint](TileColour colour) {
            const float lightness = (colour.Most() + colour.Least()) / 2, shadow = shadowAt(lightness);
            const auto tinted = [&](float own, float ofDark, float ofBright) {
                const auto asLight = [&](float pure) { return Lightened(pure, 2 * lightness - 1); };
                return own + (asLight(ofDark) - own) * ofShadows * shadow
                    + (asLight(ofBright) - own) * ofHighlights * (1 - shadow);
            };
            return EachChannel(tinted, colour, dark, bright);
        });
}

} // namespace orv
