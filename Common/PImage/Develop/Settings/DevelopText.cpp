#include "Common/PImage/Develop/Settings/DevelopText.h"

#include "Common/PImage/Develop/Private/DevelopFields.h"
#include "Common/PImage/Strokes/DrawingInstruction.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

// The order of the keys is part of the users' files. Each function answers whether the text holds its group.
using Fields = DevelopFields;

constexpr int s_mostSelections = 64;
constexpr std::array s_channels{"RGB"_L1, "R"_L1, "G"_L1, "B"_L1};

int Head(Fields& f, CDevelopParamBase& group, QAnyStringView active = "Active")
{
    f.Flag(active, group.Active);
    return f.Version(group);
}

QString Indexed(int index)
{
    return u"[%1]"_s.arg(index);
}

DevelopGroupSelection Exposure(Fields f, CDevelopExposureParams& g, DevelopGroupSelection wanted)
{
    DevelopGroupSelection found;
    const auto number = [&](DevelopGroup group, const char* key, double& value, double lowest, double highest) {
        found.Set(group, wanted.Has(group) && f.Number(key, value, lowest, highest));
    };
    const auto whole = [&](DevelopGroup group, const char* key, int& value, int lowest, int highest) {
        found.Set(group, wanted.Has(group) && f.Int(key, value, lowest, highest));
    };
    Head(f, g);
    whole(DevelopGroup::ExposureTreatment, "Treatment", g.Treatment, 0, 1);
    number(DevelopGroup::ExposureAmount, "Exposure", g.Exposure, -8, 8);
    number(DevelopGroup::HighlightRecovery, "HighlightRecovery", g.HighlightRecovery, 0, 2);
    number(DevelopGroup::FillLight, "FillLight", g.FillLight, 0, 1);
    whole(DevelopGroup::Contrast, "Contrast", g.Contrast, -100, 100);
    whole(DevelopGroup::Saturation, "Saturation", g.Saturation, -100, 100);
    whole(DevelopGroup::Dehaze, "Dehaze", g.Dehaze, 0, 100);
    whole(DevelopGroup::Vibrance, "Vibrance", g.Vibrance, -100, 100);
    number(DevelopGroup::Clarity, "ClarityStrength", g.ClarityStrength, -1, 1);
    return found;
}

bool Group(Fields f, CDevelopWhiteBalanceParams& g)
{
    Head(f, g);
    f.Flag("AsShot", g.AsShot);
    f.Int("Temperature", g.Temperature, 1500, 50000);
    f.Int("Tint", g.Tint, -200, 200);
    f.Int("Strength", g.Strength, 0, 100);
    return f.Found();
}

void Curves(Fields& f, DevelopCurveSet& curves)
{
    for (int i = 0; i < 4; ++i)
        f.Count(s_channels[i] + u"NodeCount"_s, curves[i].Nodes.size(), 256);
    for (int i = 0; i < 4; ++i)
        f.Nodes(s_channels[i] + u"Nodes"_s, curves[i].Nodes);
    for (int i = 0; i < 4; ++i)
        f.Number(s_channels[i] + u"Gamma"_s, curves[i].Gamma, 0.01, 100);
    for (int i = 0; i < 4; ++i)
        f.Int(s_channels[i] + u"BlackPoint"_s, curves[i].BlackPoint, 0, 255);
    for (int i = 0; i < 4; ++i)
        f.Int(s_channels[i] + u"WhitePoint"_s, curves[i].WhitePoint, 0, 255);
}

bool Group(Fields f, CDevelopToneCurveParams& g)
{
    Head(f, g);
    if (g.CurveSet == CDevelopToneCurveParams::Set::BrightnessContrast)
        f.Flag("UseLegacyCameraCurve", g.UseLegacyCameraCurve);
    Curves(f, g.Curves);
    return f.Found();
}

bool Group(Fields f, CDevelopColorProfileParams& g)
{
    const bool saysActive = f.Flag("Active", g.Active) && g.Active;
    f.Version(g);
    f.Text("ProfileName", g.ProfileName);
    if (saysActive && IsKnownColorProfileName(g.ProfileName))
        return true;
    g.Reset();
    return false;
}

bool Group(Fields f, CDevelopAdvancedHSLParams& g)
{
    const int version = Head(f, g);
    f.Choice("Mode", g.Mode, ColorMode::NotSet, ColorMode::BlackAndWhite);
    f.Ints("SaturationCurve", g.SaturationCurve, -512, 512);
    f.Ints("BrightnessCurve", g.BrightnessCurve, -512, 512);
    f.Ints("HueCurve", g.HueCurve, -512, 512);
    f.Ints("SaturationSliders", g.SaturationSliders, -128, 128);
    f.Ints("BrightnessSliders", g.BrightnessSliders, -128, 128);
    f.Ints("HueSliders", g.HueSliders, -128, 128);
    f.Ints("ContrastSliders", g.ContrastSliders, -100, 100);
    f.Ints("BalanceSliders", g.BalanceSliders, -100, 100);
    f.Count("NumSaturationNodes", g.SaturationNodes.size(), 256);
    f.Count("iNumBrightnessNodes", g.BrightnessNodes.size(), 256);
    f.Count("iNumHueNodes", g.HueNodes.size(), 256);
    f.Nodes(u"SaturationNodes"_s, g.SaturationNodes);
    f.Nodes(u"BrightnessNodes"_s, g.BrightnessNodes);
    f.Nodes(u"HueNodes"_s, g.HueNodes);
    f.Int("VerticalSaturation", g.VerticalSaturation, -128, 128);
    f.Int("VerticalBrightness", g.VerticalBrightness, -128, 128);
    f.Int("VerticalHue", g.VerticalHue, -128, 128);
    if (f.Found() && version < 6 && g.Mode == ColorMode::NotSet)
        g.Mode = ColorMode::Curves;
    return f.Found();
}

void Ranges(Fields& f, ColorWheelSelection& selection, const QString& suffix)
{
    f.Int(u"Smoothness"_s + suffix, selection.Smoothness, 0, 100);
    f.Number(u"HueRangeX"_s + suffix, selection.HueRangeX, -1, 2);
    f.Number(u"HueRangeY"_s + suffix, selection.HueRangeY, -1, 2);
    f.Number(u"SatRangeLow"_s + suffix, selection.SatRangeLow);
    f.Number(u"SatRangeHigh"_s + suffix, selection.SatRangeHigh);
}

bool Group(Fields f, CDevelopColorWheelParams& g)
{
    f.Version(g);
    if (!f.Flag("Active", g.Active))
        return false;
    const int count = f.Count("NumSelections", g.Selections.size(), s_mostSelections);
    g.Selections.resize(std::max<size_t>(g.Selections.size(), count));
    for (int i = 0; i < count; ++i) {
        Fields one = f.Below(Indexed(i) + u'.');
        ColorWheelSelection& selection = g.Selections[i];
        one.Int("Brightness", selection.Brightness);
        one.Int("ContrastBalance", selection.ContrastBalance);
        one.Int("Contrast", selection.Contrast);
        one.Int("Hue", selection.Hue);
        one.Int("Saturation", selection.Saturation);
        Ranges(one, selection, {});
    }
    return true;
}

bool Group(Fields f, CDevelopToneWheelParams& g)
{
    const auto zone = [&](const QString& name, ToneWheelZone& values) {
        f.Number(name + u" hue"_s, values.Hue, -360, 720);
        f.Number(name + u" sat"_s, values.Sat);
        f.Number(name + u" light"_s, values.Light);
    };
    f.Version(g, ".Version");
    f.Flag(".Active", g.Active);
    zone(u" highlights"_s, g.Highlights);
    zone(u" midtones"_s, g.Midtones);
    zone(u" shadows"_s, g.Shadows);
    return f.Found();
}

bool Group(Fields f, CDevelopAdvancedBlackAndWhiteParams& g)
{
    Head(f, g);
    f.Ints("BrightnessBandValues", g.BrightnessBandValues, -100, 100);
    f.Ints("ContrastStrengthBandValues", g.ContrastStrengthBandValues, -100, 100);
    f.Ints("ContrastBalanceBandValues", g.ContrastBalanceBandValues, -100, 100);
    f.Int("TintAmount", g.TintAmount, 0, 100);
    f.Int("TintHue", g.TintHue, 0, 360);
    return f.Found();
}

bool Group(Fields f, CDevelopLightingParams& g)
{
    Head(f, g);
    f.Choice("Mode", g.Mode, CDevelopLightingParams::Kind::NotSet, CDevelopLightingParams::Kind::Advanced);
    f.Number("Simple.Shadows", g.Simple.Shadows, -100, 100);
    f.Number("Simple.Midtones", g.Simple.Midtones, -100, 100);
    f.Number("Simple.Highlights", g.Simple.Highlights, -100, 100);
    f.Number("Tarvix.Brightening", g.Tarvix.Brightening, -100, 100);
    f.Number("Tarvix.Darkening", g.Tarvix.Darkening, -100, 100);
    if (f.Int("Tarvix.NumEQPoints", g.Tarvix.NumEQPoints, 0, 16)) {
        const auto count = size_t(std::clamp(g.Tarvix.NumEQPoints, 0, 16));
        f.Exactly("Tarvix.BrighteningEQPoints", std::span(g.Tarvix.BrighteningEQPoints).first(count), 0, 1);
        f.Exactly("Tarvix.DarkeningEQPoints", std::span(g.Tarvix.DarkeningEQPoints).first(count), 0, 1);
    }
    f.Flag("Tarvix.IsAutoBrightenCurve", g.Tarvix.IsAutoBrightenCurve);
    f.Flag("Tarvix.IsAutoDarkenCurve", g.Tarvix.IsAutoDarkenCurve);
    f.Flag("Advanced.IsAutoBrightenCurve", g.Advanced.IsAutoBrightenCurve);
    f.Flag("Advanced.IsAutoDarkenCurve", g.Advanced.IsAutoDarkenCurve);
    f.Number("Advanced.BrighteningComp", g.Advanced.BrighteningComp, -100, 100);
    f.Number("Advanced.DarkeningComp", g.Advanced.DarkeningComp, -100, 100);
    f.Number("Advanced.BrighteningAmp", g.Advanced.BrighteningAmp, -100, 100);
    f.Number("Advanced.DarkeningAmp", g.Advanced.DarkeningAmp, -100, 100);
    if (f.IsReading() || g.UseCurves)
        g.UseCurves = f.Exactly("BrighteningCurve", g.BrighteningCurve, 0, 256)
            && f.Exactly("DarkeningCurve", g.DarkeningCurve, 0, 256);
    return f.Found();
}

bool Group(Fields f, CDevelopSplitToneParams& g)
{
    Head(f, g);
    f.Int("HighlightsHue", g.HighlightsHue, 0, 360);
    f.Int("HighlightsSaturation", g.HighlightsSaturation, 0, 100);
    f.Int("ShadowsHue", g.ShadowsHue, 0, 360);
    f.Int("ShadowsSaturation", g.ShadowsSaturation, 0, 100);
    f.Int("Balance", g.Balance, -50, 50);
    return f.Found();
}

bool Group(Fields f, CDevelopSharpeningParams& g)
{
    Head(f, g);
    f.Int("Amount", g.Amount, 0, 500);
    f.Int("Radius", g.Radius, 1, 100);
    f.Int("Threshold", g.Threshold, 0, 255);
    f.Int("MaskAmount", g.MaskAmount, 0, 100);
    f.Int("Detail", g.Detail, 0, 100);
    return f.Found();
}

bool Group(Fields f, CDevelopNoiseReductionParams& g)
{
    f.Flag("Active", g.Active);
    const int quality = f.Count("Quality", g.Quality, 1);
    const int version = f.Version(g);
    f.Number("Luma", g.Luma);
    const bool hasStrength = f.Number("LumaStrength", g.LumaStrength);
    f.Number("Color", g.Color);
    f.Number("TonalRange", g.TonalRange);
    f.Number("FrequencyRange", g.FrequencyRange);
    f.Number("PreserveDetail", g.PreserveDetail, 0, 100);
    f.Number("PreserveDetailThreshold", g.PreserveDetailThreshold, 0, 100);
    if (!f.Found())
        return false;
    g.Quality = quality;
    if (version < 6 && !hasStrength) { // the sliders had other scales
        g.LumaStrength = 0.5;
        g.Luma *= 0.5;
        g.Color *= 0.75;
    }
    return true;
}

bool Group(Fields f, CDevelopSkinTuneParams& g)
{
    Head(f, g);
    f.Int("Smoothing", g.Smoothing, 0, 100);
    f.Int("Glow", g.Glow, 0, 100);
    f.Int("Radius", g.Radius, 0, 100);
    return f.Found();
}

bool Group(Fields f, CDevelopChromaticAberrationParams& g)
{
    Head(f, g, "bActive");
    f.Int("nRedCyan", g.RedCyan);
    f.Int("nBlueYellow", g.BlueYellow);
    f.Int("nDefringeStrength", g.DefringeStrength, 0, 100);
    f.Int("nDefringeRadius", g.DefringeRadius, 0, 20);
    f.Int("nDefringeColor", g.DefringeColor, 0, 100);
    return f.Found();
}

bool Group(Fields f, CDevelopLensDistortionParams& g)
{
    Head(f, g, "bActive");
    f.Int("nCorrection", g.Correction);
    f.Flag("bLegacyScaleCalculation", g.LegacyScaleCalculation);
    f.Flag("bIsAutoCorrectionEnabled", g.IsAutoCorrectionEnabled);
    if (!f.Found())
        return false;
    Fields lens = f.Below(u"AutoLensCorrectionParams."_s);
    AutoLensCorrectionParams& shot = g.Auto;
    lens.Text("strCameraMaker", shot.m_cameraMaker);
    lens.Text("m_strCameraModel", shot.m_cameraModel);
    lens.Text("m_strLensMaker", shot.m_lensMaker);
    lens.Text("m_strLensModel", shot.m_lensModel);
    shot.m_lensModel = CorrectLensName(shot.m_lensModel);
    lens.Number("m_dFocalLength", shot.m_focalLength, 0, 1e5);
    lens.Number("m_dAperture", shot.m_aperture, 0, 1e3);
    lens.Number("m_dFocalDistance", shot.m_focalDistance, 0, 1e6);
    lens.Number("m_dScale", shot.m_autoScale, 0, 100);
    lens.Choice("m_eDistModel", shot.m_distortionModel, {}, AutoLensCorrectionParams::DistortionModel::PTLens);
    for (int i = 0; i < 3; ++i)
        lens.Number(u"m_dDistortionTerms"_s + Indexed(i), shot.m_distortionTerms[i], -10, 10);
    lens.Flag("m_bDoTCA", shot.m_doTCA);
    lens.Choice("m_eTCAModel", shot.m_tcaModel, {}, AutoLensCorrectionParams::TCAModel::Poly3);
    for (int i = 0; i < 6; ++i)
        lens.Number(u"m_dTCATerms"_s + Indexed(i), shot.m_tcaTerms[i], -10, 10);
    return true;
}

int WithinOneTurn(int quarterTurns)
{
    return ((quarterTurns + 1) & 3) - 1;
}

bool Group(Fields f, CDevelopRotationParams& g)
{
    Head(f, g);
    f.Int("Rotate90", g.Rotate90);
    g.Rotate90 = WithinOneTurn(g.Rotate90);
    f.Number("StraightenAngle", g.StraightenAngle, -180, 180);
    return f.Found();
}

bool Group(Fields f, CDevelopPerspectiveParams& g)
{
    Head(f, g);
    f.Int("Vertical", g.Vertical);
    f.Int("Horizontal", g.Horizontal);
    f.Int("TrapezoidH", g.TrapezoidH);
    f.Int("TrapezoidV", g.TrapezoidV);
    if (f.IsReading() && f.Found())
        g.VerticalFirst = false;
    if (f.IsReading() || g.VerticalFirst) // few pictures have it
        f.Flag("VerticalFirst", g.VerticalFirst);
    return f.Found();
}

bool Group(Fields f, CDevelopVignetteParams& g)
{
    Head(f, g);
    f.Int("Radius", g.Radius, 1, 100);
    f.Int("Strength", g.Strength);
    return f.Found();
}

bool Group(Fields f, CDevelopPostCropVignetteParams& g)
{
    Head(f, g);
    f.Number("Strength", g.Strength, -1, 1);
    f.Number("Radius", g.Radius);
    f.Number("Feathering", g.Feathering);
    f.Number("Roundness", g.Roundness, -1, 1);
    return f.Found();
}

bool Group(Fields f, CDevelopSoftFocusParams& g)
{
    Head(f, g);
    f.Number("Strength", g.Strength);
    f.Number("Brightness", g.Brightness);
    f.Number("Contrast", g.Contrast);
    f.Number("TonalWidth", g.TonalWidth);
    return f.Found();
}

void BlendMode(Fields& f, const QString& key, int& mode)
{
    mode = f.Count(key, mode, DrawingInstruction::s_lastBlendMode);
}

DevelopGroupSelection Style(Fields text, CDevelopCrossProcessParams& g, DevelopGroupSelection wanted)
{
    DevelopGroupSelection found;
    const auto block = [&](DevelopGroup group, const auto& fields) {
        if (Fields f = text.Below(u"Style."_s); wanted.Has(group)) {
            fields(f);
            found.Set(group, f.Found());
        }
    };
    const auto overlay = [](Fields& f, const QString& name, CDevelopCrossProcessParams::Overlay& values) {
        f.Flag(u"Enable"_s + name, values.Enable);
        f.Int(name + u"Opacity"_s, values.Opacity, 0, 100);
        BlendMode(f, name + u"BlendMode"_s, values.BlendMode);
    };
    const auto color = [&](Fields& f, const char* key, ColorRef CDevelopCrossProcessParams::*member) {
        if (!f.Color(key, g.*member))
            g.*member = CDevelopCrossProcessParams().*member;
    };
    text.Flag("Style.Active", g.Active);
    text.Version(g, "CrossProcess.Version");
    block(DevelopGroup::CrossProcess, [&](Fields& f) { f.Number("CrossProcessStrength", g.CrossProcessStrength); });
    block(DevelopGroup::PhotoEffect, [&](Fields& f) {
        overlay(f, u"PhotoEffect"_s, g.PhotoEffectOverlay);
        f.Int("PhotoEffect", g.PhotoEffect, 0, 100);
    });
    block(DevelopGroup::AddColor, [&](Fields& f) {
        overlay(f, u"AddColor"_s, g.AddColor);
        color(f, "AddColorColor", &CDevelopCrossProcessParams::AddColorColor);
    });
    block(DevelopGroup::GradientMap, [&](Fields& f) {
        overlay(f, u"GradientMap"_s, g.GradientMap);
        color(f, "GradientMapColorDark", &CDevelopCrossProcessParams::GradientMapColorDark);
        color(f, "GradientMapColorLight", &CDevelopCrossProcessParams::GradientMapColorLight);
    });
    block(DevelopGroup::Grain, [&](Fields& f) {
        f.Int("GrainAmount", g.GrainAmount, 0, 100);
        f.Int("GrainSharpness", g.GrainSharpness, 0, 100);
        f.Int("GrainSize", g.GrainSize, 1, 100);
    });
    return found;
}

bool Group(Fields f, CDevelopCropParams& g)
{
    Head(f, g);
    f.Flag("Automatic", g.Automatic);
    f.Number("Left", g.Left);
    f.Number("Top", g.Top);
    f.Number("Right", g.Right, g.Left);
    f.Number("Bottom", g.Bottom, g.Top);
    f.Flag("ProportionConstrained", g.ProportionConstrained);
    f.Flag("ProportionConstrainedOriginal", g.ProportionConstrainedOriginal);
    f.Int("ProportionNum", g.ProportionNum, 0, INT32_MAX);
    f.Int("ProportionDen", g.ProportionDen, 0, INT32_MAX);
    if (!f.Int("ProportionOrientation", g.ProportionOrientation, -1, 2) && f.Found())
        g.ProportionOrientation = -1;
    return f.Found();
}

bool Group(Fields f, CDevelopRedEyeParams& g)
{
    std::vector<double> x, y, sizes, amounts;
    for (const CDevelopRedEyeParams::Eye& eye : std::exchange(g.Eyes, {})) {
        x.push_back(eye.Position.x());
        y.push_back(eye.Position.y());
        sizes.push_back(eye.Size);
        amounts.push_back(eye.Darkening);
    }
    Head(f, g);
    const size_t count = f.Count("EyeCount", x.size(), 1000);
    if (f.Numbers("EyePositionsX", x, 0, 1) && f.Numbers("EyePositionsY", y, 0, 1)
        && f.Numbers("EyeSizes", sizes, 0, 0.1) && f.Numbers("EyeDarkeningAmounts", amounts, 0, 1))
        for (size_t i = 0; i < std::min({count, x.size(), y.size(), sizes.size(), amounts.size()}); ++i)
            g.Eyes.push_back({{x[i], y[i]}, sizes[i], amounts[i]});
    return f.Found();
}

bool Group(Fields f, CDevelopLUTParams& g)
{
    ColorLUT table = g.Table && !f.IsReading() ? *g.Table : ColorLUT();
    std::array extents{table.size, table.size, table.size};
    Head(f, g);
    f.Below({}).Text("Title", table.title);
    f.Ints("Extents", extents, 0, ColorLUT::s_largestSize + 1);
    if (!f.Found())
        return false;
    if (f.Floats("Data", table.values, 0, 1000) && f.IsReading()) {
        table.size = extents[0] == extents[1] && extents[1] == extents[2] ? extents[0] : 0;
        g.Table = table.IsValid() ? std::make_shared<ColorLUT>(std::move(table)) : nullptr;
    }
    f.Int("Opacity", g.Opacity, 0, 100);
    BlendMode(f, u"BlendMode"_s, g.BlendMode);
    return true;
}

void Strokes(Fields f, const char* countKey, QStringList& strokes)
{
    const int count = f.Count(countKey, strokes.size(), INT32_MAX);
    QStringList stored;
    for (int i = 0; i < count; ++i) {
        QString stroke = strokes.value(i);
        if (!f.Text(Indexed(i), stroke))
            break;
        stored.push_back(stroke);
    }
    strokes = stored;
}

bool Group(Fields f, CDevelopCloneHealParams& g)
{
    f.Version(g, ".Version");
    if (!f.Flag(".Active", g.Active))
        return false;
    Strokes(f.Below(u"Brushes."_s), "NumStrokes", g.Strokes);
    return true;
}

void TuningValues(Fields& f, SelectiveAdjustmentEntry& e)
{
    f.Number("Exposure", e.Exposure, -8, 8);
    f.Int("Saturation", e.Saturation);
    f.Int("Contrast", e.Contrast);
    f.Number("FillLight", e.FillLight);
    f.Int("Clarity", e.Clarity);
    f.Int("Temp", e.Temp);
    f.Int("Tint", e.Tint);
    if (!f.Number("OverlaySaturation", e.OverlaySaturation))
        e.OverlaySaturation = 0;
    if (!f.Number("OverlayHue", e.OverlayHue))
        e.OverlayHue = 0;
    f.Int("Vibrance", e.Vibrance);
    for (const auto& [name, bands] : {std::pair{u"Sat"_s, &e.BandSaturation}, {u"Bri"_s, &e.BandBrightness},
             {u"Hue"_s, &e.BandHue}, {u"Contrast"_s, &e.BandContrast}})
        for (int i = 0; i < 8; ++i)
            f.Int(name + QString::number(i), (*bands)[i]);
    Fields curves = f.Below(u"Curves."_s);
    for (int i = 0; i < 4; ++i)
        curves.Count(s_channels[i] + u"NodeCount"_s, e.Curves[i].size(), 256);
    for (int i = 0; i < 4; ++i)
        curves.Nodes(s_channels[i] + u"Nodes"_s, e.Curves[i], Fields::Precision::Float);
}

void Targeting(Fields f, PixelTargetingMaskParams& t)
{
    if (!f.Int("Skin", t.Skin, -256, 256))
        return;
    f.Flag("UseLuma", t.UseLumaRange);
    f.Int("Luma0", t.Luma0, 0, 255);
    f.Int("Luma1", t.Luma1, 0, 255);
    f.Int("Luma2", t.Luma2, 0, 255);
    f.Int("Luma3", t.Luma3, 0, 255);
    f.Flag("LumaInvert", t.Invert);
    f.Int("LumaRadius", t.LumaRadius, 0, 255);
    f.Int("LumaSensitivity", t.LumaSensitivity, 0, 255);
    Fields wheel = f.Below(u"ColorWheel."_s);
    wheel.Flag("IsActive", t.UseColorWheel);
    t.ColorWheels.resize(wheel.Count("NumSelections", t.ColorWheels.size(), s_mostSelections));
    for (int i = 0; ColorWheelRange & range : t.ColorWheels)
        Ranges(wheel, range, u'.' + Indexed(i++));
}

bool Group(Fields group, CSelectiveAdjustmentGroup& g)
{
    group.Version(g);
    if (!group.Flag("Active", g.Active))
        return false;
    for (int i = 0; i < CSelectiveAdjustmentGroup::s_entryCount; ++i) {
        SelectiveAdjustmentEntry& e = g.Entries[i];
        Fields f = group.Below(Indexed(i) + u'.');
        f.Flag("Enabled", e.Enabled);
        if (!e.Enabled)
            continue;
        if (!f.IsReading() && g.Kind != MaskKind::Brush && !e.HasAdjustment())
            e.Active = false;
        f.Flag("Active", e.Active);
        if (g.Kind == MaskKind::RadialGradient) {
            f.Int("Feathering", e.Feathering, 0, 100);
            f.Int("Squareness", e.Squareness);
        }
        if (g.Family == AdjustmentFamily::Tuning) {
            TuningValues(f, e);
        } else {
            f.Int("Sharpness", e.Sharpness);
            f.Int("LumaNoise", e.LumaNoise);
            f.Int("ColorNoise", e.ColorNoise);
        }
        Strokes(group.Below(Indexed(i)), ".NumStrokes", e.Strokes);
        Targeting(f.Below(u"PixelTargeting-"_s), e.Targeting);
    }
    return true;
}

DevelopGroupSelection AllGroups(Fields text, CDevelopParams& p, DevelopGroupSelection wanted)
{
    using enum DevelopGroups::Origin;
    QString platform = p.Platform == Mac ? u"Mac"_s : u"Windows"_s;
    text.Text("Platform", platform);
    p.Platform = platform == u"Mac" ? Mac : platform == u"Windows" ? Windows : p.Platform;

    DevelopGroupSelection found;
    const auto group = [&](DevelopGroup id, const char* prefix, auto& values) {
        found.Set(id, wanted.Has(id) && Group(text.Below(QString::fromLatin1(prefix)), values));
    };
    bool unused = false;
    const bool hasOldCameraCurve = text.IsReading() && text.Flag("CameraCurves.Active", unused);

    if (wanted.HasAny(DevelopGroupSelection::ExposureValues()))
        found = Exposure(text.Below(u"Exposure."_s), p.Exposure, wanted);
    group(DevelopGroup::WhiteBalance, "WhiteBalance.", p.WhiteBalance);
    group(DevelopGroup::ToneCurves, "ToneCurves.", p.ToneCurves);
    group(DevelopGroup::BrightnessContrastCurves, hasOldCameraCurve ? "CameraCurves." : "BrightnessContrastCurves.",
        p.BrightnessContrastCurves);
    group(DevelopGroup::ColorProfile, "ColorProfile.", p.ColorProfile);
    group(DevelopGroup::AdvancedHSL, "AdvancedHSL.", p.AdvancedHSL);
    group(DevelopGroup::ColorWheel, "ColorWheel.", p.ColorWheel);
    group(DevelopGroup::ToneWheel, "ToneWheel", p.ToneWheel);
    group(DevelopGroup::AdvancedBlackAndWhite, "AdvancedBlackAndWhite.", p.AdvancedBlackAndWhite);
    group(DevelopGroup::Lighting, "Lighting.", p.Lighting);
    group(DevelopGroup::SplitTone, "SplitTone.", p.SplitTone);
    group(DevelopGroup::Sharpening, "Sharpening.", p.Sharpening);
    group(DevelopGroup::NoiseReduction, "NoiseReduction.", p.NoiseReduction);
    group(DevelopGroup::SkinTune, "SkinTune.", p.SkinTune);
    group(DevelopGroup::ChromaticAberration, "ChromaticAberration.", p.ChromaticAberration);
    group(DevelopGroup::LensDistortion, "LensDistortion.", p.LensDistortion);
    group(DevelopGroup::Rotation, "Rotation.", p.Rotation);
    group(DevelopGroup::Perspective, "Perspective.", p.Perspective);
    group(DevelopGroup::Vignette, "Vignette.", p.Vignette);
    group(DevelopGroup::PostCropVignette, "PostCropVignette.", p.PostCropVignette);
    group(DevelopGroup::SoftFocus, "SoftFocus.", p.SoftFocus);
    if (wanted.HasAny(DevelopGroupSelection::Effects()))
        found = found | Style(text, p.Style, wanted);
    group(DevelopGroup::Crop, "Crop.", p.Crop);
    group(DevelopGroup::RedEye, "RedEye.", p.RedEye);
    group(DevelopGroup::LUT, "LUT.", p.LUT);
    group(DevelopGroup::TuningBrushes, "TuningBrushes.", p.TuningBrushes);
    group(DevelopGroup::CloneHeal, "CloneHeal", p.CloneHeal);
    group(DevelopGroup::TuningGradients, "TuningGradients.", p.TuningGradients);
    group(DevelopGroup::TuningRadialGradients, "TuningRadialGradients.", p.TuningRadialGradients);
    group(DevelopGroup::DetailBrushes, "DetailBrushes.", p.DetailBrushes);
    group(DevelopGroup::DetailGradients, "DetailGradients.", p.DetailGradients);
    group(DevelopGroup::DetailRadialGradients, "DetailRadialGradients.", p.DetailRadialGradients);

    if (hasOldCameraCurve) {
        p.BrightnessContrastCurves.Active = p.BrightnessContrastCurves.UseLegacyCameraCurve = true;
        p.LensDistortion.LegacyScaleCalculation |= p.LensDistortion.Active;
    }
    return found;
}

} // namespace

QString SerializeDevelopParams(const CDevelopParams& params, DevelopGroupSelection groups)
{
    CEITCCXMLParser document(u"Develop"_s);
    CDevelopParams values = params; // the layout serves both directions, so it takes nothing constant
    AllGroups({document, Fields::Direction::Write}, values, groups);
    return document.ToString();
}

bool DeserializeDevelopParams(QStringView text, CDevelopParams& params, DevelopGroupSelection* found)
{
    // The parser takes a text that was cut off for a shorter one.
    CEITCCXMLParser document;
    if (!text.contains(u"</command>") || !document.Parse(text) || !document.GetParameters())
        return false;
    DevelopGroupSelection groups = DevelopGroupSelection::All();
    if (int amount = 0; document.GetIntParameter(u"ExposureCompensationAmount", amount)) {
        ReadLegacyDevelopParams(document, params);
        groups.Set(DevelopGroup::ColorProfile, !params.ColorProfile.ProfileName.isEmpty());
    } else {
        groups = AllGroups({document, Fields::Direction::Read}, params, groups);
        params.SetGroupVersions(CDevelopParamBase::s_currentVersion, groups);
    }
    if (found)
        *found = groups;
    return true;
}

int GetLensDistortionVersion(QStringView text)
{
    int version = -1;
    if (CEITCCXMLParser document; document.Parse(text))
        document.GetIntParameter(u"LensDistortion.Version", version);
    return version;
}

QString SetColorProfileInSettings(QStringView text, const QString& profileName)
{
    CDevelopParams params;
    DevelopGroupSelection groups;
    if (!text.isEmpty() && !DeserializeDevelopParams(text, params, &groups))
        return text.toString(); // perhaps somebody can still mend it
    params.ColorProfile.Active = true;
    params.ColorProfile.ProfileName = profileName;
    groups.Set(DevelopGroup::ColorProfile);
    return SerializeDevelopParams(params, groups);
}

bool IsKnownColorProfileName(QStringView name)
{
    return name == u"sRGB Color Space Profile.icm" || name == u"ZezPhoto.icm" || name == u"ColorMatchRGB.icc"
        || name == u"AdobeRGB1998.icc";
}

std::optional<QString> RotateDevelopSettings(QStringView text, const CDevelopParams& turn)
{
    if (text.isEmpty())
        return SerializeDevelopParams(turn);
    CDevelopParams params = turn; // groups that the text lacks keep the defaults of this kind of picture
    params.Rotation.Reset();
    if (!DeserializeDevelopParams(text, params))
        return {};
    params.Perspective.Turn(turn.Rotation.Rotate90);
    params.Crop.Turn(turn.Rotation.Rotate90);
    if (!params.Rotation.Active) // what was switched off must not come back
        params.Rotation.Reset();
    params.Rotation.Active = true;
    params.Rotation.Rotate90 = WithinOneTurn(params.Rotation.Rotate90 + turn.Rotation.Rotate90);
    return SerializeDevelopParams(params);
}

} // namespace orv
