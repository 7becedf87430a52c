#include "Common/PImage/Effects/Style/StyleEffects.h"

#include "Common/PImage/Effects/PlaneFilters.h"
#include "Common/PImage/Effects/TilePixels.h"

#include <cmath>
#include <numbers>

namespace orv {

namespace {

// How much a plane rises with each pixel towards `step`.
CPlane SobelSlope(const CPlane& plane, const QRect& area, QPoint step)
{
    const QPoint side = step.transposed();
    const auto difference = [](float ahead, float behind) { return (ahead - behind) / 2; };
    const CPlane slope = Combined(area.adjusted(-side.x(), -side.y(), side.x(), side.y()), difference,
        plane.Translated(-step), plane.Translated(step));
    const auto smoothed = [](float before, float own, float after) { return (before + 2 * own + after) / 4; };
    return Combined(area, smoothed, slope.Translated(side), slope, slope.Translated(-side));
}

} // namespace

void CD2DEffectAdjustAlpha::RenderTile(const EffectTile& output, std::span<const EffectTile> /*in place*/) const
{
    const float opacity = m_opacity;
    for (int plane = 0; plane < 4; ++plane)
        for (int y = output.area.top(); y <= output.area.bottom(); ++y)
            for (float& value : std::span(output.Row(plane, y), size_t(output.area.width())))
                value *= opacity;
}

QRect CD2DEffectAlphaThreshold::MapOutputRectToInputRect(size_t /*input*/, const QRect& output) const
{
    return Grown(output, 1);
}

void CD2DEffectAlphaThreshold::RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const
{
    const QRect& area = output.area;
    const CPlane alpha(inputs[0], 3);
    const float threshold = std::clamp(m_threshold, 1.0F / 255, 254.0F / 255);
    const auto coverage = [threshold, opacity = m_opacity](float own, float across, float down) {
        const float pixelsInside = (own - threshold) / std::sqrt(across * across + down * down + 1e-12F);
        return own > 0 ? Limited(pixelsInside + 0.5F) * opacity : 0;
    };
    const CPlane covered
        = Combined(area, coverage, alpha, SobelSlope(alpha, area, {1, 0}), SobelSlope(alpha, area, {0, 1}));
    const auto recovered
        = [](float value, float old, float now) { return Limited(value / std::max(old, 1e-6F)) * now; };
    for (int plane = 0; plane < 4; ++plane)
        Enlarge(plane < 3 ? Combined(area, recovered, CPlane(inputs[0], plane), alpha, covered) : covered, 1,
            CPlane(output, plane));
}

QRect CD2DEffectEmboss::MapOutputRectToInputRect(size_t /*input*/, const QRect& output) const
{
    return Grown(output, 1);
}

void CD2DEffectEmboss::RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const
{
    constexpr float fullHeight = 20; // in pixels of the picture, of white at a weight of 1
    const QRect& area = output.area;
    const CPlane heights
        = Combined(inputs[0].area, Luma, CPlane(inputs[0], 0), CPlane(inputs[0], 1), CPlane(inputs[0], 2));
    const float azimuth = m_azimuth * std::numbers::pi_v<float>, elevation = m_elevation * std::numbers::pi_v<float>;
    const float lightX = std::cos(azimuth) * std::cos(elevation), lightY = std::sin(azimuth) * std::cos(elevation);
    const auto lit
        = [=, lightZ = std::sin(elevation), height = fullHeight * m_weight * m_scale](float across, float up) {
              const float x = -across * height, y = -up * height;
              return Limited(0.5F + ((x * lightX + y * lightY + lightZ) / std::sqrt(x * x + y * y + 1) - lightZ) / 2);
          };
    const CPlane light = Combined(area, lit, SobelSlope(heights, area, {1, 0}), SobelSlope(heights, area, {0, 1}));
    for (int y = area.top(); y <= area.bottom(); ++y) {
        for (int plane = 0; plane < 3; ++plane)
            std::copy_n(light.Row(y), area.width(), output.Row(plane, y));
        std::fill_n(output.Row(3, y), area.width(), 1.0F);
    }
}

void CD2DEffectBumpMapBlend::RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const
{
    const auto lit = [gain = 1 + 2 * m_exaggerate](TileColour colour, TileColour lighting) {
        const float light = std::min(std::max((lighting.green - 0.5F) * gain, -1.0F), 1.0F);
        return EachChannel([=](float value) { return value + light * (light > 0 ? 1 - value : value); }, colour);
    };
    MixTiles(output, inputs[0], inputs[1], lit);
}

} // namespace orv
