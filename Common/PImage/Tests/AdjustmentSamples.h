// Every kind of adjustment with settings that plainly change a picture: for tests, contact sheets and the benchmark.
#pragma once

#include "Common/PImage/Adjustments/AdjustmentKinds.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"
#include "Common/PImage/Effects/Colour/CColourCube.h"

#include <cmath>

namespace orv {

// `strength` from 0 to 1.
inline std::shared_ptr<CAdjustmentLayerSettings> MakeSampleAdjustment(AdjustmentType type, float strength)
{
    using enum AdjustmentType;
    struct Slider {
        AdjustmentType type;
        QStringView key;
        double from, to;
    };
    static constexpr Slider sliders[] = {{Exposure, u"Brightness", 0, 100}, {Exposure, u"Contrast", 0, 40},
        {Blur, u"Radius", 1, 30}, {Saturation, u"Saturation", 100, 0}, {Posterize, u"Levels", 12, 2},
        {DirectionalBlur, u"Strength", 1, 60}, {DirectionalBlur, u"Angle", 0, 110}, {AddSolidColor, u"Density", 0, 70},
        {BlackAndWhite, u"Brightness", -50, 100}, {Threshold, u"Threshold", 20, 70}, {HSL, u"Hue", 0, 50},
        {HSL, u"Saturation", 0, 100}, {RGB, u"Red", 0, 50}, {RGB, u"Blue", 0, -50}, {Clarity, u"Clarity", 0, 100},
        {Clarity, u"Radius", 30, 100}, {Levels, u"BlackPointRGB", 0, 40}, {Levels, u"GammaRGB", 1, 1.5},
        {Levels, u"WhitePointBlue", 255, 200}, {Vignette, u"Strength", 0, 100}, {Sharpen, u"Strength", 0, 100},
        {ColorBalance, u"Hue", 0, 50}, {ColorBalance, u"Saturation", 0, 60}, {Vibrance, u"Vibrance", 0, 100},
        {LCE, u"Brightening", 0, 1}, {LCE, u"Darkening", 0, 0.4}, {GradientMap, u"Blue", 0, 255},
        {SkinTune, u"Smoothing", 0, 1}, {SkinTune, u"Glow", 0, 0.5}, {PhotoEffect, u"PhotoEffectName", 0, 20},
        {WhiteBalance, u"TemperatureOffset", 0, 0.5}, {WhiteBalance, u"TintOffset", 0, 0.2}, {Dehaze, u"Amount", 0, 1},
        {Denoise, u"LumaAmount", 0, 1}, {SplitTone, u"ShadowsHue", 210, 210}, {SplitTone, u"ShadowsSaturation", 0, 80},
        {SplitTone, u"HighlightsHue", 40, 40}, {SplitTone, u"HighlightsSaturation", 0, 80}};

    const auto settings = CAdjustmentLayerFactory::CreateByType(type);
    for (const Slider& slider : sliders)
        if (slider.type == type)
            settings->SetValue(slider.key, std::lerp(slider.from, slider.to, strength));

    if (auto* curves = dynamic_cast<CAdjustmentLayerCurvesSettings*>(settings.get()))
        for (auto& table : curves->m_tables)
            for (float& value : table)
                value = std::round(Mix(value, value * value * (3 - 2 * value), strength) * 4096) / 4096;
    if (auto* bands = dynamic_cast<CAdjustmentLayerAdvancedColorSettings*>(settings.get()))
        bands->m_hue[3] = bands->m_saturation[0] = bands->m_lightness[5] = int(-100 * strength);
    if (auto* night = dynamic_cast<CAdjustmentLayerLowLightSettings*>(settings.get()))
        night->m_curve.fill(1 - strength);
    if (auto* lookUp = dynamic_cast<CAdjustmentLayerColorLUTSettings*>(settings.get()))
        lookUp->SetTable(std::make_shared<CColourCube>(5, [strength](TileColour colour) {
            return TileColour{
                Mix(colour.red, colour.green, strength), colour.green, Mix(colour.blue, colour.red, strength)};
        }));
    return settings;
}

// The whole picture, which is a rendering of `scale`.
inline CDIBPtr Adjusted(
    const CDIBPtr& picture, const CAdjustmentLayerSettings& settings, float scale = 1, const Progress& progress = {})
{
    const CAdjustmentRenderParams params{
        scale, int(float(picture->GetWidth()) / scale), int(float(picture->GetHeight()) / scale)};
    return RenderEffectToDIB(
        *settings.GetAdjustmentEffect(params).ApplyTo(std::make_shared<CDIBSource>(picture)), *picture, progress);
}

} // namespace orv
