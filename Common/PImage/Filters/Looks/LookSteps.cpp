#include "Common/PImage/Filters/Looks/LookSteps.h"

#include "Common/PImage/Effects/Colour/HueEffects.h"
#include "Common/PImage/Effects/Colour/ToneEffects.h"
#include "Common/PImage/Effects/Detail/CD2DEffectUnsharpMask.h"
#include "Common/PImage/Filters/Colour/CVibrance.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CDIBPtr WithMoreColour(const CDIBPtr& picture, int amount, const Progress& progress)
{
    CVibranceParams vibrance;
    vibrance.m_progress = progress;
    std::ranges::fill(vibrance.m_saturationCurve, amount);
    return CVibrance().Apply(picture, vibrance);
}

CDIBPtr MakeHarsh(const CDIBPtr& picture, const HarshLook& look, const Progress& progress)
{
    const auto sharpen = std::make_shared<CD2DEffectUnsharpMask>();
    sharpen->SetInput(0, std::make_shared<CDIBSource>(picture));
    sharpen->SetStrength(1);
    sharpen->SetRadius(look.radius);
    sharpen->SetThreshold(look.threshold);
    sharpen->SetDetail(50);

    const auto pale = std::make_shared<CD2DEffectAdvancedColor>();
    pale->SetInput(0, sharpen);
    pale->SetSaturations({-70, -70, -70, -40, -70, 0, -70, -70});

    const auto levels = std::make_shared<CD2DEffectLevels>();
    levels->SetInput(0, pale);
    const auto tint = float(look.tint);
    const auto darken = [&](CD2DEffectLevels::Channel channel, float less) {
        levels->SetLevels(channel, 0, 1, 0.9F + std::max(less, 0.0F));
    };
    darken(CD2DEffectLevels::Composite, 0);
    darken(CD2DEffectLevels::Red, (33 - tint) / 330);
    darken(CD2DEffectLevels::Green, (16 - std::abs(50 - tint)) / 160);
    darken(CD2DEffectLevels::Blue, (tint - 66) / 330);

    if (look.pLastEffect)
        look.pLastEffect->SetInput(0, levels);
    return RenderEffectToDIB(look.pLastEffect ? *look.pLastEffect : *levels, *picture, progress);
}

CDIBPtr LayLookOn(
    const CDIBPtr& source, const CDIBPtr& look, const CDIBPtr& shade, int inHighlights, const Progress& progress)
{
    const CDIBPtr gray = Gray8Of(shade);
    if (!look || !gray)
        return {};
    std::array<float, 256> weights{};
    for (size_t level = 0; level < weights.size(); ++level) {
        const float near = std::max(1 - std::abs(float(level) - 192) / 64, 0.0F);
        weights[level] = 1 - near * near * (3 - 2 * near) * float(255 - inHighlights) / 255;
    }
    return MapPixels(*source, ProgressOnly(progress), [&, shift = source->Is16BitPerChannel() ? 8 : 0](int y) {
        return [&, y, shades = gray->GetScanLine(y)](int x, Rgb colour) {
            return Mix(colour, Mix({}, ColourAt(*look, x, y), float(shades[x]) / 255),
                weights[size_t(LumaOf(colour) >> shift)]);
        };
    });
}

} // namespace orv
