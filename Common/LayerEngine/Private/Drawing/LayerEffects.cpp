#include "Common/LayerEngine/Private/Drawing/LayerEffects.h"

#include "Common/LayerEngine/Private/Drawing/CLayerBlend.h"
#include "Common/PImage/Effects/Style/StyleEffects.h"

namespace orv {

namespace {

// Files may hold any number. In a picture that was enlarged, an effect is larger than any slider makes it.
float Length(float pixels, float scale, float most = 2500)
{
    return ClampProperty(pixels, 0, most) * scale;
}

// In storage rows, which count upwards.
QPoint OffsetOf(float distance, float angleDegrees, float scale)
{
    const float length = ClampProperty(distance, -5000, 5000) * scale;
    const float angle = qDegreesToRadians(ClampProperty(angleDegrees, -720, 720));
    return {qRound(length * std::cos(angle)), -qRound(length * std::sin(angle))};
}

template<typename Change>
Drawn WithAlpha(Drawn picture, std::array<float, 3> colour, Change change)
{
    picture.node = MakeNode({picture.node}, [=](const EffectTile& output, std::span<const EffectTile>) {
        const int count = EffectTile::Stride(output.area.width()) * output.area.height();
        float* alpha = output.planes[3];
        std::transform(alpha, alpha + count, alpha, change);
        for (size_t plane = 0; plane < 3; ++plane)
            std::transform(
                alpha, alpha + count, output.planes[plane], [level = colour[plane]](float a) { return a * level; });
    });
    return picture;
}

std::array<float, 3> ChannelsOf(ColorRef colour)
{
    const auto channel = [&](int shift) { return float(uint32_t(colour) >> shift & 255) / 255; };
    return {channel(0), channel(8), channel(16)};
}

Drawn Coloured(const Drawn& shape, ColorRef colour, float percent)
{
    return WithAlpha(
        shape, ChannelsOf(colour), [opacity = ClampProperty(percent / 100, 0, 1)](float a) { return a * opacity; });
}

Drawn Moved(Drawn shape, QPoint offset)
{
    if (offset.isNull())
        return shape;
    const auto copy = [](const EffectTile& output, std::span<const EffectTile> inputs) {
        std::copy_n(
            inputs[0].planes[3], EffectTile::Stride(output.area.width()) * output.area.height(), output.planes[3]);
    };
    return {MakeNode({shape.node}, copy, [offset](const QRect& area) { return area.translated(-offset); }),
        shape.bounds.translated(offset), shape.changed.translated(offset)};
}

// All planes become one of them; then the alpha may be set.
Drawn WithPlanesFrom(Drawn picture, size_t from, std::optional<float> alpha)
{
    picture.node = MakeNode({picture.node}, [=](const EffectTile& output, std::span<const EffectTile>) {
        const int count = EffectTile::Stride(output.area.width()) * output.area.height();
        for (float* plane : output.planes)
            if (plane != output.planes[from])
                std::copy_n(output.planes[from], count, plane);
        if (alpha)
            std::fill_n(output.planes[3], count, *alpha);
    });
    return picture;
}

Drawn Through(Drawn picture, const Node& effect, int reach)
{
    effect->SetInput(0, picture.node);
    picture.node = effect;
    picture.Spread(reach);
    return picture;
}

Drawn Edges(Drawn shape)
{
    const auto find = [](const EffectTile& output, std::span<const EffectTile> inputs) {
        for (int y = output.area.top(); y <= output.area.bottom(); ++y) {
            const float *lower = inputs[0].Row(3, y - 1), *row = inputs[0].Row(3, y), *upper = inputs[0].Row(3, y + 1);
            float* __restrict to = output.Row(3, y);
            for (int x = 0, width = output.area.width(); x < width; ++x) {
                const float around = lower[x] + lower[x + 1] + lower[x + 2] + row[x] + row[x + 2] + upper[x]
                    + upper[x + 1] + upper[x + 2];
                to[x] = ClampProperty(8 * row[x + 1] - around, 0, 1);
            }
        }
    };
    shape.node = MakeNode({shape.node}, find, WithNeighbours(1));
    shape.Spread(1);
    return shape;
}

// Each pixel becomes the most opaque one of the square around it.
Drawn Thickened(Drawn shape, int reach)
{
    if (reach <= 0)
        return shape;
    const auto thicken = [reach](const EffectTile& output, std::span<const EffectTile> inputs) {
        const int stride = EffectTile::Stride(inputs[0].area.width()), count = stride * inputs[0].area.height();
        float* alpha = inputs[0].planes[3];
        for (const int step : {1, stride})
            for (int covered = 1; covered < 2 * reach + 1;) { // doubles with each pass
                const int more = std::min(covered, 2 * reach + 1 - covered), distance = more * step;
                for (int i = 0; i < count - distance; ++i)
                    alpha[i] = alpha[i] > alpha[i + distance] ? alpha[i] : alpha[i + distance];
                covered += more;
            }
        for (int y = output.area.top(); y <= output.area.bottom(); ++y)
            std::copy_n(inputs[0].Row(3, y - reach), output.area.width(), output.Row(3, y));
    };
    shape.node = MakeNode({shape.node}, thicken, WithNeighbours(reach));
    shape.Spread(reach);
    return shape;
}

Drawn Inside(const Drawn& layer, const Drawn& paint, BlendMode mode)
{
    return Blended(layer,
        {.node = paint.node,
            .bounds = layer.bounds,
            .changed = paint.changed,
            .mode = mode,
            .compositing = Compositing::Atop});
}

Drawn Draw(const Drawn& layer, const CLayerEffectInnerGlow& glow, float scale)
{
    const Drawn rim = Thickened(Edges(layer), int(Length(glow.thickness, scale, 1000) / 2));
    const Drawn soft = Blurred(rim, Length(glow.blur, scale), Channels::Alpha);
    return Inside(layer, Coloured(soft, glow.colour, glow.opacity), glow.blendMode);
}

Drawn Draw(const Drawn& layer, const CLayerEffectInnerShadow& shadow, float scale)
{
    const Drawn shape = Moved(
        Blurred(layer, Length(shadow.radius, scale), Channels::Alpha), OffsetOf(shadow.distance, shadow.angle, scale));
    const float opacity = ClampProperty(shadow.opacity / 100, 0, 1);
    return Inside(layer, WithAlpha(shape, ChannelsOf(shadow.colour), [=](float a) { return (1 - a) * opacity; }),
        shadow.blendMode);
}

Drawn Draw(const Drawn& layer, const CLayerEffectBevel& bevel, float scale)
{
    const auto emboss = std::make_shared<CD2DEffectEmboss>();
    emboss->SetAzimuth(-std::remainder(bevel.angle, 360.0F) / 180); // rows count upwards here
    emboss->SetElevation(bevel.elevation / 800);
    emboss->SetWeight(bevel.weight * 2 / 3);
    emboss->SetScale(scale);
    const float radius = Length(bevel.radius, scale);
    const Drawn heights = Coloured(Blurred(layer, radius, Channels::Alpha), MakeColorRef(255, 255, 255), 100);
    // The grey of the light is blurred as an alpha, which takes one plane in place of four.
    Drawn light = WithPlanesFrom(Through(heights, emboss, 2), 1, std::nullopt);
    light.bounds.adjust(-3000, -3000, 3000, 3000); // it is grey, not see-through, beside the layer
    light = WithPlanesFrom(Blurred(light, radius / 5, Channels::Alpha), 3, 1.0F);

    const auto lit = std::make_shared<CD2DEffectBumpMapBlend>();
    lit->SetInput(0, layer.node);
    lit->SetInput(1, light.node);
    return {lit, layer.bounds, light.changed};
}

Drawn Draw(const Drawn& layer, const CLayerEffectOutline& outline, float scale, float opacity)
{
    const auto hardened = [&](const Drawn& soft) {
        const auto threshold = std::make_shared<CD2DEffectAlphaThreshold>();
        threshold->SetMaxOpacity(opacity);
        return Through(Coloured(soft, {}, 100), threshold, 1);
    };
    const float spread = Length(outline.thickness / 4, scale);
    const Drawn rough = hardened(Blurred(layer, spread, Channels::Alpha));
    const Drawn smooth = hardened(Blurred(rough, spread / 8 * std::sqrt(2.0F), Channels::Alpha));
    const Drawn soft = Blurred(smooth, Length(outline.blur, scale), Channels::Alpha);
    return Blended(Coloured(soft, outline.colour, outline.opacity), LayerOnTop::Of(layer));
}

Drawn Draw(const Drawn& layer, const CLayerEffectDropShadow& shadow, float scale)
{
    const Drawn shape = Moved(
        Blurred(layer, Length(shadow.radius, scale), Channels::Alpha), OffsetOf(shadow.distance, shadow.angle, scale));
    return Blended(Coloured(shape, shadow.colour, shadow.opacity), LayerOnTop::Of(layer));
}

} // namespace

Drawn WithEffects(Drawn layer, const CLayerEffectStack& effects, float scale, float opacity)
{
    if (!layer.node)
        return layer;
    // These read the layer twice; without remembering it, five of them would draw it 32 times.
    if (effects.innerGlow.active)
        layer = Draw(Remembered(layer), effects.innerGlow, scale);
    if (effects.innerShadow.active)
        layer = Draw(Remembered(layer), effects.innerShadow, scale);
    if (effects.bevel.active)
        layer = Draw(Remembered(layer), effects.bevel, scale);
    if (effects.outline.active)
        layer = Draw(Remembered(layer), effects.outline, scale, opacity);
    if (effects.blur.active)
        layer = Blurred(layer, Length(effects.blur.strength, scale), Channels::All);
    if (effects.dropShadow.active)
        layer = Draw(Remembered(layer), effects.dropShadow, scale);
    return layer;
}

} // namespace orv
