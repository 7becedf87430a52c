#include "Common/ZozuDez/Layers/Settings/SettingsWindows.h"

#include "Common/PImage/Effects/Colour/CPhotoEffectResourceSource.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int Hundredths = 100;

void BuildExposure(SettingsWindow& window)
{
    constexpr double stepsInStop = 50;
    SliderRow* stops = MakeLiveSlider(window.Session(), u"%1 (%2)"_s.arg(Str(27018, "Exposure"), Str(38261, "EV")),
        {.least = -2, .greatest = 2, .decimals = 2, .increment = 1 / stepsInStop}, [&window](double value) {
            // An arrow key moves by half a step.
            const double steps = value * stepsInStop, before = window.ValueOf(u"Brightness");
            window.ApplyValue(u"Brightness", std::round(steps + std::copysign(.01, steps - before)));
        });
    window.OnShow([&window, stops] { ShowValue(*stops, window.ValueOf(u"Brightness") / stepsInStop); });
    window.Add(stops);
    window.AddSlider({u"Contrast", TextId(26799, "Contrast"), -100, 100});
}

void AddChoice(SettingsWindow& window, QStringView key, const QString& label, const QStringList& entries)
{
    auto* choice = new QComboBox;
    choice->setAccessibleName(label);
    choice->addItems(entries);
    choice->setMaxVisibleItems(int(entries.size()));
    QObject::connect(
        choice, &QComboBox::activated, &window, [&window, key](int entry) { window.ApplyValue(key, entry); });
    window.OnShow([&window, choice, key] { choice->setCurrentIndex(int(window.ValueOf(key))); });
    window.Add(MakeLabelledRow(label, {choice}));
}

void BuildBlur(SettingsWindow& window)
{
    AddChoice(window, u"blurType", Str(146022, "Kind"), {Str(26607, "Gaussian blur"), Str(26277, "Directional blur")});
    window.AddSlider({u"Radius", TextId(26746, "Strength"), 1, 100});
    SliderRow* angle = window.AddSlider({u"Angle", TextId(26782, "Angle"), 0, 360});
    window.OnShow([&window, angle] { angle->setVisible(window.ValueOf(u"blurType") != 0); });
}

void BuildPhotoEffect(SettingsWindow& window)
{
    QStringList names;
    for (int index = 0; index < CPhotoEffectResourceSource::Count; ++index)
        names << CPhotoEffectResourceSource::GetEntry(index).displayName;
    AddChoice(window, u"PhotoEffectName", Str(146023, "Look"), names);
}

void AddEdgeSwitch(SettingsWindow& window)
{
    constexpr QStringView key = u"EnhancedEdgeProcessing";
    auto* box = new QCheckBox(Str(25594, "Keep edges clear"));
    QObject::connect(box, &QCheckBox::clicked, &window, [&window, key](bool isOn) {
        window.ApplyValue(key, isOn);
        window.EndEdit();
    });
    window.OnShow([&window, box, key] { box->setChecked(window.ValueOf(key) != 0); });
    window.Add(box, Look::Step);
}

void BuildSplitTone(SettingsWindow& window)
{
    const auto addPair = [&window](const SliderField& saturation, const SliderField& hue) {
        window.AddSlider(saturation);
        SliderRow* row = window.AddSlider(hue);
        window.OnShow([&window, row, key = saturation.key] { row->setEnabled(window.ValueOf(key) > 0); });
    };
    addPair({u"HighlightsSaturation", TextId(28222, "Highlights saturation"), 0, 100},
        {u"HighlightsHue", TextId(28221, "Highlights hue"), 0, 360, 1, TrackGradient::Hue});
    addPair({u"ShadowsSaturation", TextId(28224, "Shadows saturation"), 0, 100},
        {u"ShadowsHue", TextId(28223, "Shadows hue"), 0, 360, 1, TrackGradient::Hue});
    window.AddSlider({u"Balance", TextId(27554, "Balance"), -50, 50});
    for (SliderRow* row : window.findChildren<SliderRow*>())
        row->SetCaptionWidth(132);
}

// A layer of an older method gets the best one with its first change; three sliders belong to that alone.
void BuildDenoise(SettingsWindow& window)
{
    const double best = CAdjustmentLayerDenoiseSettings().m_method;
    const auto addOfBest = [&](const SliderField& field) {
        SliderRow* row = window.AddSlider(field);
        window.OnShow([&window, row, best] { row->setEnabled(window.ValueOf(u"Method") >= best); });
    };
    window.AddSlider({u"LumaAmount", TextId(25693, "Luminance"), 0, 100, Hundredths});
    addOfBest({u"LumaStrength", TextId(30894, "Strength"), 0, 100, Hundredths});
    window.AddSlider({u"ColorAmount", TextId(25696, "Colour"), 0, 100, Hundredths});
    addOfBest({u"TonalRange", TextId(25695, "Tonal range"), 0, 100, Hundredths});
    addOfBest({u"TonalFrequency", TextId(25697, "Frequency range"), 0, 100, Hundredths});
    for (SliderRow* row : window.findChildren<SliderRow*>())
        row->SetCaptionWidth(112);
    window.OnEveryChange([best](CAdjustmentLayerSettings& settings) { settings.SetValue(u"Method", best); });
}

struct WindowOfKind {
    AdjustmentType type;
    std::vector<SliderField> sliders;
    void (*build)(SettingsWindow&) = nullptr; // what follows them
};

std::span<const WindowOfKind> GetWindows()
{
    using enum AdjustmentType;
    constexpr SliderField hue{u"Hue", TextId(26795, "Hue"), -100, 100},
        saturation{u"Saturation", TextId(26796, "Saturation"), -100, 100},
        lightness{u"Lightness", TextId(26797, "Lightness"), -100, 100},
        strength{u"Strength", TextId(26746, "Strength"), 1, 100};
    static const WindowOfKind s_windows[] = {
        {Exposure, {}, BuildExposure},
        {Blur, {}, BuildBlur},
        {Saturation, {{u"Saturation", TextId(894, "Saturation"), 0, 100}}},
        {Posterize, {{u"Levels", TextId(26727, "Levels"), 2, 50}}},
        {Curves, {}, BuildCurves},
        {Invert, {}, [](SettingsWindow& window) { window.Add(Note(Str(405, "This adjustment has no settings."))); }},
        {DirectionalBlur, {strength, {u"Angle", TextId(26782, "Angle"), 0, 360}}},
        {AddSolidColor, {}, BuildSolidColour},
        {BlackAndWhite,
            {{u"Red", TextId(26697, "Red"), 1, 100}, {u"Green", TextId(26698, "Green"), 1, 100},
                {u"Blue", TextId(26699, "Blue"), 1, 100}, {u"Brightness", TextId(26737, "Brightness"), -100, 100}}},
        {Threshold, {{u"Threshold", TextId(26725, "Threshold"), 0, 100}}},
        {HSL, {hue, saturation, lightness}},
        {RGB,
            {{u"Red", TextId(26697, "Red"), -100, 100, 1, TrackGradient::Red},
                {u"Green", TextId(26698, "Green"), -100, 100, 1, TrackGradient::Green},
                {u"Blue", TextId(26699, "Blue"), -100, 100, 1, TrackGradient::Blue}}},
        {Clarity,
            {{u"Clarity", TextId(27596, "Clarity"), -100, 100}, {u"Orton", TextId(27526, "Soft glow"), 0, 100},
                {u"SoftLight", TextId(26299, "Soft light"), 0, 100},
                {u"TonalWidth", TextId(26300, "Tonal width"), 0, 100}, {u"Radius", TextId(26724, "Radius"), 0, 100}},
            AddEdgeSwitch},
        {Levels, {}, BuildLevels},
        {Vignette,
            {strength, {u"Distance", TextId(26905, "Distance"), 1, 100}, {u"Shape", TextId(403, "Shape"), 1, 100}}},
        {Sharpen,
            {strength, {u"Radius", TextId(26724, "Radius"), 1, 20}, {u"Detail", TextId(26819, "Detail"), 1, 100},
                {u"Threshold", TextId(26725, "Threshold"), 1, 100}}},
        {ColorBalance, {hue, saturation, lightness}},
        {Vibrance, {{u"Vibrance", TextId(26135, "Vibrance"), -100, 100}, saturation, hue, lightness}},
        {AdvancedColor, {{u"Vibrance", TextId(26135, "Vibrance"), -100, 100}}, BuildAdvancedColour},
        {LCE,
            {{u"Brightening", TextId(26996, "Brightening"), 0, 100, Hundredths},
                {u"Darkening", TextId(26997, "Darkening"), 0, 100, Hundredths}}},
        {GradientMap, {}, BuildGradientMap},
        {SkinTune,
            {{u"Smoothing", TextId(26302, "Smoothing"), 0, 100, Hundredths},
                {u"Glow", TextId(26303, "Glow"), 0, 100, Hundredths},
                {u"Radius", TextId(26724, "Radius"), 0, 100, Hundredths}}},
        {PhotoEffect, {}, BuildPhotoEffect},
        {WhiteBalance,
            {{u"TemperatureOffset", TextId(26998, "Temperature"), -100, 100, Hundredths, TrackGradient::BlueToYellow},
                {u"TintOffset", TextId(26990, "Tint"), -100, 100, Hundredths, TrackGradient::GreenToMagenta}},
            BuildWhiteBalance},
        {Dehaze, {{u"Amount", TextId(26723, "Amount"), 0, 100, Hundredths}}},
        {Denoise, {}, BuildDenoise},
        {LowLight, {}, BuildLowLight},
        {SplitTone, {}, BuildSplitTone},
        {ColorLUT, {}, BuildColourTable},
    };
    return s_windows;
}

} // namespace

SettingsWindow* MakeSettingsWindow(CEditMgr& session, AdjustmentType type)
{
    const auto kind = std::ranges::find(GetWindows(), type, &WindowOfKind::type);
    if (kind == GetWindows().end())
        return nullptr;
    auto* window = new SettingsWindow(session, type);
    for (const SliderField& field : kind->sliders)
        window->AddSlider(field);
    if (kind->build)
        kind->build(*window);
    return window;
}

int ToneOf(const QColor& colour, AdjustmentChannel channel)
{
    const int luma = (30 * colour.red() + 59 * colour.green() + 11 * colour.blue()) / 100;
    return std::array{colour.red(), colour.blue(), colour.green(), luma}[channel];
}

} // namespace orv
