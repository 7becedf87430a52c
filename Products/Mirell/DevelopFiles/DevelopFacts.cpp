#include "Products/Mirell/DevelopFiles/DevelopFacts.h"

#include "Common/PImage/Develop/Settings/CDevelopParams.h"
#include "Common/PImage/Effects/Colour/CPhotoEffectResourceSource.h"
#include "Common/UIControls/BlendModeChoice.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLocale>

#include <cmath>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

using Group = mirell::CPropertyList::Group;

constexpr double s_same = 0.0001;

// The rows of one group. A value that is compared with its default has no row when it is the same.
class CRows {
public:
    void Text(int title, const QString& text) { m_rows.push_back({Str(title), text}); }
    void Number(int title, double value, int decimals = 0)
    {
        if (std::abs(value) < s_same)
            value = 0; // no "-0"
        Text(title, QLocale().toString(value, 'f', decimals));
    }
    template<typename T>
    bool Changed(int title, T value, T usual, double times = 1, int decimals = 0)
    {
        const bool differs = std::abs(double(value) - double(usual)) >= s_same;
        if (differs)
            Number(title, double(value) * times, decimals);
        return differs;
    }
    void Heading(int title) { Text(title, {}); }
    void Bands(int title, const std::array<int, 8>& values, int sign = 1)
    {
        constexpr int bands[]
            = {TextId(756, "Red"), TextId(30895, "Orange"), TextId(30896, "Yellow"), TextId(757, "Green"),
                TextId(30897, "Aqua"), TextId(758, "Blue"), TextId(30898, "Purple"), TextId(30899, "Magenta")};
        if (std::ranges::all_of(values, [](int value) { return value == 0; }))
            return;
        Heading(title);
        for (size_t i = 0; i < values.size(); ++i)
            if (values[i])
                Number(bands[i], sign * values[i]);
    }

    std::vector<mirell::CPropertyList::Row> Take() { return std::exchange(m_rows, {}); }

private:
    std::vector<mirell::CPropertyList::Row> m_rows;
};

QString YesNo(bool value)
{
    return value ? Str(1346, "Yes") : Str(1347, "No");
}

QString ColourText(ColorRef colour)
{
    const QColor shown = ToQColor(colour);
    return u"%1 (%2, %3, %4)"_s.arg(Str(12085, "RGB")).arg(shown.red()).arg(shown.green()).arg(shown.blue());
}

void Describe(const CDevelopExposureParams& p, CRows& rows)
{
    const CDevelopExposureParams usual;
    rows.Text(TextId(30886, "Treatment"), p.Treatment ? Str(1059, "Black and white") : Str(21324, "Colour"));
    rows.Changed(TextId(30981, "Exposure"), p.Exposure, usual.Exposure, 1, 2);
    rows.Changed(TextId(30887, "Highlight recovery"), p.HighlightRecovery, usual.HighlightRecovery, 100);
    rows.Changed(TextId(30888, "Fill light"), p.FillLight, usual.FillLight, 100);
    rows.Changed(TextId(30889, "Contrast"), p.Contrast, usual.Contrast);
    if (!p.Treatment) {
        rows.Changed(TextId(894, "Saturation"), p.Saturation, usual.Saturation);
        rows.Changed(TextId(30890, "Vibrance"), p.Vibrance, usual.Vibrance);
    }
    rows.Changed(TextId(25520, "Clarity"), p.ClarityStrength, usual.ClarityStrength, 100);
    rows.Changed(TextId(25755, "Dehaze"), p.Dehaze, usual.Dehaze);
}

void Describe(const CDevelopWhiteBalanceParams& p, CRows& rows)
{
    rows.Text(TextId(30892, "As shot"), YesNo(p.AsShot));
    rows.Number(TextId(10668, "Temperature"), p.Temperature);
    rows.Number(TextId(30893, "Tint"), p.Tint);
    if (!p.AsShot)
        rows.Number(TextId(30894, "Strength"), p.Strength);
}

void Describe(const CDevelopLightingParams& p, CRows& rows)
{
    using enum CDevelopLightingParams::Kind;
    rows.Text(TextId(30957, "Mode"),
        p.Mode == Simple          ? Str(30968, "Basic")
            : p.Mode == Equalizer ? Str(30967, "Standard")
            : p.Mode == Advanced  ? Str(30966, "Advanced")
                                  : QString());
    if (p.Mode == Simple) {
        rows.Number(TextId(30954, "Shadows"), p.Simple.Shadows * 100);
        rows.Number(TextId(30955, "Midtones"), p.Simple.Midtones * 100);
        rows.Number(TextId(30956, "Highlights"), p.Simple.Highlights * 100);
    } else if (p.Mode == Equalizer) {
        const auto strength = [&rows](int title, bool isAutomatic, double value) {
            isAutomatic ? rows.Number(title, std::sqrt(std::max(value, 0.0)) * 100)
                        : rows.Text(title, Str(31069, "Custom"));
        };
        rows.Number(TextId(30958, "Bands"), p.Tarvix.NumEQPoints);
        strength(TextId(30959, "Brightening"), p.Tarvix.IsAutoBrightenCurve, p.Tarvix.Brightening);
        strength(TextId(30960, "Darkening"), p.Tarvix.IsAutoDarkenCurve, p.Tarvix.Darkening);
    } else if (p.Mode == Advanced) {
        if (p.Advanced.IsAutoBrightenCurve) {
            rows.Number(TextId(30962, "Brightening amplitude"), p.Advanced.BrighteningAmp * 100);
            rows.Number(
                TextId(30961, "Brightening compression"), std::sqrt(std::max(p.Advanced.BrighteningComp, 0.0)) * 100);
        } else {
            rows.Text(TextId(30959, "Brightening"), Str(31069, "Custom"));
        }
        if (p.Advanced.IsAutoDarkenCurve) {
            rows.Number(TextId(30964, "Darkening amplitude"), p.Advanced.DarkeningAmp * 100);
            rows.Number(
                TextId(30963, "Darkening compression"), std::sqrt(std::max(p.Advanced.DarkeningComp, 0.0)) * 100);
        } else {
            rows.Text(TextId(30960, "Darkening"), Str(31069, "Custom"));
        }
    }
}

void Describe(const CDevelopAdvancedHSLParams& p, CRows& rows)
{
    if (p.Mode == ColorMode::Curves) {
        const auto curve = [&rows](int title, const CurveNodes& nodes, int shift) {
            rows.Heading(title);
            rows.Number(TextId(30971, "Points on the curve"), int(nodes.size()) - 2);
            rows.Number(TextId(30972, "Vertical shift"), shift / 1.28, 2);
        };
        rows.Text(TextId(30957, "Mode"), Str(30967, "Standard"));
        curve(TextId(894, "Saturation"), p.SaturationNodes, p.VerticalSaturation);
        curve(TextId(26139, "Brightness"), p.BrightnessNodes, p.VerticalBrightness);
        curve(TextId(79, "Hue"), p.HueNodes, p.VerticalHue);
        return;
    }
    rows.Text(TextId(30957, "Mode"), Str(30970, "Colour sliders"));
    rows.Bands(TextId(894, "Saturation"), p.SaturationSliders);
    rows.Bands(TextId(26139, "Brightness"), p.BrightnessSliders);
    rows.Bands(TextId(79, "Hue"), p.HueSliders);
    rows.Bands(TextId(30889, "Contrast"), p.ContrastSliders);
    rows.Bands(TextId(30980, "Contrast balance"), p.BalanceSliders, -1);
}

void Describe(const CDevelopColorWheelParams& p, CRows& rows)
{
    for (size_t i = 0; i < p.Selections.size(); ++i) {
        const ColorWheelSelection& selection = p.Selections[i];
        rows.Text(TextId(26403, "Selection"), QString::number(i + 1));
        rows.Changed(TextId(26796, "Saturation"), selection.Saturation, 0);
        rows.Changed(TextId(26795, "Hue"), selection.Hue, 0);
        rows.Changed(TextId(26737, "Brightness"), selection.Brightness, 0);
        rows.Changed(TextId(26799, "Contrast"), selection.Contrast, 0);
        rows.Changed(TextId(30980, "Contrast balance"), selection.ContrastBalance, 0);
    }
}

void Describe(const CDevelopToneWheelParams& p, CRows& rows)
{
    const ToneWheelZone usual;
    for (const auto& [title, zone] : {std::pair(TextId(27219, "Highlights"), p.Highlights),
             {TextId(26182, "Midtones"), p.Midtones}, {TextId(27218, "Shadows"), p.Shadows}}) {
        if (zone == usual)
            continue;
        rows.Heading(title);
        if (rows.Changed(TextId(26796, "Saturation"), zone.Sat, usual.Sat, 100))
            rows.Number(TextId(26795, "Hue"), zone.Hue);
        if (std::abs(zone.Light - usual.Light) >= s_same)
            rows.Number(TextId(26737, "Brightness"), (2 * zone.Light - 1) * 100);
    }
}

void Describe(const CDevelopAdvancedBlackAndWhiteParams& p, CRows& rows)
{
    rows.Bands(TextId(26139, "Brightness"), p.BrightnessBandValues);
    rows.Bands(TextId(30889, "Contrast"), p.ContrastStrengthBandValues);
    rows.Bands(TextId(30980, "Contrast balance"), p.ContrastBalanceBandValues, -1);
    rows.Number(TextId(30900, "Tint amount"), p.TintAmount);
    if (p.TintAmount)
        rows.Number(TextId(30901, "Tint hue"), p.TintHue);
}

void Describe(const CDevelopToneCurveParams& p, CRows& rows)
{
    constexpr int channels[]
        = {TextId(30950, "RGB"), TextId(30951, "Red"), TextId(30952, "Green"), TextId(30953, "Blue")};
    for (size_t i = 0; i < p.Curves.size(); ++i) {
        const DevelopCurve& curve = p.Curves[i];
        if (curve == DevelopCurve())
            continue;
        rows.Heading(channels[i]);
        rows.Number(TextId(30971, "Points on the curve"), int(curve.Nodes.size()) - 2);
        rows.Number(TextId(30974, "Black point"), curve.BlackPoint);
        rows.Number(TextId(30955, "Midtones"), curve.Gamma, 2);
        rows.Number(TextId(27902, "White point"), curve.WhitePoint);
    }
}

void Describe(const CDevelopSoftFocusParams& p, CRows& rows)
{
    rows.Number(TextId(30894, "Strength"), p.Strength * 100);
    if (p.Strength != 0) {
        rows.Number(TextId(26139, "Brightness"), p.Brightness * 100);
        rows.Number(TextId(30889, "Contrast"), p.Contrast * 100);
        rows.Number(TextId(30925, "Tonal width"), p.TonalWidth * 100);
    }
}

void Describe(const CDevelopCrossProcessParams& p, CRows& rows)
{
    const CDevelopCrossProcessParams usual;
    const auto overlay = [&rows](int title, const CDevelopCrossProcessParams::Overlay& how) {
        if (how.Enable) {
            rows.Heading(title);
            rows.Text(TextId(25706, "Blend mode"), GetBlendModeDisplayName(BlendMode(how.BlendMode)));
            rows.Number(TextId(25705, "Opacity"), how.Opacity);
        }
        return how.Enable;
    };
    if (overlay(TextId(25841, "Photo effect"), p.PhotoEffectOverlay)
        && p.PhotoEffect < CPhotoEffectResourceSource::Count)
        rows.Text(TextId(30927, "Effect"), CPhotoEffectResourceSource::GetEntry(p.PhotoEffect).displayName);
    if (overlay(TextId(30926, "Add colour"), p.AddColor))
        rows.Text(TextId(26136, "Colour"), ColourText(p.AddColorColor));
    if (overlay(TextId(25534, "Gradient map"), p.GradientMap)) {
        rows.Text(TextId(30928, "Dark colour"), ColourText(p.GradientMapColorDark));
        rows.Text(TextId(30929, "Light colour"), ColourText(p.GradientMapColorLight));
    }
    if (rows.Changed(TextId(30930, "Grain amount"), p.GrainAmount, usual.GrainAmount)) {
        rows.Number(TextId(30931, "Grain sharpness"), p.GrainSharpness);
        rows.Number(TextId(30932, "Grain size"), p.GrainSize);
    }
    rows.Changed(TextId(30933, "Cross-process strength"), p.CrossProcessStrength, usual.CrossProcessStrength, 100);
}

void Describe(const CDevelopSplitToneParams& p, CRows& rows)
{
    rows.Number(TextId(30937, "Highlights saturation"), p.HighlightsSaturation);
    rows.Number(TextId(30936, "Highlights hue"), p.HighlightsHue);
    rows.Number(TextId(30939, "Shadows saturation"), p.ShadowsSaturation);
    rows.Number(TextId(30938, "Shadows hue"), p.ShadowsHue);
    if (p.HighlightsSaturation && p.ShadowsSaturation)
        rows.Number(TextId(30940, "Balance"), p.Balance);
}

void Describe(const CDevelopPostCropVignetteParams& p, CRows& rows)
{
    rows.Number(TextId(30894, "Strength"), p.Strength * 100);
    if (p.Strength != 0) {
        rows.Number(TextId(10654, "Radius"), p.Radius * 100);
        rows.Number(TextId(30923, "Feathering"), p.Feathering * 100);
        rows.Number(TextId(30924, "Roundness"), p.Roundness * 100);
    }
}

void Describe(const CDevelopSharpeningParams& p, CRows& rows)
{
    rows.Number(TextId(10653, "Amount"), p.Amount / 3.0);
    if (p.Amount) {
        rows.Number(TextId(10654, "Radius"), p.Radius);
        rows.Number(TextId(30907, "Mask"), p.MaskAmount);
        rows.Number(TextId(30902, "Detail"), p.Detail);
        rows.Number(TextId(10655, "Threshold"), p.Threshold);
    }
}

void Describe(const CDevelopNoiseReductionParams& p, CRows& rows)
{
    rows.Number(TextId(25693, "Luminance"), p.Luma * 100);
    if (p.Luma != 0)
        rows.Number(TextId(30894, "Strength"), p.LumaStrength * 100);
    rows.Number(TextId(26136, "Colour"), p.Color * 100);
    if (p.Luma == 0 || p.Color == 0)
        return;
    rows.Number(p.Quality ? TextId(41469, "Tonal range") : TextId(30903, "Keep detail"),
        (p.Quality ? p.TonalRange : p.PreserveDetail) * 100);
    rows.Number(p.Quality ? TextId(41470, "Frequency range") : TextId(30904, "Detail threshold"),
        (p.Quality ? p.FrequencyRange : p.PreserveDetailThreshold) * 100);
}

void Describe(const CDevelopSkinTuneParams& p, CRows& rows)
{
    rows.Number(TextId(30905, "Smoothing"), p.Smoothing);
    rows.Number(TextId(30906, "Glow"), p.Glow);
    if (p.Smoothing && p.Glow)
        rows.Number(TextId(10654, "Radius"), p.Radius);
}

void Describe(const CDevelopChromaticAberrationParams& p, CRows& rows)
{
    rows.Number(TextId(30908, "Red and cyan"), p.RedCyan);
    rows.Number(TextId(30909, "Blue and yellow"), p.BlueYellow);
    if (p.DefringeStrength) {
        rows.Heading(TextId(30910, "Defringe"));
        rows.Number(TextId(30894, "Strength"), p.DefringeStrength);
        rows.Number(TextId(30911, "Radius"), p.DefringeRadius);
        rows.Number(TextId(26136, "Colour"), p.DefringeColor);
    }
}

void Describe(const CDevelopLensDistortionParams& p, CRows& rows)
{
    if (p.IsAutoCorrectionEnabled) {
        rows.Text(TextId(30913, "Camera make"), p.Auto.m_cameraMaker);
        rows.Text(TextId(30914, "Camera model"), p.Auto.m_cameraModel);
        rows.Text(TextId(30915, "Lens"), p.Auto.m_lensModel);
        rows.Text(TextId(30916, "Correct colour fringes"), YesNo(p.Auto.m_doTCA));
    }
    rows.Number(TextId(30917, "Distortion"), p.Correction);
}

void Describe(const CDevelopRotationParams& p, CRows& rows)
{
    rows.Number(TextId(30875, "Rotation"), (p.Rotate90 & 3) * 90);
    rows.Number(TextId(30918, "Straighten"), p.StraightenAngle, 1);
}

void Describe(const CDevelopPerspectiveParams& p, CRows& rows)
{
    rows.Number(TextId(30919, "Vertical"), p.Vertical);
    rows.Number(TextId(30920, "Horizontal"), p.Horizontal);
    rows.Number(TextId(30921, "Vertical keystone"), p.TrapezoidV);
    rows.Number(TextId(30922, "Horizontal keystone"), p.TrapezoidH);
}

void Describe(const CDevelopCropParams& p, CRows& rows)
{
    const auto edge = [&rows](int title, double cut) {
        rows.Text(title, QLocale().toString(std::abs(cut) < s_same ? 0 : cut * 100, 'f', 1) + u"%"_s);
    };
    edge(TextId(718, "Left"), -p.Left);
    edge(TextId(719, "Right"), p.Right - 1);
    edge(TextId(30934, "Top"), -p.Top);
    edge(TextId(30935, "Bottom"), p.Bottom - 1);
}

void Describe(const CDevelopVignetteParams& p, CRows& rows)
{
    rows.Number(TextId(30894, "Strength"), p.Strength);
    if (p.Strength)
        rows.Number(TextId(10654, "Radius"), p.Radius);
}

void Describe(const CDevelopCloneHealParams& p, CRows& rows)
{
    rows.Number(TextId(30945, "Number"), double(p.Strokes.size()));
}

void Describe(const CDevelopRedEyeParams& p, CRows& rows)
{
    rows.Number(TextId(30945, "Number"), double(p.Eyes.size()));
}

void Describe(const CDevelopLUTParams& p, CRows& rows)
{
    rows.Text(TextId(41041, "LUT"), p.Table ? p.Table->title : QString());
}

void Describe(const CSelectiveAdjustmentGroup& p, CRows& rows)
{
    qsizetype strokes = 0;
    for (const SelectiveAdjustmentEntry& entry : p.Entries)
        strokes += entry.Strokes.size();
    rows.Number(TextId(30945, "Number"), double(strokes));
}

} // namespace

std::vector<Group> DescribeDevelopSettings(const CDevelopParams& params)
{
    std::vector<Group> groups;
    CRows rows;
    const auto add = [&](int title, const auto& group) {
        if (!group.Active)
            return;
        Describe(group, rows);
        groups.push_back({Str(title), rows.Take()});
        if (groups.back().rows.empty())
            groups.back().rows.push_back({Str(30965, "No changes"), {}});
    };
    add(TextId(30868, "Exposure"), params.Exposure);
    add(TextId(26993, "White balance"), params.WhiteBalance);
    add(TextId(30969, "Lighting"), params.Lighting);
    add(TextId(25657, "Advanced colour"), params.AdvancedHSL);
    add(TextId(26390, "Colour wheel"), params.ColorWheel);
    add(TextId(26397, "Tone wheels"), params.ToneWheel);
    add(TextId(30870, "Black and white"), params.AdvancedBlackAndWhite);
    add(TextId(25581, "Tone curves"), params.ToneCurves);
    add(TextId(30878, "Soft focus"), params.SoftFocus);
    add(TextId(869, "Style"), params.Style);
    add(TextId(25582, "Split tone"), params.SplitTone);
    add(TextId(30877, "Post-crop vignette"), params.PostCropVignette);
    add(TextId(10632, "Sharpening"), params.Sharpening);
    add(TextId(30873, "Noise reduction"), params.NoiseReduction);
    add(TextId(25650, "Skin tune"), params.SkinTune);
    add(TextId(37, "Chromatic aberration"), params.ChromaticAberration);
    add(TextId(29815, "Lens correction"), params.LensDistortion);
    add(TextId(30975, "Rotation"), params.Rotation);
    add(TextId(30876, "Perspective"), params.Perspective);
    add(TextId(10445, "Crop"), params.Crop);
    add(TextId(30973, "Vignette"), params.Vignette);
    add(TextId(25514, "Heal and clone"), params.CloneHeal);
    add(TextId(30976, "Red eye"), params.RedEye);
    constexpr int local[] = {TextId(30880, "Brush adjustments"), TextId(30881, "Gradient adjustments"),
        TextId(30882, "Radial gradient adjustments"), TextId(30883, "Detail brushes"),
        TextId(30884, "Detail gradients"), TextId(30885, "Detail radial gradients")};
    for (size_t i = 0; i < std::size(local); ++i)
        add(local[i], *params.GetSelectiveGroups()[i]);
    add(TextId(41040, "Colour LUT"), params.LUT);
    return groups;
}
