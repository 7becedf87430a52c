// The groups that are little more than a column of sliders.
#include "Common/ThemeLib/Controls/CMirellMultiToggleButton.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ZozuDez/Develop/CDevelopGroup.h"
#include "Common/ZozuDez/Develop/Groups/Groups.h"

namespace orv {

namespace {

using P = CDevelopParams;
using DetailView = DevelopRenderSettings::DetailView;
constexpr double Percent = 0.01;

// Whoever touches the noise of an old picture gets today's method.
DevelopNumber NoiseNumber(double CDevelopNoiseReductionParams::*field)
{
    return {[field](const P& p) { return p.NoiseReduction.*field / Percent; },
        [field](P& p, double value) {
            p.NoiseReduction.*field = value * Percent;
            p.NoiseReduction.Quality = 1;
        }};
}

} // namespace

void FillGeneral(CDevelopGroup& group)
{
    auto* treatment = new CMirellMultiToggleButton({{Str(150060, "Colour")}, {Str(150061, "Black and white")}});
    QObject::connect(treatment, &CMirellMultiToggleButton::Selected, &group, [&group](int index) {
        group.Change([index](P& p) { p.Exposure.Treatment = index; }, Str(150062, "Treatment"));
    });
    group.Show([treatment](const P& p) { treatment->SetCheckedIndex(p.Exposure.Treatment); });
    group.ShowIf(
        group.AddRow(Str(150062, "Treatment"), {treatment}), [&group](auto&) { return !group.Session().IsGrey(); });

    group.AddSlider({Str(150063, "Exposure"), DEVELOP_FIELD(Exposure.Exposure), -4, 4, {}, {}, 2})
        ->Slider()
        ->SetPageStep(0.1);
    group.AddSliders({
        {Str(150051, "Highlights"), {DEVELOP_FIELD(Exposure.HighlightRecovery), Percent}, 0, 200},
        {Str(150064, "Fill light"), {DEVELOP_FIELD(Exposure.FillLight), Percent}},
        {Str(150065, "Contrast"), DEVELOP_FIELD(Exposure.Contrast), -100},
    });
    group.BeginPart([&group](const P& p) { return p.Exposure.Treatment == 0 && !group.Session().IsGrey(); });
    group.AddSliders({
        {Str(150066, "Saturation"), DEVELOP_FIELD(Exposure.Saturation), -100},
        {Str(150067, "Vibrance"), DEVELOP_FIELD(Exposure.Vibrance), -100},
    });
    group.BeginPart();
    group.AddSliders({
        {Str(150068, "Clarity"), {DEVELOP_FIELD(Exposure.ClarityStrength), Percent}, -100},
        {Str(150069, "Dehaze"), DEVELOP_FIELD(Exposure.Dehaze)},
    });
}

void FillSoftFocus(CDevelopGroup& group)
{
    const auto isOn = [](const P& p) { return p.SoftFocus.Strength != 0; };
    group.AddSliders({
        {Str(150070, "Strength"), {DEVELOP_FIELD(SoftFocus.Strength), Percent}},
        {Str(150071, "Brightness"), {DEVELOP_FIELD(SoftFocus.Brightness), Percent}, 0, 100, isOn},
        {Str(150065, "Contrast"), {DEVELOP_FIELD(SoftFocus.Contrast), Percent}, 0, 100, isOn},
        {Str(150072, "Tonal width"), {DEVELOP_FIELD(SoftFocus.TonalWidth), Percent}, 0, 100, isOn},
    });
}

void FillSplitTone(CDevelopGroup& group)
{
    const auto lights = [](const P& p) { return p.SplitTone.HighlightsSaturation != 0; };
    const auto shadows = [](const P& p) { return p.SplitTone.ShadowsSaturation != 0; };
    group.AddSliders({
        {Str(150051, "Highlights"), DEVELOP_FIELD(SplitTone.HighlightsSaturation)},
        {Str(150073, "Highlight hue"), DEVELOP_FIELD(SplitTone.HighlightsHue), 0, 360, lights, TrackGradient::Hue},
        {Str(150049, "Shadows"), DEVELOP_FIELD(SplitTone.ShadowsSaturation)},
        {Str(150074, "Shadow hue"), DEVELOP_FIELD(SplitTone.ShadowsHue), 0, 360, shadows, TrackGradient::Hue},
        {Str(150075, "Balance"), DEVELOP_FIELD(SplitTone.Balance), -50, 50,
            [=](const P& p) { return lights(p) || shadows(p); }},
    });
}

void FillVignette(CDevelopGroup& group)
{
    const auto isOn = [](const P& p) { return p.PostCropVignette.Strength != 0; };
    group.AddSliders({
        {Str(150070, "Strength"), {DEVELOP_FIELD(PostCropVignette.Strength), Percent}, -100},
        {Str(150076, "Radius"), {DEVELOP_FIELD(PostCropVignette.Radius), Percent}, 1, 100, isOn},
        {Str(150030, "Feathering"), {DEVELOP_FIELD(PostCropVignette.Feathering), Percent}, 0, 100, isOn},
        {Str(150077, "Roundness"), {DEVELOP_FIELD(PostCropVignette.Roundness), Percent}, -100, 100, isOn},
    });
}

void FillSharpening(CDevelopGroup& group)
{
    const auto isOn = [](const P& p) { return p.Sharpening.Amount != 0; };
    group.AddSliders({
        {Str(150078, "Amount"), {DEVELOP_FIELD(Sharpening.Amount), 3}},
        {Str(150076, "Radius"), DEVELOP_FIELD(Sharpening.Radius), 1, 20, isOn},
        {Str(150079, "Mask"), DEVELOP_FIELD(Sharpening.MaskAmount), 0, 100, isOn, {}, 0, DetailView::SharpenMask},
        {Str(150080, "Detail"), DEVELOP_FIELD(Sharpening.Detail), 0, 100, isOn},
        {Str(150081, "Threshold"), DEVELOP_FIELD(Sharpening.Threshold), 0, 50, isOn},
    });
}

void FillNoiseReduction(CDevelopGroup& group)
{
    using N = CDevelopNoiseReductionParams;
    const auto hasColours = [&group](auto&) { return !group.Session().IsGrey(); };
    group.AddSliders({
        {Str(150082, "Luminance"), NoiseNumber(&N::Luma), 0, 100, {}, {}, 0, DetailView::LumaNoise},
        {Str(150070, "Strength"), NoiseNumber(&N::LumaStrength), 0, 100, {}, {}, 0, DetailView::LumaNoise},
        {Str(150060, "Colour"), NoiseNumber(&N::Color), 0, 100, hasColours, {}, 0, DetailView::ColorNoise},
    });
    group.BeginPart([](const P& p) { return p.NoiseReduction.Quality == 0; });
    group.AddSliders({
        {Str(150264, "Keep detail"), NoiseNumber(&N::PreserveDetail), 0, 100, {}, {}, 0, DetailView::DetailMask},
        {Str(150265, "Detail from"), NoiseNumber(&N::PreserveDetailThreshold), 0, 100, {}, {}, 0,
            DetailView::DetailMask},
    });
    group.BeginPart([](const P& p) { return p.NoiseReduction.Quality != 0; });
    group.AddSliders({
        {Str(150083, "Tonal range"), NoiseNumber(&N::TonalRange)},
        {Str(150084, "Frequency"), NoiseNumber(&N::FrequencyRange)},
    });
}

void FillSkinTune(CDevelopGroup& group)
{
    group.AddSliders({
        {Str(150085, "Smoothing"), DEVELOP_FIELD(SkinTune.Smoothing)},
        {Str(150086, "Glow"), DEVELOP_FIELD(SkinTune.Glow)},
        {Str(150076, "Radius"), DEVELOP_FIELD(SkinTune.Radius), 0, 100,
            [](const P& p) { return p.SkinTune.Smoothing != 0 || p.SkinTune.Glow != 0; }},
    });
}

void FillFringes(CDevelopGroup& group)
{
    const auto isOn = [](const P& p) { return p.ChromaticAberration.DefringeStrength != 0; };
    group.AddSliders({
        {Str(150087, "Red, cyan"), DEVELOP_FIELD(ChromaticAberration.RedCyan), -100},
        {Str(150088, "Blue, yellow"), DEVELOP_FIELD(ChromaticAberration.BlueYellow), -100},
        {Str(150089, "Defringe"), DEVELOP_FIELD(ChromaticAberration.DefringeStrength)},
        {Str(150076, "Radius"), DEVELOP_FIELD(ChromaticAberration.DefringeRadius), 1, 20, isOn},
        {Str(150060, "Colour"), DEVELOP_FIELD(ChromaticAberration.DefringeColor), 1, 100, isOn,
            TrackGradient::BlueToRed},
    });
}

void FillPerspective(CDevelopGroup& group)
{
    group.AddSliders({
        {Str(150091, "Vertical"), DEVELOP_FIELD(Perspective.Vertical), -100},
        {Str(150092, "Horizontal"), DEVELOP_FIELD(Perspective.Horizontal), -100},
        {Str(150093, "Shear across"), DEVELOP_FIELD(Perspective.TrapezoidH), -100},
        {Str(150094, "Shear down"), DEVELOP_FIELD(Perspective.TrapezoidV), -100},
    });
}

void FillLensVignette(CDevelopGroup& group)
{
    group.AddSliders({
        {Str(150070, "Strength"), DEVELOP_FIELD(Vignette.Strength)},
        {Str(150076, "Radius"), DEVELOP_FIELD(Vignette.Radius), 1, 100,
            [](const P& p) { return p.Vignette.Strength != 0; }},
    });
}

} // namespace orv
