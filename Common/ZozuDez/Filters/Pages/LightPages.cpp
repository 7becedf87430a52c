// Exposure, levels, curves and dehaze.
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Filters/Colour/CAutoColor.h"
#include "Common/PImage/Filters/Looks/EffectFilters.h"
#include "Common/PImage/Filters/Params/AdjustParams.h"
#include "Common/PImage/Filters/Tone/AutoLevels.h"
#include "Common/PImage/Filters/Tone/CCurves.h"
#include "Common/PImage/Filters/Tone/Levels.h"
#include "Common/PImage/ImageHistogram.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/FilterRow.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"
#include "Common/ZozuDez/Filters/Pages/ToneRows.h"

namespace orv {

using namespace Rows;
using namespace Qt::StringLiterals;

namespace {

using Page = CSliderTabFilterPage;

ImageHistogram SampleHistogram(const Page& page)
{
    return ImageHistogram(page.Pictures().GetSourceThumbnail(2 * SampleSide));
}

void DescribeExposure(FilterDescriptions& pages)
{
    FilterDescription& page
        = pages.Add("EXPOSURE", 2, "ExposureBrightness", Str(8234, "Exposure"))
              .ByPixel()
              .With({Slider("Exposure", Str(8234, "Exposure"), -3, 3).Decimals(2),
                  Slider("Contrast", Str(26799, "Contrast"), -100, 100),
                  Slider("FillLight", Str(27216, "Fill light"), -100, 100).Percent(),
                  Slider("Brightness", Str(26139, "Brightness"), -100, 100),
                  Slider("Gamma", Str(143086, "Gamma"), 0.2, 3).Decimals(2).Default(1), Stored("BlackPoint", 0, 254),
                  Stored("WhitePoint", 1, 255).Default(255), Stored("Auto", 0, 1),
                  Button(Str(27288, "Automatic"), [](Page& own) {
                      own.TakeFound({{"Exposure", EstimateAutoExposure(SampleHistogram(own))}, {"Contrast", 0}});
                  })});
    page.info.hasWarning = true;
    page.render = [](const FilterCall& call) {
        const FilterValues& values = call.values;
        return IP_ApplyLevels(call.source,
            {.m_black = values["BlackPoint"],
                .m_white = values["WhitePoint"],
                .m_contrast = values.Int("Contrast"),
                .m_brightness = values.Int("Brightness"),
                .m_exposure = values["Exposure"],
                .m_gamma = values["Gamma"],
                .m_fill = values["FillLight"] / 100},
            call.info.progress, call.showsClipping);
    };

    FilterDescription& automatic = pages.Add("EXPOSURE", 1, "ExposureAuto", Str(26633, "Auto exposure"))
                                       .Preset(Str(26674, "Natural"), {{"Strength", 40}, {"Levels", 0}})
                                       .With({Choice("Levels", Str(143087, "Corrects"),
                                                  {{1, Str(143088, "Contrast and colour")},
                                                      {0, Str(143089, "Contrast only")}, {2, Str(26136, "Colour")}})
                                                  .Default(1),
                                           Slider("Strength", Str(28105, "Strength"), 1, 100).Default(20)});
    automatic.info.hasWarning = true;
    automatic.render = [](const FilterCall& call) {
        const int strength = call.values.Int("Strength"), method = call.values.Int("Levels");
        if (method == 2) {
            auto params = call.Make<CAutoColorParams>();
            params.m_lowStrength = params.m_highStrength = strength / 100.0;
            params.m_showClipping = call.showsClipping;
            return CAutoColor().Apply(call.source, params);
        }
        const double percent = ExposureClipPercentFromStrength(strength - 51);
        return (method == 1 ? IP_AutoLevels : IP_AutoLevelsGray)(
            call.source, {percent, percent, nullptr, call.showsClipping}, call.info.progress);
    };
}

// The order of stored settings.
const ToneKeys& Tones()
{
    const auto channel = [](int number, const QString& name, ImageHistogram::Channel tones, const char* nodes) {
        return ToneKeys::Channel{{number, name}, tones, Numbered("Black", number), Numbered("Gamma", number),
            Numbered("White", number), nodes};
    };
    static const ToneKeys s_keys{"Channel",
        {channel(0, Str(27211, "Red"), ImageHistogram::Red, "RedNodes"),
            channel(2, Str(27212, "Green"), ImageHistogram::Green, "GreenNodes"),
            channel(1, Str(27213, "Blue"), ImageHistogram::Blue, "BlueNodes"),
            channel(3, Str(28087, "RGB"), ImageHistogram::Luminance, "RGBNodes")}};
    return s_keys;
}

CDIBPtr RenderLevels(const FilterCall& call)
{
    const RgbLevels colours = GetColourLevels(call.values, Tones());
    const ChannelLevels all = GetLevels(call.values, Tones().channels.back());
    const bool hasAll = all != ChannelLevels();
    CDIBPtr result = call.source;
    if (colours != RgbLevels()) // its marks are full and empty channels, which stay so
        result = IP_ApplyLevelsRGB(result, colours, call.info.progress, call.showsClipping);
    if (result && (hasAll || colours == RgbLevels()))
        result = IP_ApplyLevels(result, {.m_black = all.m_black, .m_white = all.m_white, .m_gamma = all.m_gamma},
            call.info.progress, call.showsClipping);
    return result;
}

void DescribeLevels(FilterDescriptions& pages)
{
    FilterDescription& page = pages.Add("EXPOSURE", 3, "ExposureLevels", Str(8229, "Levels")).ByPixel();
    page.rows = LevelsRows(Tones());
    page.Tool([](Page& own) { PickLevels(own, Tones()); });
    page.info.hasWarning = true;
    page.render = RenderLevels;
    page.hasEffect = [](const FilterValues& values) {
        return std::ranges::any_of(
            Tones().channels, [&](const auto& channel) { return GetLevels(values, channel) != ChannelLevels(); });
    };
}

void SetCurveTables(CCurvesParams& params, const FilterCall& call)
{
    const std::array tables{&params.m_redCurve, &params.m_greenCurve, &params.m_blueCurve, &params.m_masterCurve};
    for (size_t i = 0; i < tables.size(); ++i)
        *tables[i] = GetCurveTable(call.values, Tones().channels[i], call.source->Is16BitPerChannel() ? 65535 : 255);
    params.m_showClipping = call.showsClipping;
}

void DescribeCurves(FilterDescriptions& pages)
{
    const auto bent = [](double shadows, double lights) {
        return FilterValues().SetPoints("RGBNodes", {{0, 0}, {0.25, shadows}, {0.75, lights}, {1, 1}});
    };
    FilterDescription& page = pages.Add("EXPOSURE", 4, "Curves", Str(8145, "Curves"))
                                  .ByPixel()
                                  .Runs(KindOf<CCurves>(SetCurveTables))
                                  .Tool([](Page& own) { DragCurve(own, Tones()); })
                                  .Preset(Str(143095, "More contrast"), bent(0.19, 0.81))
                                  .Preset(Str(27170, "Brighten shadows"), bent(0.34, 0.79));
    page.rows = CurvesRows(Tones());
    page.info.hasWarning = true;
    page.hasEffect = [](const FilterValues& values) {
        return std::ranges::any_of(
            Tones().channels, [&](const auto& channel) { return values.Numbers(channel.nodes) != StraightCurve; });
    };
}

} // namespace

void DescribeLight(FilterDescriptions& pages)
{
    DescribeExposure(pages);
    DescribeLevels(pages);
    DescribeCurves(pages);

    FilterDescription& dehaze = pages.Add("DEHAZE", 126, "Dehaze", Str(8244, "Dehaze"))
                                    .Runs(KindOf<CDehaze, CDehazeParams>())
                                    .With({Slider("Amount", Str(28105, "Strength"), 0, 100).Percent()});
    dehaze.command = "LCE";
    dehaze.hasEffect = IsSet({"Amount"});
}

} // namespace orv
