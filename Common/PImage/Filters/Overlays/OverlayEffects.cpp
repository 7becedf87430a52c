#include "Common/PImage/Filters/Overlays/OverlayEffects.h"

#include "Common/PImage/Alpha.h"
#include "Common/PImage/Blend/BlendImage.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Artistic/CBlinds.h"
#include "Common/PImage/Filters/Artistic/CDauber.h"
#include "Common/PImage/Filters/Artistic/CPixelate.h"
#include "Common/PImage/Filters/Artistic/CScatteredTiles.h"
#include "Common/PImage/Filters/Artistic/CWeave.h"
#include "Common/PImage/Filters/Blur/CSpread.h"
#include "Common/PImage/Filters/Distortion/CRipple.h"
#include "Common/PImage/Filters/Distortion/CShift.h"
#include "Common/PImage/Filters/Distortion/CSwirl.h"
#include "Common/PImage/Filters/Edges/CEmboss.h"
#include "Common/PImage/Filters/Edges/CFurryEdges.h"
#include "Common/PImage/Private/FilterTools.h"
#include "Common/PImage/Relief.h"

namespace orv {

namespace {

template<typename Filter, typename Params>
CDIBPtr Filtered(const CDIBPtr& picture, Params params, std::initializer_list<std::pair<std::string_view, int>> numbers)
{
    for (const auto& [key, number] : numbers)
        params.SetNumber(key, number);
    return Filter().Apply(picture, params);
}

} // namespace

OverlayStyle OverlayStyle::Scaled(double factor, QSize picture) const
{
    OverlayStyle style = *this;
    const auto scale = [factor](int& length, double unit = 1) {
        length = std::max(int(std::min(length * factor / unit, 1e5) + 0.5), 1);
    };
    style.shadow.offset *= factor;
    scale(style.shadow.blur);
    scale(style.bevel.size);
    if (effect.kind == OverlayEffectKind::Dauber || effect.kind == OverlayEffectKind::Blur)
        scale(style.effect.first);
    if (effect.kind == OverlayEffectKind::Ripple) // which counts in parts of the diagonal
        scale(style.effect.first, std::hypot(picture.width(), picture.height()) * 0.002);
    return style;
}

CDIBPtr OverlayPicture::ToLayer() const
{
    const CDIBPtr layer = *this
        ? IP_ConvertPixelFormat(picture, picture->Is16BitPerChannel() ? FormatRGBA64 : FormatBGRA32)
        : CDIBPtr();
    const CDIBPtr own = layer == picture && layer ? CDIBFactory::GetInstance()->Clone(layer) : layer;
    return own
            && IP_SetAlphaFromGray(
                IP_ConvertPixelFormat(mask, own->Is16BitPerChannel() ? FormatGray16 : FormatGray8), own)
        ? own
        : CDIBPtr();
}

bool OverlayPicture::BlendOnto(const CDIBPtr& target, int blendMode, int opacity) const
{
    if (!*this || !target)
        return false;
    if (!target->GetRect().intersects({position, picture->GetSize()}))
        return true;
    const CDIBPtr weights = IP_ConvertPixelFormat(mask, target->Is16BitPerChannel() ? FormatGray16 : FormatGray8);
    return weights
        && BlendImageOnto(target, {}, picture, weights,
            {.alphaChannelBlend = AlphaChannelBlend::Over,
                .addPoint = position,
                .blendMode = BlendMode(blendMode),
                .opacity = opacity});
}

OverlayPicture MakeOverlayShadow(const OverlayPicture& caster, const OverlayShadow& shadow)
{
    const int blur = std::clamp(shadow.blur, 0, 1000);
    const CDIBPtr padded = caster ? FilledGray(caster.mask->GetSize() + QSize(2 * blur, 2 * blur), 0) : CDIBPtr();
    if (!padded)
        return {};
    IP_CopyRect(caster.mask, caster.mask->GetRect(), padded, {blur, blur});
    return {FilledLike(caster.picture, padded->GetSize(), {}), BlurredWhole(padded, blur),
        caster.position + shadow.offset - QPoint(blur, blur)};
}

bool ApplyOverlayBevel(const OverlayPicture& overlay, const OverlayBevel& bevel)
{
    CEmbossParams light;
    light.m_azimuth = ((180 - bevel.angle) % 360 + 360) % 360;
    light.m_elevation = bevel.elevation;
    light.m_weight = bevel.strength;
    const CDIBPtr relief = overlay ? CEmboss().Apply(BlurredWhole(overlay.mask, bevel.size), light) : CDIBPtr();
    if (relief && bevel.keepsFlatColour) {
        const int lift = FlatRelief - int(std::sin(bevel.elevation * Degree) * 255.9);
        for (uint8_t& level : std::span(relief->GetBits(), relief->GetImageBytes()))
            level = uint8_t(std::clamp(level + lift, 0, 255));
    }
    return relief && AddReliefToImage(*overlay.picture, *relief);
}

CDIBPtr ApplyOverlayEffect(const CDIBPtr& picture, const OverlayEffect& effect, ColorQuad colour)
{
    const auto [kind, first, second, angle, option] = effect;
    using enum OverlayEffectKind;
    switch (kind) {
    case None:
        break;
    case Dauber:
        return Filtered<CDauber>(picture, CDauberParams(), {{"Intensity", first}, {"Frequency", second}});
    case Tiles:
        return Filtered<CScatteredTiles>(picture, CScatteredTilesParams(),
            {{"HorizontalWidth", first}, {"ScatterAmount", second}, {"RandomSeed", 10}});
    case Blur:
        return BlurredWhole(picture, first);
    case Spread:
        return Filtered<CSpread>(
            picture, CSpreadParams(), {{"HorizontalSpread", first}, {"VerticalSpread", first}, {"RandomSeed", 1}});
    case FurryEdges: {
        CFurryEdgesParams fur;
        fur.m_filter = ConvolutionKernel(ConvolutionKernel::EdgeDetect3);
        fur.m_color = colour;
        return Filtered<CFurryEdges>(picture, fur,
            {{"Frequency", first}, {"Threshold", 40}, {"FurLength", second}, {"UseOriginalCanvasColor", !option},
                {"CanvasColor", 0}, {"Angle", (angle % 360 + 630) % 360}, {"Variance", 20}});
    }
    case Ripple:
        return Filtered<CRipple>(picture, CRippleParams(),
            {{"Amplitude", first}, {"Wavelength", second}, {"LightStrength", 1}, {"UseOriginalColor", 0}});
    case Shift:
        return Filtered<CShift>(picture, CShiftParams(),
            {{"Angle", (angle - 180) % 360}, {"Strength", first}, {"Width", second}, {"UseOriginalColor", 1}});
    case Swirl:
        return Filtered<CSwirl>(picture, CSwirlParams(), {{"Strength", first}, {"UseOriginalColor", 0}});
    case Stripes:
        return Filtered<CBlinds>(
            picture, CBlindsParams(), {{"Angle", (angle - 180) % 360}, {"Width", first}, {"Opacity", second}});
    case Pixelate:
        return Filtered<CPixelate>(
            picture, CPixelateParams(), {{"HorizontalWidth", first}, {"VerticalWidth", second}, {"Square", option}});
    case Weave:
        return Filtered<CWeave>(picture, CWeaveParams(), {{"StripWidth", first}, {"GapWidth", second}});
    }
    return {};
}

} // namespace orv
