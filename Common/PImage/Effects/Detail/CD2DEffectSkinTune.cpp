#include "Common/PImage/Effects/Detail/CD2DEffectSkinTune.h"

#include "Common/PImage/Effects/Colour/CColourCube.h"
#include "Common/PImage/Effects/Colour/FloatHsl.h"

#include <cmath>

namespace orv {

namespace {

// How much each colour is skin, for smoothing (as red) and for the glow (as green): hues near red that aren't grey.
const CColourCube& SkinWeights()
{
    static const CColourCube cube(16, [](TileColour colour) {
        const auto bell = [](float away) { return std::exp(-50 * away * away); };
        const FloatHsl tone = ToHsl(colour);
        const float skin = std::min(1.0F, bell(tone.hue) + bell(0.999F - tone.hue)) * (1 - bell(tone.saturation));
        return TileColour{skin, std::sqrt(skin), 0};
    });
    return cube;
}

} // namespace

bool CD2DEffectSkinTune::Prepare(const Progress& progress)
{
    m_smooth.SetRadius(2 * Diagonal() * m_radius);
    m_smooth.SetLuminanceMode(false);
    m_smooth.SetMultiscaleLevels(1);
    return IsNeutral() || PrepareInner(m_smooth, progress);
}

void CD2DEffectSkinTune::RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const
{
    if (IsNeutral())
        return;
    const CScratchTile smooth = RenderInner(m_smooth, output.area, inputs[0]);

    // Asked of the smooth colour, so that a blemish counts as the skin around it.
    const CColourCube& cube = SkinWeights();
    const CPlane forSmoothing(output.area), forGlow(output.area);
    for (int y = output.area.top(); y <= output.area.bottom(); ++y) {
        const CTileRow row(smooth, output.area.left(), y);
        float *smoothing = forSmoothing.Row(y), *glow = forGlow.Row(y);
        for (int x = 0; x < output.area.width(); ++x) {
            const TileColour weights = cube.At(row.Colour(x));
            smoothing[x] = weights.red * m_smoothing;
            glow[x] = weights.green * m_glow;
        }
    }
    const auto tuned = [](TileColour colour, TileColour base, float smoothing, float glow) {
        const auto channel = [=](float value, float soft) {
            value = Mix(value, soft, smoothing);
            return value + glow * soft * (1 - value);
        };
        return EachChannel(channel, colour, base);
    };
    MixTiles(output, inputs[0], smooth, tuned, forSmoothing, forGlow);
}

} // namespace orv
