// Local contrast, sharpness, noise and vignette.
#include "Common/PImage/Filters/Colour/CSaturation.h"
#include "Common/PImage/Filters/Detail/CUnsharpMask.h"
#include "Common/PImage/Filters/Frames/CVignette.h"
#include "Common/PImage/Filters/Noise/CDespeckle.h"
#include "Common/PImage/Filters/Noise/CMedian.h"
#include "Common/PImage/Filters/Noise/CPyramidNLMDenoise.h"
#include "Common/PImage/Filters/Tone/CLCELightCurve.h"
#include "Common/PImage/Filters/Tone/CLocalContrastEnhancement.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"
#include "Products/Mirell/BatchProcess/Operations/Operations.h"

using namespace orv;
using namespace Rows;
using enum LightSide;

namespace {

// Local contrast

constexpr auto s_automatic = "@UseAutoSettings", s_boost = "@ColorBoost";
constexpr int UsualBoost = 67; // the colours as the light leaves them

struct SideOfLight {
    LightSide side;
    const char *enable, *level, *compression;
    double clipped; // the share of pixels that may burn out, or drown
};
constexpr SideOfLight s_sides[]{
    {Brightening, "@BrighteningEnable", "@BrighteningLevel", "@BrighteningCompression", 0.005},
    {Darkening, "@DarkeningEnable", "@DarkeningLevel", "@DarkeningCompression", 0.02}};

struct Equaliser {
    CLocalContrastEnhancement filter;
    CLCELightCurve curves;
    CLCEParams params;

    bool Measure(const CDIBPtr& picture, const Progress& progress)
    {
        params.m_radius = params.m_radius2 = std::min(picture->GetWidth(), picture->GetHeight()) / 2;
        params.m_progress = progress;
        filter.EnableCaching(true);
        if (!filter.ProcessImage(picture, params))
            return false;
        curves.SetPerceptual(params.m_perceptualGain);
        curves.SetImageStatistics(filter.GetStatistics());
        return true;
    }
    void SetAutomatic(FilterValues& values) const
    {
        values.Set(s_boost, double(UsualBoost));
        for (const SideOfLight& side : s_sides)
            values.Set(side.level, 100.)
                .Set(side.compression,
                    std::round(100 * std::sqrt(std::clamp(curves.GetAutomaticCompression(side.side), 0.0, 1.0))));
    }
};

CDIBPtr BalanceLight(const BatchOperationCall& call)
{
    Equaliser own;
    if (!own.Measure(call.picture, PartOf(call.progress, 0, 0.6)))
        return {};
    FilterValues values = call.values;
    if (values[s_automatic] != 0)
        own.SetAutomatic(values);
    for (const SideOfLight& side : s_sides) {
        const double level = values[side.level] / 100, strength = level <= 1 ? level : (level - 1) * 4 + 1;
        own.curves.BuildCurve(side.side, std::pow(values[side.compression] / 100, 2), side.clipped,
            values[side.enable] != 0 ? strength : 0, 5);
    }
    own.params.m_brighteningCurve = own.curves.GetCurveTable(Brightening);
    own.params.m_darkeningCurve = own.curves.GetCurveTable(Darkening);
    own.params.m_warning = call.showsMarks && values["@UseExposureWarning"] != 0;
    own.params.m_progress = PartOf(call.progress, 0.6, 1);
    const CDIBPtr balanced = own.filter.Apply(call.picture, own.params);
    CSaturationParams boost;
    boost.m_saturation = values.Int(s_boost) - UsualBoost;
    return boost.m_saturation == 0 ? balanced : CSaturation().Apply(balanced, boost);
}

void ShowAutomaticLight(FilterPage& page)
{
    Equaliser sample;
    FilterValues values = page.Edited();
    const CDIBPtr small = page.Pictures().GetSourceThumbnail(SampleSide);
    if (values[s_automatic] == 0 || !small || !sample.Measure(small, {}))
        return;
    sample.SetAutomatic(values);
    page.Change(values);
}

// Sharpness and noise

CDIBPtr Sharpen(const BatchOperationCall& call)
{
    CUnsharpMaskParams params;
    params.m_amount = call.values.Int("@Amount");
    params.m_radius = float(call.values["@Radius"] + 0.5);
    params.m_threshold = call.values.Int("@Threshold");
    return ApplyFilter<CUnsharpMask>(call, params);
}

enum NoiseMethod { Diagonals, Cross, Surroundings, Square, Specks };

CDIBPtr RemoveNoise(const BatchOperationCall& call)
{
    const int method = call.values.Int("@Option");
    if (method == Specks)
        return ApplyFilter<CDespeckle>(call, CDespeckleParams());
    if (method != Surroundings) {
        CMedianParams params;
        params.m_filterShape = method == Diagonals ? MedianShape::Diagonals
            : method == Cross                      ? MedianShape::Cross
                                                   : MedianShape::Square;
        return ApplyFilter<CMedian>(call, params);
    }
    CPyramidNLMDenoiseParams params;
    params.m_lumaAmount = float(call.values["@Amount"] / 100);
    params.m_colorAmount = float(call.values["@ColorNoiseReduction"] / 100);
    return ApplyFilter<CPyramidNLMDenoise>(call, params);
}

// Vignette

constexpr auto s_style = "@Operation", s_setting = "@Setting";

struct VignetteStyle {
    const char* word;
    QString text, setting; // the setting's caption; empty: it has none
    int most = 0, standard = 0;
    int end = 0; // the filter counts down from here: the fewer clouds it leaves out, the denser they are

    [[nodiscard]] double Turned(double value) const { return end > 0 ? end - value : value; }
};

const std::array<VignetteStyle, 14>& VignetteStyles()
{
    static const std::array<VignetteStyle, 14> s_styles{{{"color", Str(26136, "Colour"), {}},
        {"saturation", Str(162057, "Black and white"), {}}, {"blur", Str(8224, "Blur"), Str(26912, "Blur"), 50, 10},
        {"clouds", Str(162058, "Clouds"), Str(26936, "Density"), 150, 50, 150}, {"edges", Str(162059, "Edges"), {}},
        {"radial waves", Str(162060, "Waves"), Str(26849, "Amplitude"), 1000, 300},
        {"radial blue", Str(162061, "Radial blur"), Str(26746, "Strength"), 75, 9},
        {"zoom blue", Str(162062, "Zoom blur"), Str(26746, "Strength"), 100, 40}, {"crayon", Str(162063, "Crayon"), {}},
        {"dauber", Str(26830, "Dauber"), Str(26746, "Strength"), 100, 40},
        {"pixelate", Str(26840, "Pixelate"), Str(26908, "Size"), 100, 10},
        {"old", Str(162064, "Old photograph"), Str(26941, "Strength"), 200, 180},
        {"glowing edges", Str(162065, "Glowing edges"), Str(26831, "Intensity"), 200, 180},
        {"ripple", Str(26852, "Ripple"), Str(26850, "Wavelength"), 200, 21}}};
    return s_styles;
}

const VignetteStyle& StyleOf(const FilterValues& values)
{
    return VignetteStyles()[size_t(std::clamp(values.Int(s_style), 0, 13))];
}

// Each style has a caption and a range of its own.
QWidget* MakeStyleSetting(FilterPage& page)
{
    using Line = CMirellSpinControlAndSlider;
    auto* line = new Line({}, {});
    for (const auto signal : {&Line::ValueChanging, &Line::ValueChanged})
        QObject::connect(line, signal, &page,
            [&page](double value) { page.Change(s_setting, StyleOf(page.Values()).Turned(value)); });
    page.Follow(line, [&page, line, shown = -1]() mutable {
        const VignetteStyle& style = StyleOf(page.Values());
        if (std::exchange(shown, page.Values().Int(s_style)) != shown) {
            line->SetCaption(style.setting);
            line->SetRange({1, std::max<double>(style.most, 1), double(style.standard)});
        }
        if (const double value = style.Turned(page.Values()[s_setting]); line->GetValue() != value)
            line->SetValue(value);
    });
    return line;
}

CDIBPtr AddVignette(const BatchOperationCall& call)
{
    const FilterValues& values = call.values;
    CVignetteParams params;
    params.m_horizontalPos = values.Int("@Horizontal");
    params.m_verticalPos = values.Int("@Vertical");
    params.m_clearRadius = values.Int("@Clear");
    params.m_transitionRadius = values.Int("@Transition");
    params.m_round = values["@Round"] != 0;
    params.m_outline = call.showsMarks && values["@ShowOutline"] != 0;
    params.m_color = ColourOf(values, ".Filter");
    params.m_operation = VignetteBackground(values.Int(s_style));
    params.m_setting1 = values.Int(s_setting);
    params.m_keepsAlpha = true;
    return ApplyFilter<CVignette>(call, params);
}

void PickClearCentre(FilterPage& page)
{
    PickPoint(page, [&page](QPointF point) {
        page.Change(page.Edited().Set("@Horizontal", point.x() * 1000).Set("@Vertical", point.y() * 1000));
    });
}

} // namespace

BatchOperation MakeLocalContrast()
{
    const auto isOn = [](const char* enable) {
        return [enable](const FilterValues& values) { return values[s_automatic] == 0 && values[enable] != 0; };
    };
    const auto& [up, down] = s_sides;
    return {"LCE", "sliders2-vertical", Str(21299, "The light couldn't be balanced."),
        DescribeOperation(Str(21239, "Light equaliser"),
            {Switch(s_automatic, Str(162066, "Automatic for each picture")).Then(ShowAutomaticLight),
                Switch(up.enable, Str(162067, "Brighten what is dark")).Default(1).EnabledIf(Is(s_automatic, 0)),
                Slider(up.level, Str(10653, "Amount"), 0, 200).Default(100).EnabledIf(isOn(up.enable)),
                Slider(up.compression, Str(162069, "Compression"), 0, 100).EnabledIf(isOn(up.enable)),
                Switch(down.enable, Str(162070, "Darken what is bright")).Default(1).EnabledIf(Is(s_automatic, 0)),
                Slider(down.level, Str(10653, "Amount"), 0, 200).Default(100).EnabledIf(isOn(down.enable)),
                Slider(down.compression, Str(162069, "Compression"), 0, 100).EnabledIf(isOn(down.enable)),
                Slider(s_boost, Str(26929, "Colour boost"), 0, 100).Default(UsualBoost).Then([](FilterPage& own) {
                    own.Change(s_automatic, 0.);
                }),
                Switch("@UseExposureWarning", Str(162054, "Show clipped pixels"))}),
        BalanceLight};
}

BatchOperation MakeSharpness()
{
    return {"Sharpness", "triangle", Str(21029, "The picture couldn't be sharpened."),
        DescribeOperation(Str(10632, "Sharpening"),
            {Slider("@Amount", Str(10653, "Amount"), 3, 300).Default(90),
                Slider("@Radius", Str(10654, "Radius"), 1, 20).Default(2),
                Slider("@Threshold", Str(10655, "Threshold"), 1, 50).Default(1)}),
        Sharpen};
}

BatchOperation MakeNoise()
{
    const FilterRow::Condition hasAmounts = Is("@Option", Surroundings);
    return {"NoiseRemoval", "grid-3x3", Str(21031, "The noise couldn't be reduced."),
        DescribeOperation(Str(10633, "Noise reduction"),
            {Choice("@Option", Str(162040, "Method"),
                 {{Surroundings, Str(162071, "By what looks alike"), "Hybrid"},
                     {Specks, Str(162072, "Single specks"), "Despeckle"},
                     {Square, Str(162073, "Median, square"), "Square"}, {Diagonals, Str(162074, "Median, X"), "X"},
                     {Cross, Str(162075, "Median, plus"), "Plus"}})
                    .Default(Surroundings),
                Slider("@Amount", Str(26737, "Brightness"), 0, 100).Default(25).ShownIf(hasAmounts),
                Slider("@ColorNoiseReduction", Str(26136, "Colour"), 0, 100).Default(50).ShownIf(hasAmounts),
                Stored("@Radius", 0, 1000).Default(15)}),
        RemoveNoise};
}

BatchOperation MakeVignette()
{
    std::vector<FilterChoice> styles;
    for (const VignetteStyle& style : VignetteStyles())
        styles.push_back({int(styles.size()), style.text, style.word});
    FilterDescription page = DescribeOperation(Str(10634, "Vignette"),
        {Choice(s_style, Str(162077, "Outside"), styles).Then([](FilterPage& own) {
             if (const VignetteStyle& style = StyleOf(own.Values()); style.standard)
                 own.Change(s_setting, style.Turned(style.standard));
         }),
            Colour(".Filter", Str(26136, "Colour")).ShownIf(Is(s_style, 0)),
            Control(MakeStyleSetting).ShownIf([](const FilterValues& values) { return StyleOf(values).most > 0; }),
            Stored(s_setting, 0, 1000).Default(200), Slider("@Clear", Str(27068, "Clear area"), 0, 1000).Default(216),
            Slider("@Transition", Str(27069, "Transition"), 0, 1000).Default(200),
            Slider("@Horizontal", Str(26784, "Horizontal"), 0, 1000).Default(500),
            Slider("@Vertical", Str(26785, "Vertical"), 0, 1000).Default(500),
            Choice("@Round", Str(162078, "Shape"),
                {{1, Str(162079, "Round"), "true"}, {0, Str(162080, "Rectangular"), "false"}})
                .Default(1),
            Switch("@ShowOutline", Str(162081, "Show the outline")),
            Hint(Str(162082, "Or click on the middle in the picture."))});
    page.Tool(PickClearCentre);
    return {"Vignette", "vignette", Str(21026, "The vignette couldn't be added."), std::move(page), AddVignette, true};
}
