// Exposure in four ways: by sliders, levels, automatically, and by curves. Only the chosen one counts.
#include "Common/PImage/Filters/Tone/AutoLevels.h"
#include "Common/PImage/Filters/Tone/CCurves.h"
#include "Common/PImage/Filters/Tone/Levels.h"
#include "Common/ZozuDez/Filters/Pages/ToneRows.h"
#include "Products/Mirell/BatchProcess/Operations/Operations.h"

using namespace orv;
using namespace Rows;
using namespace std::string_literals;

namespace {

constexpr auto s_tab = "@CurrentTab", s_gamma = ".Brightness@GammaDouble", s_gammaPlace = ".Brightness@Gamma";
enum Tab { SlidersTab = 11, LevelsTab = 12, AutomaticTab = 13, CurvesTab = 14 };
constexpr int WithColour = 1, OnlyContrast = 2;

const ToneKeys& LevelsKeys()
{
    const auto channel = [](int value, const QString& text, const char* word, ImageHistogram::Channel tones) {
        const std::string place = ".Level.Channels."s + word;
        return ToneKeys::Channel{{value, text, word}, tones, place + "@black", place + "@gamma", place + "@white"};
    };
    static const ToneKeys s_keys{".Level@Channel",
        {channel(4, Str(27211, "Red"), "Red", ImageHistogram::Red),
            channel(5, Str(27212, "Green"), "Green", ImageHistogram::Green),
            channel(6, Str(27213, "Blue"), "Blue", ImageHistogram::Blue),
            channel(3, Str(162053, "Luminance"), "Luminance", ImageHistogram::Luminance)},
        true};
    return s_keys;
}

const ToneKeys& CurvesKeys()
{
    const auto channel = [](int value, const QString& text, const char* word, ImageHistogram::Channel tones) {
        return ToneKeys::Channel{{value, text, word}, tones, {}, {}, {}, ".Curve."s + word + "Curve"};
    };
    static const ToneKeys s_keys{".Curve@Channel",
        {channel(8, Str(27211, "Red"), "Red", ImageHistogram::Red),
            channel(9, Str(27212, "Green"), "Green", ImageHistogram::Green),
            channel(10, Str(27213, "Blue"), "Blue", ImageHistogram::Blue),
            channel(7, Str(28087, "RGB"), "RGB", ImageHistogram::Luminance)}};
    return s_keys;
}

struct Warning {
    int tab;
    const char* key;
};
constexpr Warning s_warnings[]{{SlidersTab, ".Brightness@Warning"}, {LevelsTab, ".Level@Warning"},
    {AutomaticTab, ".AutoExposure@Warning"}, {CurvesTab, ".Curve@Warning"}};

std::vector<FilterRow> WarningRows()
{
    std::vector<FilterRow> rows;
    for (const Warning& warning : s_warnings)
        rows.push_back(Switch(warning.key, Str(162054, "Show clipped pixels"))
                           .ShownIf(Is(s_tab, warning.tab))
                           .Then([key = warning.key](FilterPage& page) { // one switch for all four
                               FilterValues values = page.Edited();
                               for (const Warning& other : s_warnings)
                                   values.Set(other.key, page.Values()[key]);
                               page.Change(values);
                           }));
    return rows;
}

bool ShowsClipping(const BatchOperationCall& call)
{
    const auto found = std::ranges::find(s_warnings, call.values.Int(s_tab), &Warning::tab);
    return call.showsMarks && found != std::end(s_warnings) && call.values[found->key] != 0;
}

CDIBPtr ApplySliders(const BatchOperationCall& call)
{
    const FilterValues& values = call.values;
    return IP_ApplyLevels(call.picture,
        {.m_contrast = values.Int(".Brightness@Contrast"),
            .m_brightness = values.Int(".Brightness@Brightness"),
            .m_exposure = values[".Brightness@Exposure"],
            .m_gamma = values[s_gamma],
            .m_fill = values[".Brightness@FillLight"] / 100},
        call.progress, ShowsClipping(call));
}

CDIBPtr ApplyLevels(const BatchOperationCall& call)
{
    const ToneKeys& keys = LevelsKeys();
    if (&keys.Chosen(call.values) != &keys.channels.back())
        return IP_ApplyLevelsRGB(call.picture, GetColourLevels(call.values, keys), call.progress, ShowsClipping(call));
    const ChannelLevels all = GetLevels(call.values, keys.channels.back());
    return IP_ApplyLevels(call.picture, {.m_black = all.m_black, .m_white = all.m_white, .m_gamma = all.m_gamma},
        call.progress, ShowsClipping(call));
}

CDIBPtr ApplyAutomatic(const BatchOperationCall& call)
{
    const double strength = call.values[".AutoExposure@Strength"] / 50; // -1 to 1
    const double clipped = 0.5 * (strength >= 0 ? std::pow(20, strength) : strength + 1);
    const auto automatic = call.values.Int(".AutoExposure@Option") == WithColour ? IP_AutoLevels : IP_AutoLevelsGray;
    return automatic(call.picture, {clipped, clipped, nullptr, ShowsClipping(call)}, call.progress);
}

CDIBPtr ApplyCurves(const BatchOperationCall& call)
{
    CCurvesParams params;
    const std::array tables{&params.m_redCurve, &params.m_greenCurve, &params.m_blueCurve, &params.m_masterCurve};
    for (size_t i = 0; i < tables.size(); ++i)
        *tables[i]
            = GetCurveTable(call.values, CurvesKeys().channels[i], call.picture->Is16BitPerChannel() ? 65535 : 255);
    params.m_showClipping = ShowsClipping(call);
    return ApplyFilter<CCurves>(call, params);
}

CDIBPtr ChangeExposure(const BatchOperationCall& call)
{
    switch (call.values.Int(s_tab)) {
    case LevelsTab:
        return ApplyLevels(call);
    case AutomaticTab:
        return ApplyAutomatic(call);
    case CurvesTab:
        return ApplyCurves(call);
    default:
        return ApplySliders(call);
    }
}

void UseToneTool(FilterPage& page)
{
    switch (page.Values().Int(s_tab)) {
    case LevelsTab:
        return PickLevels(page, LevelsKeys());
    case CurvesTab:
        return DragCurve(page, CurvesKeys());
    default:
        page.Host().SelectTool(NoTool);
    }
}

} // namespace

BatchOperation MakeExposure()
{
    FilterDescription page = DescribeOperation(Str(10631, "Exposure"),
        Joined({{Choice(s_tab, Str(162032, "Change"),
                    {{SlidersTab, Str(162055, "By hand"), "Brightness"}, {LevelsTab, Str(26631, "Levels"), "Level"},
                        {AutomaticTab, Str(162056, "Automatically"), "Auto Exposure"},
                        {CurvesTab, Str(26790, "Curves"), "Curve"}})
                        .Default(SlidersTab)
                        .Then(UseToneTool)},
            ShownFor(s_tab, SlidersTab,
                {Slider(".Brightness@Exposure", Str(27018, "Exposure"), -3, 3).Decimals(2).Field("", 100),
                    Slider(".Brightness@Contrast", Str(26799, "Contrast"), -100, 100),
                    Slider(".Brightness@FillLight", Str(27216, "Fill light"), -100, 100),
                    Slider(".Brightness@Brightness", Str(26737, "Brightness"), -100, 100),
                    Slider(s_gamma, Str(143086, "Gamma"), 0.1, 10)
                        .Decimals(2)
                        .Default(1)
                        .Logarithmic()
                        .Then([](FilterPage& own) {
                            own.Change(s_gammaPlace, (std::log10(own.Values()[s_gamma]) + 1) * 50);
                        })}),
            {Stored(s_gammaPlace, 0, 100).Default(50)}, ShownFor(s_tab, LevelsTab, LevelsRows(LevelsKeys())),
            ShownFor(s_tab, AutomaticTab,
                {Choice(".AutoExposure@Option", Str(143087, "Corrects"),
                     {{WithColour, Str(143088, "Contrast and colour"), "Auto Contrast and Color"},
                         {OnlyContrast, Str(143089, "Contrast only"), "Auto Contrast"}})
                        .Default(WithColour),
                    Slider(".AutoExposure@Strength", Str(26746, "Strength"), -50, 50)}),
            ShownFor(s_tab, CurvesTab, CurvesRows(CurvesKeys())), WarningRows()}));
    page.Tool(UseToneTool);
    return {"Exposure", "brightness-high", Str(21032, "The exposure couldn't be changed."), std::move(page),
        ChangeExposure};
}
