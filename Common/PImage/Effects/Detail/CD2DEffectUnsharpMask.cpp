#include "Common/PImage/Effects/Detail/CD2DEffectUnsharpMask.h"

#include "Common/PImage/Effects/TilePixels.h"

namespace orv {

namespace {

constexpr float FullGain = 2.5F;       // of the difference to the blur, at full strength
constexpr float FullThreshold = 0.12F; // a difference that then counts half

// What `pick` takes of each pixel and its eight neighbours.
template<typename Pick>
CPlane PickAround(const CPlane& plane, const QRect& area, const Pick& pick)
{
    const auto ofThree = [&](float a, float b, float c) { return pick(a, pick(b, c)); };
    const CPlane columns
        = Combined(area.adjusted(-1, 0, 1, 0), ofThree, plane.Translated({0, 1}), plane, plane.Translated({0, -1}));
    return Combined(area, ofThree, columns.Translated({1, 0}), columns, columns.Translated({-1, 0}));
}

} // namespace

QRect CD2DEffectUnsharpMask::MapOutputRectToInputRect(size_t input, const QRect& output) const
{
    return Grown(output, 1) | m_blur.MapOutputRectToInputRect(input, output);
}

void CD2DEffectUnsharpMask::RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const
{
    const CScratchTile blurred = RenderInner(m_blur, output.area, inputs[0]);
    const CPlane luma = LumaOf(inputs[0], Grown(output.area, 1));
    const CPlane darkest = PickAround(luma, output.area, [](float a, float b) { return std::min(a, b); });
    const CPlane brightest = PickAround(luma, output.area, [](float a, float b) { return std::max(a, b); });

    const float gain = m_strength * (m_strength > 0 ? FullGain : 1), halo = m_detailPercent / 100;
    const float faint = m_threshold * m_threshold * FullThreshold * FullThreshold + 1e-12F;
    const auto sharpened = [=](TileColour colour, TileColour soft, float low, float high) {
        const float own = colour.Brightness(), difference = own - soft.Brightness(), square = difference * difference;
        const float wanted = own + gain * difference * square / (square + faint);
        return colour.Plus(Mix(std::min(std::max(wanted, low), high), wanted, halo) - own);
    };
    MixTiles(output, inputs[0], blurred, sharpened, darkest, brightest);
}

} // namespace orv
