// White balance, hues, black and white, wheels and colour tables.
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Colour/CAdvancedColorProcessor.h"
#include "Common/PImage/Colour/CAdvancedColorProcessorParams.h"
#include "Common/PImage/Colour/CColorTemperatureConverter.h"
#include "Common/PImage/Colour/RecentLUTs.h"
#include "Common/PImage/Filters/Colour/CAutoColor.h"
#include "Common/PImage/Filters/Colour/CColorCast.h"
#include "Common/PImage/Filters/Colour/CColorCube.h"
#include "Common/PImage/Filters/Colour/CRGB.h"
#include "Common/PImage/Filters/Colour/CRGBAndHSL.h"
#include "Common/PImage/Filters/Colour/CSplitTone.h"
#include "Common/PImage/Filters/Colour/CVibrance.h"
#include "Common/PImage/Filters/Colour/CWhiteBalanceTintTemp.h"
#include "Common/PImage/Filters/FilterField.h"
#include "Common/PImage/Filters/Looks/EffectFilters.h"
#include "Common/PImage/Filters/Params/AdjustParams.h"
#include "Common/ThemeLib/Controls/CMirellFancySlider.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/Presets/CManageLUTsDlg.h"
#include "Common/UIControls/Presets/LUTFileDialogs.h"
#include "Common/UIControls/Wheels/CColorWheelControl.h"
#include "Common/UIControls/Wheels/CColorWheelSelection.h"
#include "Common/UIControls/Wheels/CToneWheel.h"
#include "Common/UIControls/Wheels/CToneWheelControl.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/FilterRow.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"
#include "Common/ZozuDez/Filters/Pages/PageWork.h"
#include "Common/ZozuDez/Session/Filtering/FilterRun.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectTool.h"
#include "Common/ZozuDez/View/Pickers/CDragTool.h"
#include "Common/ZozuDez/View/Pickers/ColourBands.h"

#include <QDateTime>
#include <QFileInfo>
#include <QListWidget>
#include <QListWidgetItem>
#include <QPalette>
#include <QPointer>
#include <QSignalBlocker>
#include <QThreadPool>
#include <QToolButton>
#include <QVBoxLayout>

#include <numbers>

namespace orv {

using namespace Rows;
using namespace Qt::StringLiterals;

namespace {

using Page = CSliderTabFilterPage;
constexpr int BandCount = 8;

FilterDescription& AddColourPage(
    FilterDescriptions& pages, int number, const char* name, const QString& title, const char* sheet = "COLOR")
{
    FilterDescription& page = pages.Add(sheet, number, name, title).ByPixel();
    page.info.needsColour = true;
    return page;
}

CDIBPtr RunProcessor(const FilterCall& call, const CAdvancedColorProcessorParams& colours)
{
    const CAdvancedColorProcessor processor(colours);
    auto params = call.Make<CColorCubeParams>();
    params.m_pCube = &processor;
    return CColorCube().Apply(call.source, params);
}

FilterRow RedRow(const char* key)
{
    return Slider(key, Str(27211, "Red"), -100, 100).Track(TrackGradient::Red);
}

FilterRow GreenRow(const char* key)
{
    return Slider(key, Str(27212, "Green"), -100, 100).Track(TrackGradient::Green);
}

FilterRow BlueRow(const char* key)
{
    return Slider(key, Str(27213, "Blue"), -100, 100).Track(TrackGradient::Blue);
}

// White balance

FilterValues Neutralising(std::array<float, 3> colour)
{
    const auto [temperature, tint] = FindNeutralBalance(colour);
    return {{"Temperature", temperature}, {"Tint", tint}, {"Strength", 100}};
}

void DescribeBalance(FilterDescriptions& pages)
{
    AddColourPage(pages, 26, "ColorTemperature", Str(8243, "White balance"))
        .Runs(KindOf<CWhiteBalanceTintTemp, CWhiteBalanceTintTempParams>())
        .Preset(Str(26686, "Cooler"), {{"Temperature", -20}, {"Tint", 50}})
        .Tool([](Page& page) {
            PickColour(
                page,
                [&page](const QColor& grey) {
                    page.Change(Neutralising({grey.redF(), grey.greenF(), grey.blueF()}));
                },
                CColorSelectTool::GreyPoint);
        })
        .With({Slider("Temperature", Str(26998, "Temperature"), -100, 100)
                   .Field("Temp", 0.01)
                   .Track(TrackGradient::BlueToYellow),
            Slider("Tint", Str(26990, "Tint"), -100, 100).Field(nullptr, 0.01).Track(TrackGradient::GreenToMagenta),
            Slider("Strength", Str(28105, "Strength"), 0, 100).Field(nullptr, 0.01).Default(100), Stored("Auto", 0, 1),
            Button(Str(27288, "Automatic"),
                [](Page& page) {
                    if (const auto light = EstimateWhiteBalance(page.Pictures().GetSourceThumbnail(SampleSide)))
                        page.TakeFound(Neutralising({light->red, light->green, light->blue}));
                }),
            Hint(Str(143007, "Click something in the picture that should be grey or white."))})
        .hasEffect
        = IsSet({"Temperature", "Tint"});

    AddColourPage(pages, 24, "ColorCast", Str(26636, "Colour cast"))
        .Runs(KindOf<CColorCast, CColorCastParams>())
        .Tool([](Page& page) {
            PickColour(page, [&page](const QColor& cast) { page.Change(page.Edited().SetColour("CastColor", cast)); });
        })
        .With({Colour("CastColor", Str(26136, "Colour")).Default(0xFFFFFF),
            Slider("Strength", Str(28105, "Strength"), 0, 100).Default(50),
            Hint(Str(143007, "Click something in the picture that should be grey or white."))});

    FilterDescription& automatic
        = AddColourPage(pages, 25, "ColorAuto", Str(26637, "Auto colour"))
              .Runs(KindOf<CAutoColor, CAutoColorParams>(
                  [](CAutoColorParams& params, const FilterCall&) { params.m_highStrength = params.m_lowStrength; }))
              .Preset(Str(26676, "Strong"), {{"Strength", 80}})
              .Preset(Str(26677, "Light"), {{"Strength", 20}})
              .With({Slider("Strength", Str(28105, "Strength"), 0, 400).Field("LowStrength", 0.01).Default(20)});
    automatic.reach = FilterReach::WholePicture;
}

// The eight bands of hue

// A track shows what becomes of its band at either end.
void AddBands(FilterDescription& page, const char* key, const FilterRow::Condition& shownIf)
{
    constexpr std::array<float, BandCount> hueDegrees{0, 23.5, 63.5, 111.5, 169, 215, 270, 303.5};
    const std::string_view set = key;
    for (int band = 0; const float hue : hueDegrees) {
        FilterRow row = Slider(Numbered(key, band), Str(TextId(27622, "Red") + band), -100, 100).ShownIf(shownIf);
        for (const float end : {-1.F, 0.F, 1.F})
            row.trackColours.push_back(
                QColor::fromHslF(std::fmod(hue + 360 + (set == "Hue" ? 40 * end : 0), 360.F) / 360,
                    set == "Saturation" ? 0.4F + 0.4F * end : 0.6F, set == "Brightness" ? 0.5F + 0.3F * end : 0.5F));
        page.With({row});
        ++band;
    }
}

std::array<float, BandCount> BandsOf(const FilterValues& values, const char* key, float factor = 0.01F)
{
    std::array<float, BandCount> bands{};
    for (int band = 0; float& value : bands)
        value = float(values[Numbered(key, band++)]) * factor;
    return bands;
}

// Dragging up and down on a colour moves its bands of the set that is shown.
FilterRow::Action DragBands(std::vector<const char*> sets)
{
    return [sets](Page& page) {
        auto* tool = page.UseTool<CDragTool>(DragTool);
        if (!tool)
            return;
        tool->SetCursor(Qt::SizeVerCursor);
        tool->Sampler().source = page.Pictures().GetSourceImage();
        QObject::connect(tool, &CDragTool::Reported, &page,
            [&page, tool, sets, before = FilterValues()](const DragToolEvent& event) mutable {
                if (event.kind == DragToolEvent::DragStarted)
                    before = page.Edited();
                const QColor colour = event.kind == DragToolEvent::DragMoved ? tool->SampleAt(event.start) : QColor();
                if (!colour.isValid())
                    return;
                const HueSegment hue = FindHueSegment(ColorToHueTurns(colour));
                FilterValues values = before;
                for (const auto& [band, weight] : {std::pair(hue.bandA, hue.weightA), {hue.bandB, hue.weightB}})
                    if (const std::string key = Numbered(sets.at(size_t(before.Int("Shown"))), band); band >= 0)
                        values.Set(key, before[key] + (event.start.y() - event.current.y()) * weight);
                page.Change(values);
            });
    };
}

CDIBPtr RenderAdvanced(const FilterCall& call)
{
    const FilterValues& values = call.values;
    CAdvancedColorProcessorParams colours;
    colours.GlobalVibrance = float(values["Vibrance"] / 100);
    colours.GlobalSaturation = float(values["Saturation"] / 100);
    colours.HueRotation = float(values["Color shift"] / 100);
    colours.SaturationSliders = BandsOf(values, "Saturation");
    colours.BrightnessSliders = BandsOf(values, "Brightness");
    colours.HueSliders = BandsOf(values, "Hue");
    colours.ContrastSliders = BandsOf(values, "Contrast");
    colours.BalanceSliders = BandsOf(values, "Balance", -0.01F);
    const CDIBPtr result = RunProcessor(call, colours);
    if (!IsSet({"Red", "Green", "Blue", "Hue", "Lightness"})(values))
        return result;
    auto rest = call.Make<CRGBAndHSLParams>();
    for (const FilterField& field : rest.Fields())
        field.SetNumber(values[field.Key()]);
    return CRGBAndHSL().Apply(result, rest);
}

CDIBPtr RenderBlackAndWhite(const FilterCall& call)
{
    const FilterValues& values = call.values;
    CAdvancedColorProcessorParams colours;
    colours.Mode = ColorMode::BlackAndWhite;
    colours.MixRed = values.Int("Red");
    colours.MixGreen = values.Int("Green");
    colours.MixBlue = values.Int("Blue");
    colours.MixBrightness = values.Int("Brightness");
    colours.TintAmount = float(values["TintAmount"] / 100);
    colours.TintHue = float(values["TintHue"]);
    colours.BrightnessSliders = BandsOf(values, "Brightness");
    colours.ContrastSliders = BandsOf(values, "Contrast");
    colours.BalanceSliders = BandsOf(values, "Balance", -0.01F);
    return RunProcessor(call, colours);
}

void DescribeBands(FilterDescriptions& pages)
{
    const FilterRow hint = Hint(Str(143008, "Drag up or down on a colour in the picture to change it."));
    const std::vector sets{"Saturation", "Brightness", "Hue", "Contrast", "Balance"};
    FilterDescription& advanced
        = AddColourPage(pages, 28, "Advanced Color - Standard", Str(26218, "Advanced colour"), "ADVANCEDCOLOR")
              .Tool(DragBands(sets))
              .With({Group(Str(143009, "Single colours")),
                  Options("Shown", Str(143010, "Change"),
                      {Str(8165, "Saturation"), Str(26139, "Brightness"), Str(28088, "Hue"), Str(26799, "Contrast"),
                          Str(26369, "Contrast balance")})});
    for (int index = 0; const char* set : sets)
        AddBands(advanced, set, Is("Shown", index++));
    advanced.With({hint, Group(Str(143011, "All colours")), Slider("Vibrance", Str(8233, "Vibrance"), -100, 100),
        Slider("Saturation", Str(8165, "Saturation"), -100, 100),
        Slider("Color shift", Str(143012, "Colour shift"), -100, 100), Slider("Hue", Str(28088, "Hue"), -100, 100),
        Slider("Lightness", Str(26797, "Lightness"), -100, 100), RedRow("Red"), GreenRow("Green"), BlueRow("Blue")});
    advanced.render = RenderAdvanced;
    // Which set is shown changes no pixel, and a balance none without contrast.
    std::vector<std::string> acting{
        "Vibrance", "Saturation", "Color shift", "Hue", "Lightness", "Red", "Green", "Blue"};
    for (const char* set : {"Saturation", "Brightness", "Hue", "Contrast"})
        for (int band = 0; band < BandCount; ++band)
            acting.push_back(Numbered(set, band));
    advanced.hasEffect = IsSet(acting);

    const std::vector greySets{"Brightness", "Contrast", "Balance"};
    FilterDescription& grey
        = AddColourPage(pages, 27, "BlackAndWhite", Str(8227, "Black and white"))
              .Tool(DragBands(greySets))
              .Preset(Str(143013, "Red filter"), {{"Red", 75}, {"Green", 25}, {"Blue", 0}})
              .Preset(Str(143014, "Sepia"), {{"TintAmount", 30}, {"TintHue", 35}})
              .With({Group(Str(143009, "Single colours")),
                  Options("Shown", Str(143010, "Change"),
                      {Str(26139, "Brightness"), Str(26799, "Contrast"), Str(26369, "Contrast balance")})});
    for (int index = 0; const char* set : greySets)
        AddBands(grey, set, Is("Shown", index++));
    grey.With({hint, Group(Str(26326, "Colour mixer")),
        Slider("Red", Str(27211, "Red"), 0, 200).Default(30).Track(TrackGradient::Red),
        Slider("Green", Str(27212, "Green"), 0, 200).Default(59).Track(TrackGradient::Green),
        Slider("Blue", Str(27213, "Blue"), 0, 200).Default(11).Track(TrackGradient::Blue),
        Slider("Brightness", Str(26139, "Brightness"), -100, 100), Group(Str(27412, "Toning")),
        Slider("TintAmount", Str(26723, "Amount"), 0, 100),
        Slider("TintHue", Str(28088, "Hue"), 0, 360).Track(TrackGradient::Hue).EnabledIf(IsSet({"TintAmount"}))});
    grey.render = RenderBlackAndWhite;
    grey.hasEffect = [](const FilterValues&) { return true; };
}

CDIBPtr RenderHues(const FilterCall& call)
{
    auto params = call.Make<CVibranceParams>();
    params.m_strength = call.values.Int("Vibrance");
    params.m_saturationCurve.assign(params.HueSteps, call.values.Int("Saturation"));
    params.m_hueCurve.assign(params.HueSteps, call.values.Int("Hue") * 128 / 100);
    params.m_lightnessCurve.assign(params.HueSteps, call.values.Int("Lightness"));
    return CVibrance().Apply(call.source, params);
}

// Wheels

constexpr int MostRanges = CColorWheelSelection::MaxCount;
using Range = ColorWheelSelection;
constexpr std::pair<const char*, float Range::*> RangeBounds[]{{"WheelHueLow ", &Range::HueRangeX},
    {"WheelHueHigh ", &Range::HueRangeY}, {"SatRangeLow ", &Range::SatRangeLow},
    {"SatRangeHigh ", &Range::SatRangeHigh}};
constexpr struct {
    const char* key;
    int Range::*member;
    int label, least;
} RangeAmounts[]{{"WheelSmoothness ", &Range::Smoothness, TextId(143015, "Smoothness"), 0},
    {"SaturationWheel ", &Range::Saturation, TextId(8165, "Saturation"), -100},
    {"HueWheel ", &Range::Hue, TextId(28088, "Hue"), -100},
    {"BrightnessWheel ", &Range::Brightness, TextId(26139, "Brightness"), -100},
    {"ContrastWheel ", &Range::Contrast, TextId(26799, "Contrast"), -100},
    {"ContrastBalanceWheel ", &Range::ContrastBalance, TextId(27554, "Balance"), -100}};

std::vector<Range> RangesOf(const FilterValues& values)
{
    std::vector<Range> ranges(size_t(values.Int("NumWheels")));
    for (int index = 0; Range & range : ranges) {
        for (const auto& [key, member] : RangeBounds)
            range.*member = float(values[Numbered(key, index)]);
        for (const auto& amount : RangeAmounts)
            range.*amount.member = values.Int(Numbered(amount.key, index));
        ++index;
    }
    return ranges;
}

FilterValues ValuesOf(const std::vector<Range>& ranges)
{
    FilterValues values{{"NumWheels", ranges.size()}};
    for (int index = 0; const Range& range : ranges) {
        for (const auto& [key, member] : RangeBounds)
            values.Set(Numbered(key, index), double(range.*member));
        for (const auto& amount : RangeAmounts)
            values.Set(Numbered(amount.key, index), double(range.*amount.member));
        ++index;
    }
    return values;
}

QWidget* MakeColourWheel(Page& page)
{
    using Line = CMirellSpinControlAndSlider;
    auto* box = new QWidget;
    auto* column = new QVBoxLayout(box);
    column->setContentsMargins({});
    column->setSpacing(0);
    auto* wheel = new CColorWheelControl;
    column->addWidget(wheel);
    QToolButton* mask = IconButton(u"eye"_s, Str(150125, "Hold to see what the range covers"));
    column->addWidget(mask, 0, Qt::AlignRight);
    const auto showMask = [&page, wheel, mask] {
        page.Change("ShownRange", mask->isDown() ? wheel->Strip()->GetActivePosition() + 1.0 : 0.0);
    };
    QObject::connect(mask, &QToolButton::pressed, &page, showMask);
    QObject::connect(mask, &QToolButton::released, &page, showMask);
    const auto store = [&page, wheel] { page.Change(ValuesOf(wheel->Store())); };
    QObject::connect(wheel, &CColorWheelControl::Changed, &page, store);
    // Loading forgets which range is active, and those that are switched off.
    page.Follow(wheel, [&page, wheel] {
        const FilterValues own = ValuesOf(wheel->Store()).Set("ShownRange", page.Values()["ShownRange"]);
        if (page.Description().Tame(own) != page.Values())
            wheel->Load(RangesOf(page.Values()));
    });
    for (const auto& amount : RangeAmounts) {
        auto* line = new Line(Str(amount.label), {double(amount.least), 100, double(Range().*amount.member)});
        column->addWidget(line);
        for (const auto signal : {&Line::ValueChanging, &Line::ValueChanged})
            QObject::connect(line, signal, &page, [wheel, store, member = amount.member](double value) {
                Range active = wheel->GetActive();
                active.*member = int(value);
                wheel->SetActive(active);
                store();
            });
        const auto show = [wheel, line, member = amount.member] {
            line->setEnabled(member != &Range::ContrastBalance || wheel->GetActive().Contrast != 0);
            if (line->GetValue() != wheel->GetActive().*member)
                line->SetValue(wheel->GetActive().*member);
        };
        QObject::connect(wheel, &CColorWheelControl::ActiveChanged, line, show);
        page.Follow(line, show);
    }
    return box;
}

const std::array<std::string, 3> ToneZones{"Shadows", "Midtones", "Highlights"};
constexpr double Turn = 2 * std::numbers::pi;

QWidget* MakeToneWheels(Page& page)
{
    auto* wheels = new CToneWheelControl;
    page.Follow(wheels, [&page, wheels] {
        CToneWheelControl::Tones tones;
        for (size_t i = 0; const std::string& zone : ToneZones)
            tones[i++]
                = {page.Values()[zone + "Hue"] / Turn, page.Values()[zone + "Sat"], page.Values()[zone + "Light"]};
        wheels->SetTones(tones);
    });
    QObject::connect(wheels, &CToneWheelControl::Changed, &page, [&page, wheels](CToneWheelControl::Range range) {
        const WheelTone tone = wheels->GetTones()[range];
        const std::string& zone = ToneZones[range];
        page.Change(page.Edited()
                        .Set(zone + "Hue", tone.hue * Turn)
                        .Set(zone + "Sat", tone.strength)
                        .Set(zone + "Light", tone.brightness));
    });
    return wheels;
}

void DescribeWheels(FilterDescriptions& pages)
{
    const auto wheelOf = [](Page& page) { return page.findChild<CColorWheelControl*>()->Wheel(); };
    FilterDescription& hues
        = AddColourPage(pages, 29, "Color wheel", Str(26390, "Colour wheel"))
              .Tool([=](Page& page) {
                  PickColour(
                      page, [=, &page](const QColor& colour) { wheelOf(page)->SetHueCentre(ColorToHueTurns(colour)); });
              })
              .With({Control(MakeColourWheel),
                  Button(Str(143220, "Opposite colours"), [=](Page& page) { wheelOf(page)->InvertHueRange(); }),
                  Hint(Str(143016, "Click a colour in the picture to choose its range.")),
                  Stored("NumWheels", 0, MostRanges).Default(1), Stored("ShownRange", 0, MostRanges)});
    for (int index = 0; index < MostRanges; ++index) {
        for (const auto& [key, member] : RangeBounds)
            hues.With({Stored(Numbered(key, index), 0, 2, 6).Default(Range().*member)});
        for (const auto& amount : RangeAmounts)
            hues.With({Stored(Numbered(amount.key, index), amount.least, 100).Default(Range().*amount.member)});
    }
    hues.hasEffect = [](const FilterValues& values) {
        return values["ShownRange"] != 0 || !std::ranges::all_of(RangesOf(values), &Range::IsNeutral);
    };
    hues.render = [](const FilterCall& call) {
        CAdvancedColorProcessorParams colours;
        colours.Selections = RangesOf(call.values);
        colours.SelectedIndex = call.values.Int("ShownRange") - 1;
        colours.ShowSelectionMask = call.info.isPreview && colours.SelectedIndex >= 0;
        return RunProcessor(call, colours);
    };

    FilterDescription& tones
        = AddColourPage(pages, 31, "Tone wheels", Str(26397, "Tone wheels")).Hidden().With({Control(MakeToneWheels)});
    for (const std::string& zone : ToneZones)
        tones.With({Stored(zone + "Hue", 0, Turn, 6), Stored(zone + "Sat", 0, 1, 6),
            Stored(zone + "Light", 0, 1, 6).Default(0.5)});
    tones.render = [](const FilterCall& call) {
        CAdvancedColorProcessorParams colours;
        for (size_t i = 0; ToneWheelZone * wheel : {&colours.Shadows, &colours.Midtones, &colours.Highlights}) {
            const std::string& zone = ToneZones[i++];
            *wheel = {float(call.values[zone + "Hue"] / Turn * 360), float(call.values[zone + "Sat"]),
                float(call.values[zone + "Light"])};
        }
        return RunProcessor(call, colours);
    };
}

// Colour tables. The table itself is among the values: what was recorded needs no file.

void UseTable(Page& page, const QString& path)
{
    bool forget = false;
    if (const auto table = LoadLUTFile(&page, path, &forget)) {
        AddRecentLUT({QFileInfo(path).completeBaseName(), path, QDateTime::currentSecsSinceEpoch()});
        page.Change(FilterValues{{"Size", table->size}}
                        .Set("Title", path)
                        .Set("Data", QList<double>(table->values.begin(), table->values.end())));
        return;
    }
    if (forget) {
        RecentLUTList list = ReadRecentLUTs();
        std::erase_if(list.entries, [&](const RecentLUTInfo& entry) { return entry.filename == path; });
        WriteRecentLUTs({list.entries});
    }
    page.Change(page.Values()); // the list shows the old one again
}

// They can still be chosen: the message then offers to take them off the list.
void GreyOutMissing(QListWidget* list)
{
    QStringList paths;
    for (int row = 0; row < list->count(); ++row)
        paths << list->item(row)->toolTip();
    QThreadPool::globalInstance()->start([list = QPointer(list), paths]() mutable {
        paths.removeIf([](const QString& path) { return QFileInfo::exists(path); });
        QMetaObject::invokeMethod(qApp, [list, paths] {
            for (int row = 0; list && row < list->count(); ++row)
                if (QListWidgetItem* item = list->item(row); paths.contains(item->toolTip()))
                    item->setForeground(list->palette().brush(QPalette::Disabled, QPalette::Text));
        });
    });
}

QWidget* MakeTableList(Page& page)
{
    auto* list = new QListWidget;
    list->setAccessibleName(Str(143004, "Colour table"));
    list->setSortingEnabled(true);
    list->setFixedHeight(Look::ForText(180));
    page.Follow(list, [&page, list] {
        const QSignalBlocker quiet(list);
        list->clear();
        for (const RecentLUTInfo& entry : ReadRecentLUTs().entries) {
            auto* item = new QListWidgetItem(entry.label);
            item->setToolTip(entry.filename);
            list->addItem(item);
            if (entry.filename == page.Values().Text("Title"))
                list->setCurrentItem(item);
        }
        list->setVisible(list->count() > 0);
        GreyOutMissing(list);
    });
    QObject::connect(
        list, &QListWidget::itemSelectionChanged, &page,
        [&page, list] {
            if (const QListWidgetItem* item = list->currentItem();
                item && item->toolTip() != page.Values().Text("Title"))
                UseTable(page, item->toolTip());
        },
        Qt::QueuedConnection);
    return list;
}

void AddTables(Page& page)
{
    const QStringList paths = BrowseForFiles(&page,
        {.title = Str(143017, "Add colour tables"),
            .kinds = Str(143018, "Colour tables") + u" (*.cube *.3dl *.CUBE *.3DL)"_s,
            .folder = FindLUTFolder()});
    for (const QString& path : paths)
        AddRecentLUT({QFileInfo(path).completeBaseName(), path, QDateTime::currentSecsSinceEpoch()});
    if (!paths.isEmpty())
        UseTable(page, paths.first());
}

void ForgetTables(Page& page)
{
    const QString used = page.Values().Text("Title");
    if (CManageLUTsDlg::Run(&page, used).contains(used))
        page.ResetToDefaults();
    else
        page.Change(page.Values()); // the list is read again
}

void SetTable(CColorLUTParams& params, const FilterCall& call)
{
    const QList<double> data = call.values.Numbers("Data");
    params.m_extent0 = params.m_extent1 = params.m_extent2 = call.values.Int("Size");
    params.m_data.assign(data.begin(), data.end());
}

} // namespace

std::pair<int, int> FindNeutralBalance(std::array<float, 3> colour)
{
    std::vector<std::array<float, 3>> tints;
    for (int tint = -100; tint <= 100; ++tint)
        tints.push_back(WhiteBalanceGains(0, float(tint) / 100));
    std::tuple<double, int, int> best{1e9, 0, 0};
    for (int temperature = -100; temperature <= 100; ++temperature) {
        const std::array<float, 3> gains = WhiteBalanceGains(float(temperature) / 100, 0);
        for (int tint = -100; const std::array<float, 3>& tinted : tints) {
            const auto part
                = [&](size_t i) { return std::max(colour[i], 1e-3F) / std::max(gains[i] * tinted[i], 1e-3F); };
            best = std::min(best,
                {std::max({part(0), part(1), part(2)}) / std::min({part(0), part(1), part(2)}), temperature, tint++});
        }
    }
    return {std::get<1>(best), std::get<2>(best)};
}

void DescribeColour(FilterDescriptions& pages)
{
    DescribeBalance(pages);
    DescribeBands(pages);
    DescribeWheels(pages);

    AddColourPage(pages, 22, "ColorHSL", Str(143003, "Hue and saturation"))
        .With({Slider("Vibrance", Str(8233, "Vibrance"), -100, 100),
            Slider("Saturation", Str(8165, "Saturation"), -100, 100),
            Slider("Hue", Str(28088, "Hue"), -100, 100).Track(TrackGradient::Hue),
            Slider("Lightness", Str(26797, "Lightness"), -100, 100).Track(TrackGradient::Grey)})
        .render
        = RenderHues;

    AddColourPage(pages, 23, "ColorRGB", Str(28087, "RGB"))
        .Runs(KindOf<CRGB, CRGBParams>())
        .With({RedRow("RGBPercentRed"), GreenRow("RGBPercentGreen"), BlueRow("RGBPercentBlue")});

    const FilterRow::Condition isToned = IsSet({"HighlightsSaturation", "ShadowsSaturation"});
    AddColourPage(pages, 30, "Split Tone", Str(8200, "Split tone"))
        .Runs(KindOf<CSplitTone, CSplitToningParams>())
        .With({Group(Str(27219, "Highlights")),
            Slider("HighlightsHue", Str(28088, "Hue"), 0, 360)
                .Track(TrackGradient::Hue)
                .EnabledIf(IsSet({"HighlightsSaturation"})),
            Slider("HighlightsSaturation", Str(8165, "Saturation"), 0, 100), Group(Str(27218, "Shadows")),
            Slider("ShadowsHue", Str(28088, "Hue"), 0, 360)
                .Track(TrackGradient::Hue)
                .EnabledIf(IsSet({"ShadowsSaturation"})),
            Slider("ShadowsSaturation", Str(8165, "Saturation"), 0, 100),
            Slider("Balance", Str(27554, "Balance"), -50, 50).Default(0).EnabledIf(isToned)})
        .hasEffect
        = isToned;

    FilterDescription& table
        = AddColourPage(pages, 33, "ColorLUT", Str(143004, "Colour table"), "COLOR_LUT")
              .Runs(KindOf<CColorLUT>(SetTable))
              .With({Hint(Str(143019,
                         "A colour table, or LUT, gives a picture a ready-made look. Add files that end in .cube or "
                         ".3dl.")),
                  Control(MakeTableList), Button(Str(143020, "Add…"), AddTables),
                  Button(Str(143258, "Remove from the list…"), ForgetTables), StoredText("Title"),
                  Stored("Size", 0, 256), StoredList("Data", -1000, 1000)});
    table.info.usesPresets = false;
    table.hasEffect = [](const FilterValues& values) {
        return values.Int("Size") >= 2 && values.Numbers("Data").size() == std::pow(values["Size"], 3) * 3;
    };
}

} // namespace orv
