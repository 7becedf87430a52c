#include "Common/PImage/Effects/Colour/HueEffects.h"

#include "Common/PImage/Colour/CVibranceHueWeights.h"
#include "Common/PImage/Effects/Colour/FloatHsl.h"

namespace orv {

namespace {

class CVibranceFormula {
public:
    explicit CVibranceFormula(float vibrance)
        : m_vibrance(vibrance)
        , m_weights(Weights(vibrance < 0))
    {
    }

    // `hue` is the one that the pixel came with.
    [[nodiscard]] float operator()(float hue, float saturation) const
    {
        saturation = Limited(saturation);
        return saturation * (1 + m_vibrance * m_weights(hue) * (1 - saturation));
    }

private:
    static CToneTable::View Weights(bool weakens)
    {
        static const CVibranceHueWeights weights;
        static const CToneTable raising(weights.ForRaising()), weakening(weights.ForWeakening());
        return (weakens ? weakening : raising).Curve();
    }

    float m_vibrance;
    CToneTable::View m_weights;
};

// By hue: 1 where a band at 100 has its middle.
CToneTable SumOfBands(const CD2DEffectAdvancedColor::Bands& changes)
{
    struct Band {
        float centre, width;
    };
    constexpr Band bands[] = {{0, 0.103F}, {0.0977F, 0.062F}, {0.1608F, 0.082F}, {0.3098F, 0.193F}, {0.494F, 0.1F},
        {0.6594F, 0.177F}, {0.8272F, 0.141F}, {0.9099F, 0.082F}};
    return CToneTable([&](float hue) {
        float sum = 0;
        for (size_t i = 0; i < changes.size(); ++i) {
            if (changes[i] == 0)
                continue;
            // Round the circle, or reds would be torn where it closes.
            const float away
                = std::remainder(hue * 255 - std::floor(bands[i].centre * 256), 255.0F) / (bands[i].width * 150);
            sum += ClampProperty(changes[i], -1000, 1000) / 100 * std::exp(-away * away / 2);
        }
        return sum;
    });
}

} // namespace

void CD2DEffectHSL::ChangeColours(const EffectTile& tile) const
{
    MapTileColours(tile, [change = m_change](TileColour colour) {
        const FloatHsl tone = ToHsl(colour);
        return Lightened(
            FromHsl({tone.hue + change.hue / 2, tone.saturation * (1 + change.saturation), tone.lightness}),
            change.lightness);
    });
}

void CD2DEffectVibrance::ChangeColours(const EffectTile& tile) const
{
    MapTileColours(tile, [change = m_change, vibrant = CVibranceFormula(m_vibrance)](TileColour colour) {
        const FloatHsl tone = ToHsl(colour);
        const float saturation = vibrant(tone.hue, tone.saturation * (1 + change.saturation));
        return Lightened(FromHsl({tone.hue + change.hue / 2, saturation, tone.lightness}), change.lightness);
    });
}

bool CD2DEffectAdvancedColor::IsNeutral() const
{
    return m_vibrance == 0 && m_hues == Bands() && m_saturations == Bands() && m_lightnesses == Bands();
}

bool CD2DEffectAdvancedColor::PrepareForRender(const QRect& /*image*/, const Progress& /*progress*/)
{
    m_hueByHue = SumOfBands(m_hues);
    m_saturationByHue = SumOfBands(m_saturations);
    m_lightnessByHue = SumOfBands(m_lightnesses);
    return true;
}

void CD2DEffectAdvancedColor::ChangeColours(const EffectTile& tile) const
{
    constexpr float fullTurn = 30.0F / 360, fullLightening = 0.5F;
    MapTileColours(tile,
        [hueAt = m_hueByHue.Curve(), saturationAt = m_saturationByHue.Curve(), lightnessAt = m_lightnessByHue.Curve(),
            vibrant = CVibranceFormula(m_vibrance)](TileColour colour) {
            const FloatHsl tone = ToHsl(colour);
            // The hue of a nearly grey pixel is mostly noise, which a change of lightness would show.
            const float chroma = colour.Most() - colour.Least(), colourful = chroma / (chroma + 0.15F);
            const float saturation = vibrant(tone.hue, tone.saturation * (1 + saturationAt(tone.hue)));
            const float lightening
                = std::min(std::max(lightnessAt(tone.hue) * fullLightening * colourful, -1.0F), 1.0F);
            return FromHsl({tone.hue + hueAt(tone.hue) * fullTurn, saturation, Lightened(tone.lightness, lightening)});
        });
}

} // namespace orv
