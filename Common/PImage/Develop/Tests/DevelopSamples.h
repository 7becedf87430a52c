// Pictures to develop, and for each group some settings that do something.
#pragma once

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Develop/DevelopProcessing.h"
#include "Common/PImage/Develop/Raw/ColourMatrix.h"
#include "Common/PImage/Strokes/DrawingInstruction.h"
#include "Common/PImage/ToQImage.h"

namespace orv {

// A camera whose sensor has the colours of sRGB, the red and the blue one weaker.
inline std::shared_ptr<RAWRenderSettings> MakeCamera()
{
    const auto raw = std::make_shared<RAWRenderSettings>();
    raw->whiteLevel = 16383;
    raw->asShotMultipliers = {2, 1, 1.5, 1};
    const ColourMatrix fromXYZ = ColourMatrix::Diagonal({0.5, 1, 1 / 1.5})
        * DevelopColourSpace::Named({}).toXYZ.Inverted() * AdaptWhite(WhiteD65, WhiteD50);
    for (CameraProfile::Calibration& calibration : raw->params.m_profile.calibrations)
        for (size_t i = 0; i < 9; ++i)
            calibration.colorMatrix.push_back(fromXYZ.rows[i / 3][i % 3]);
    return raw;
}

// What that camera would record of a picture, with so many times the light.
inline CDIBPtr Photograph(const QImage& scene, double light = 1)
{
    const auto raw = MakeCamera();
    const CDIBPtr sensor = FromQImage(scene.convertToFormat(QImage::Format_RGBA64));
    const DevelopColourSpace space = DevelopColourSpace::Named({});
    for (int y = 0; y < scene.height(); ++y) {
        auto* row = reinterpret_cast<uint16_t*>(sensor->GetScanLine(y));
        for (int i = 0; i < 4 * scene.width(); ++i)
            row[i] = i % 4 == 3
                ? 0
                : uint16_t(std::min(space.Decode(row[i] / 65535.0) * light / raw->asShotMultipliers[size_t(i % 4)], 1.0)
                        * raw->whiteLevel
                    + 0.5);
    }
    sensor->AddFlags(DevelopFlagDemosaiced);
    return sensor;
}

// A mask that grows from nothing on the left to all on the right.
inline SelectiveAdjustmentEntry& AddRamp(CSelectiveAdjustmentGroup& group)
{
    QImage ramp(256, 16, QImage::Format_Grayscale8);
    for (int y = 0; y < ramp.height(); ++y)
        for (int x = 0; x < ramp.width(); ++x)
            ramp.scanLine(y)[x] = uint8_t(std::clamp(3 * x - 256, 0, 255));
    group.Active = true;
    group.SetEntry(1, FromQImage(ramp), {}, true, true);
    return group.Entries[1];
}

inline QString RepairStroke(int tool, std::vector<QPointF> points, QPointF from, float size)
{
    CRepairToolInstructions stroke;
    stroke.ToolNumber = tool;
    stroke.AnchorPoint = points[0];
    stroke.SourcePoint = from;
    stroke.Points = std::move(points);
    stroke.Size = size;
    stroke.Feather = 0.1F;
    return stroke.GetText();
}

struct DevelopSample {
    const char* name;
    void (*set)(CDevelopParams&);
};

inline std::vector<DevelopSample> GetDevelopSamples()
{
    using P = CDevelopParams;
    using Light = CDevelopLightingParams;
    static const auto on = [](auto& group) -> auto&
    {
        group.Active = true;
        return group;
    };
    static const auto lit = [](P& p, Light::Kind mode) -> Light& {
        on(p.Lighting).Mode = mode;
        p.Lighting.UseCurves = false;
        return p.Lighting;
    };
    static const auto repair = [](P& p, int tool) {
        on(p.CloneHeal).Strokes << RepairStroke(tool, {{0.3, 0.5}, {0.4, 0.6}, {0.5, 0.55}}, {0.6, 0.25}, 0.05F);
    };
    // clang-format off
    return {
        {"exposure", [](P& p) { on(p.Exposure).Exposure = 1; }},
        {"highlights", [](P& p) { on(p.Exposure).HighlightRecovery = 1; }},
        {"fill light", [](P& p) { on(p.Exposure).FillLight = 0.6; }},
        {"contrast", [](P& p) { on(p.Exposure).Contrast = 50; }},
        {"saturation", [](P& p) { on(p.Exposure).Saturation = -50; }},
        {"vibrance", [](P& p) { on(p.Exposure).Vibrance = 80; }},
        {"clarity", [](P& p) { on(p.Exposure).ClarityStrength = 1; }},
        {"dehaze", [](P& p) { on(p.Exposure).Dehaze = 70; }},
        {"black and white", [](P& p) { on(p.Exposure).Treatment = 1; on(p.AdvancedBlackAndWhite).BrightnessBandValues[5] = -60; }},
        {"white balance", [](P& p) { on(p.WhiteBalance).AsShot = false; p.WhiteBalance.Temperature = 3500; }},
        {"colour bands", [](P& p) { on(p.AdvancedHSL).Mode = ColorMode::Bands; p.AdvancedHSL.HueSliders[5] = -60; p.AdvancedHSL.SaturationSliders[3] = -100; }},
        {"colour curves", [](P& p) { on(p.AdvancedHSL).Mode = ColorMode::Curves; p.AdvancedHSL.HueCurve.fill(20); }},
        {"colour wheel", [](P& p) { on(p.ColorWheel).Selections[0].Hue = 40; }},
        {"tone wheels", [](P& p) { on(p.ToneWheel).Shadows.Hue = 220; p.ToneWheel.Shadows.Sat = 0.8F; }},
        {"curves", [](P& p) { on(p.ToneCurves).Curves[1].Nodes = {{0, 0}, {0.5, 0.65}, {1, 1}}; }},
        {"simple lighting", [](P& p) { lit(p, Light::Kind::Simple).Simple = {0.8, 0.3, -0.5}; }},
        {"equalizer", [](P& p) { lit(p, Light::Kind::Equalizer).Tarvix = {0, 0, 5, {0.6, 0.6, 0.4}, {0, 0, 0, 0.5, 0.5}}; }},
        {"advanced lighting", [](P& p) { lit(p, Light::Kind::Advanced).Advanced = {0.6, 0.4}; }},
        {"soft focus", [](P& p) { on(p.SoftFocus).Strength = 0.8; p.SoftFocus.Brightness = 0.3; }},
        {"split tone", [](P& p) { on(p.SplitTone) = {{{true}}, 220, 60, 40, 60}; }},
        {"cross process", [](P& p) { on(p.Style).CrossProcessStrength = 1; }},
        {"vignette", [](P& p) { on(p.PostCropVignette).Strength = -0.8; }},
        {"photo effect", [](P& p) { on(p.Style).PhotoEffectOverlay = {true, 70}; p.Style.PhotoEffect = 3; }},
        {"added colour", [](P& p) { on(p.Style).AddColor.Enable = true; p.Style.AddColorColor = MakeColorRef(255, 120, 0); }},
        {"gradient map", [](P& p) { on(p.Style).GradientMap = {true, 100, 10}; }},
        {"grain", [](P& p) { on(p.Style).GrainAmount = 80; }},
        {"table", [](P& p) {
            const auto swapped = std::make_shared<ColorLUT>();
            swapped->size = 2;
            for (int i = 0; i < 8; ++i)
                swapped->values.insert(swapped->values.end(), {float(i >> 1 & 1), float(i >> 2), float(i & 1)});
            on(p.LUT).Table = swapped;
        }},
        {"skin", [](P& p) { on(p.SkinTune).Smoothing = 100; p.SkinTune.Glow = 50; }},
        {"sharpening", [](P& p) { on(p.Sharpening).Amount = 200; p.Sharpening.MaskAmount = 5; }},
        {"noise", [](P& p) { on(p.NoiseReduction).Luma = 0.7; p.NoiseReduction.Color = 0.7; }},
        {"older noise", [](P& p) { on(p.NoiseReduction).Luma = 0.7; p.NoiseReduction.Color = 0.7; p.NoiseReduction.Quality = 0; }},
        {"colour shift", [](P& p) { on(p.ChromaticAberration).RedCyan = 100; }},
        {"fringes", [](P& p) { on(p.ChromaticAberration).DefringeStrength = 100; p.ChromaticAberration.DefringeRadius = 5; }},
        {"lens vignette", [](P& p) { on(p.Vignette).Strength = 80; }},
        {"distortion", [](P& p) { on(p.LensDistortion).Correction = 60; }},
        {"perspective", [](P& p) { on(p.Perspective).Vertical = 40; }},
        {"turned and cropped", [](P& p) { on(p.Rotation) = {{{true}}, 1, 8}; on(p.Crop).Left = 0.1; p.Crop.Bottom = 0.8; }},
        {"red eye", [](P& p) { on(p.RedEye).Eyes = {{{0.3, 0.6}, 0.1, 0.5}}; }},
        {"clone", [](P& p) { repair(p, 10); }},
        {"heal", [](P& p) { repair(p, 11); }},
        {"blended clone", [](P& p) { repair(p, 17); }},
        {"local exposure", [](P& p) { AddRamp(p.TuningGradients).Exposure = -1.5; on(p.Rotation).StraightenAngle = 3; }},
        {"local tones", [](P& p) { auto& e = AddRamp(p.TuningBrushes); e.FillLight = 0.6; e.Contrast = 40; e.Clarity = 60; }},
        {"local colours", [](P& p) { auto& e = AddRamp(p.TuningBrushes); e.Saturation = 40; e.BandHue[5] = 50; e.Temp = 50; }},
        {"local curve and tint", [](P& p) { auto& e = AddRamp(p.TuningBrushes); e.Curves[0] = {{0, 0.2}, {1, 1}}; e.OverlaySaturation = 1; }},
        {"aimed at blue", [](P& p) { auto& e = AddRamp(p.TuningBrushes); e.Exposure = -2; e.Targeting.Colors = {0, 0, 0, 0, 255, 255}; }},
        {"local blur", [](P& p) { AddRamp(p.DetailBrushes).Sharpness = -50; }},
        {"local detail", [](P& p) { auto& e = AddRamp(p.DetailGradients); e.Sharpness = 50; e.LumaNoise = 60; }},
    };
    // clang-format on
}

} // namespace orv
