// Exposure, levels, curves and dehaze.
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Filters/Colour/CAutoColor.h"
#include "Common/PImage/Filters/Looks/EffectFilters.h"
#include "Common/PImage/Filters/Params/AdjustParams.h"
#include "Common/PImage/Filters/Tone/AutoLevels.h"
#include "Common/PImage/Filters/Tone/CCurves.h"
#include "Common/PImage/Filters/Tone/Levels.h"
#include "Common/PImage/ImageHistogram.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/CHistogramMarker.h"
#include "Common/UIControls/CurveControl.h"
#include "Common/UIControls/HistogramDisplay.h"
#include "Common/Utils/CurveSpline.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/FilterRow.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectTool.h"
#include "Common/ZozuDez/View/Pickers/CDragTool.h"

#include <QGuiApplication>
#include <QVBoxLayout>

namespace orv {

using namespace Rows;
using namespace Qt::StringLiterals;

namespace {

using Page = CSliderTabFilterPage;

// The order of stored settings.
enum LevelsChannel { Red, Blue, Green, AllChannels };
constexpr std::array ColourChannels{Red, Green, Blue};
constexpr std::array HistogramChannels{
    ImageHistogram::Red, ImageHistogram::Blue, ImageHistogram::Green, ImageHistogram::Luminance};

FilterRow ChannelChoice()
{
    return Choice("Channel", Str(143085, "Channel"),
        {{AllChannels, Str(28087, "RGB")}, {Red, Str(27211, "Red")}, {Green, Str(27212, "Green")},
            {Blue, Str(27213, "Blue")}})
        .Default(AllChannels);
}

ImageHistogram SampleHistogram(const Page& page)
{
    return ImageHistogram(page.Pictures().GetSourceThumbnail(2 * SampleSide));
}

void DescribeExposure(FilterDescriptions& pages)
{
    FilterDescription& page = pages.Add("EXPOSURE", 2, "ExposureBrightness", Str(8234, "Exposure"))
                                  .ByPixel()
                                  .With({Slider("Exposure", Str(8234, "Exposure"), -3, 3).Decimals(2),
                                      Slider("Contrast", Str(26799, "Contrast"), -100, 100),
                                      Slider("FillLight", Str(27216, "Fill light"), -100, 100).Percent(),
                                      Slider("Brightness", Str(26139, "Brightness"), -100, 100),
                                      Slider("Gamma", Str(143086, "Gamma"), 0.2, 3).Decimals(2).Default(1),
                                      Button(Str(27288, "Automatic"), [](Page& own) {
                                          own.Change(own.Edited()
                                                         .Set("Exposure", EstimateAutoExposure(SampleHistogram(own)))
                                                         .Set("Contrast", 0.0));
                                      })});
    page.info.hasWarning = true;
    page.render = [](const FilterCall& call) {
        const FilterValues& values = call.values;
        return IP_ApplyLevels(call.source,
            {.m_contrast = values.Int("Contrast"),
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

// Levels

ChannelLevels LevelsOf(const FilterValues& values, int channel)
{
    const double black = values[Numbered("Black", channel)];
    return {black, std::max(values[Numbered("White", channel)], black + 1), values[Numbered("Gamma", channel)]};
}

void SetLevels(FilterValues& values, int channel, const ChannelLevels& levels)
{
    values.Set(Numbered("Black", channel), levels.m_black)
        .Set(Numbered("White", channel), levels.m_white)
        .Set(Numbered("Gamma", channel), levels.m_gamma);
}

CDIBPtr RenderLevels(const FilterCall& call)
{
    const RgbLevels colours{LevelsOf(call.values, Red), LevelsOf(call.values, Green), LevelsOf(call.values, Blue)};
    const ChannelLevels all = LevelsOf(call.values, AllChannels);
    const bool hasAll = all != ChannelLevels();
    CDIBPtr result = call.source;
    if (colours != RgbLevels())
        result = IP_ApplyLevelsRGB(result, colours, call.info.progress, call.showsClipping && !hasAll);
    if (result && (hasAll || colours == RgbLevels()))
        result = IP_ApplyLevels(result, {.m_black = all.m_black, .m_white = all.m_white, .m_gamma = all.m_gamma},
            call.info.progress, call.showsClipping);
    return result;
}

QWidget* MakeLevelsBar(Page& page)
{
    auto* box = new QWidget;
    auto* tones = new HistogramDisplay;
    auto* markers = new CHistogramMarker;
    tones->setContentsMargins(CHistogramMarker::HistogramMargins);
    markers->setAccessibleName(Str(8229, "Levels"));
    auto* column = new QVBoxLayout(box);
    column->setContentsMargins(0, 6, 0, 6);
    column->setSpacing(0);
    column->addWidget(tones);
    column->addWidget(markers);
    page.FollowPicture(box, [&page, tones] { tones->SetHistogram(SampleHistogram(page)); });
    page.Follow(box, [&page, tones, markers] {
        const int channel = page.Values().Int("Channel");
        const ChannelLevels levels = LevelsOf(page.Values(), channel);
        tones->SetChannels(channel == Red, channel == Green, channel == Blue, channel == AllChannels);
        tones->SetStrip(HistogramChannels.at(size_t(channel)));
        if (!(markers->hasFocus() && QGuiApplication::mouseButtons())) // rounding would push the dragged one about
            markers->SetLevels(int(levels.m_black), int(levels.m_white), levels.m_gamma);
    });
    QObject::connect(
        markers, &CHistogramMarker::MarkerMoved, &page, [&page, markers](CHistogramMarker::Marker marker, int value) {
            const int channel = page.Values().Int("Channel");
            if (marker == CHistogramMarker::Midtone)
                page.Change(Numbered("Gamma", channel), markers->GetGamma());
            else
                page.Change(Numbered(marker == CHistogramMarker::Black ? "Black" : "White", channel), double(value));
        });
    return box;
}

void FindLevels(Page& page, bool eachChannel)
{
    const ImageHistogram tones = SampleHistogram(page);
    const double percent = page.Values()["Tolerance"];
    FilterValues values = page.Edited();
    const RgbLevels colours = eachChannel ? FindClipLevelsRGB(tones, percent, percent) : RgbLevels();
    for (size_t i = 0; i < colours.size(); ++i)
        SetLevels(values, ColourChannels[i], colours[i]);
    SetLevels(values, AllChannels, eachChannel ? ChannelLevels() : FindClipLevels(tones, percent, percent));
    page.Change(values);
}

void PickLevel(Page& page, CColorSelectTool::Mode point)
{
    PickColour(
        page,
        [&page, point](const QColor& colour) {
            FilterValues values = page.Edited();
            const std::array parts{colour.red(), colour.green(), colour.blue()};
            for (size_t i = 0; i < parts.size(); ++i) {
                ChannelLevels levels = LevelsOf(values, ColourChannels[i]);
                if (point == CColorSelectTool::BlackPoint)
                    levels.m_black = std::min<double>(parts[i], levels.m_white - 2);
                else if (point == CColorSelectTool::WhitePoint)
                    levels.m_white = std::max<double>(parts[i], levels.m_black + 2);
                else { // all three meet at the colour's brightness
                    const double share
                        = std::clamp((parts[i] - levels.m_black) / (levels.m_white - levels.m_black), 0.02, 0.98);
                    levels.m_gamma = std::log(share) / std::log(std::clamp(qGray(colour.rgb()) / 255.0, 0.02, 0.98));
                }
                SetLevels(values, ColourChannels[i], levels);
            }
            page.Change(values);
        },
        point);
}

void DescribeLevels(FilterDescriptions& pages)
{
    FilterDescription& page = pages.Add("EXPOSURE", 3, "ExposureLevels", Str(8229, "Levels"))
                                  .ByPixel()
                                  .With({ChannelChoice(), Control(MakeLevelsBar)});
    for (const int channel : {Red, Blue, Green, AllChannels})
        page.With({Slider(Numbered("Black", channel), Str(27218, "Shadows"), 0, 253).ShownIf(Is("Channel", channel)),
            Slider(Numbered("Gamma", channel), Str(26182, "Midtones"), 0.1, 10)
                .Decimals(2)
                .Default(1)
                .ShownIf(Is("Channel", channel)),
            Slider(Numbered("White", channel), Str(27219, "Highlights"), 2, 255)
                .Default(255)
                .ShownIf(Is("Channel", channel))});
    page.With({Choice("Pick", Str(143090, "A click sets"),
                   {{CColorSelectTool::BlackPoint, Str(143091, "The black point")},
                       {CColorSelectTool::GreyPoint, Str(143092, "The grey point")},
                       {CColorSelectTool::WhitePoint, Str(143093, "The white point")}})
                   .Default(CColorSelectTool::WhitePoint)
                   .Then([](Page& own) { own.Description().useTool(own); }),
        Group(Str(27288, "Automatic")), Slider("Tolerance", Str(143094, "Clipped, %"), 0, 5).Decimals(2).Default(0.1),
        Button(Str(143089, "Contrast only"), [](Page& own) { FindLevels(own, false); }),
        Button(Str(143088, "Contrast and colour"), [](Page& own) { FindLevels(own, true); })});
    page.Tool([](Page& own) { PickLevel(own, CColorSelectTool::Mode(own.Values().Int("Pick"))); });
    page.info.hasWarning = true;
    page.render = RenderLevels;
    page.hasEffect = [](const FilterValues& values) {
        return std::ranges::any_of(std::array{Red, Blue, Green, AllChannels},
            [&](int channel) { return LevelsOf(values, channel) != ChannelLevels(); });
    };
}

// Curves

constexpr std::array NodeKeys{"RedNodes", "BlueNodes", "GreenNodes", "RGBNodes"};
const QList<double> StraightCurve{0, 0, 1, 1};

std::vector<QPointF> NodesOf(const FilterValues& values, int channel)
{
    QList<QPointF> read = values.Points(NodeKeys.at(size_t(channel)));
    std::ranges::stable_sort(read, {}, &QPointF::x);
    std::vector<QPointF> nodes;
    for (const QPointF node : read)
        if (nodes.empty() || node.x() > nodes.back().x() + 1e-4)
            nodes.push_back(node);
    return nodes.size() < 2 ? std::vector<QPointF>{{0, 0}, {1, 1}} : nodes;
}

void SetCurveTables(CCurvesParams& params, const FilterCall& call)
{
    const int most = call.source->Is16BitPerChannel() ? 65535 : 255;
    const std::array tables{&params.m_redCurve, &params.m_blueCurve, &params.m_greenCurve, &params.m_masterCurve};
    for (int channel = 0; std::vector<int> * table : tables) {
        const CurveSpline curve(NodesOf(call.values, channel++));
        for (int value = 0; value <= most; ++value)
            table->push_back(qRound(std::clamp(curve.Evaluate(double(value) / most), 0.0, 1.0) * most));
    }
    params.m_showClipping = call.showsClipping;
}

QWidget* MakeCurve(Page& page)
{
    auto* curve = new CurveControl;
    curve->setAccessibleName(Str(8830, "Curve"));
    curve->setMinimumHeight(240);
    const auto tones = std::make_shared<ImageHistogram>();
    page.FollowPicture(curve, [&page, tones] { *tones = SampleHistogram(page); });
    page.Follow(curve, [&page, curve, tones] {
        const int channel = page.Values().Int("Channel");
        curve->SetHistogram(*tones, HistogramChannels.at(size_t(channel)));
        if (const std::vector<QPointF> nodes = NodesOf(page.Values(), channel); nodes != curve->GetPoints())
            curve->SetPoints(nodes);
    });
    QObject::connect(curve, &CurveControl::CurveChanged, &page, [&page, curve] {
        page.Change(page.Edited().SetPoints(
            NodeKeys.at(size_t(page.Values().Int("Channel"))), {curve->GetPoints().begin(), curve->GetPoints().end()}));
    });
    return curve;
}

// The tone under the pointer is marked on the curve, and dragged up and down in the picture.
void DragCurveOnPicture(Page& page)
{
    auto* tool = page.UseTool<CDragTool>(DragTool);
    auto* curve = page.findChild<CurveControl*>();
    if (!tool)
        return;
    tool->Sampler().source = page.Pictures().GetSourceImage();
    QObject::connect(tool, &CDragTool::PointerLeft, curve, [curve] { curve->HighlightLevel({}); });
    QObject::connect(tool, &CDragTool::Reported, curve,
        [&page, tool, curve, lastY = std::optional<double>()](const DragToolEvent& event) mutable {
            const QColor colour = tool->SampleAt(event.kind == DragToolEvent::Hovered ? event.current : event.start);
            const double level = std::array{colour.red(), colour.blue(), colour.green(), qGray(colour.rgb())}.at(
                                     size_t(page.Values().Int("Channel")))
                / 255.0;
            if (event.kind == DragToolEvent::Hovered)
                curve->HighlightLevel(colour.isValid() ? std::optional(level) : std::nullopt);
            else if (event.kind == DragToolEvent::DragStarted && colour.isValid()) {
                curve->BeginLevelDrag(level);
                lastY = event.start.y();
            } else if (event.kind == DragToolEvent::DragMoved && lastY)
                curve->DragLevel((*std::exchange(lastY, event.current.y()) - event.current.y()) / 500);
            else if (event.kind == DragToolEvent::DragEnded && std::exchange(lastY, std::nullopt))
                curve->EndLevelDrag();
        });
}

void DescribeCurves(FilterDescriptions& pages)
{
    const auto bent = [](double shadows, double lights) {
        return FilterValues().SetPoints("RGBNodes", {{0, 0}, {0.25, shadows}, {0.75, lights}, {1, 1}});
    };
    FilterDescription& page
        = pages.Add("EXPOSURE", 4, "Curves", Str(8145, "Curves"))
              .ByPixel()
              .Runs(KindOf<CCurves>(SetCurveTables))
              .Tool(DragCurveOnPicture)
              .Preset(Str(143095, "More contrast"), bent(0.19, 0.81))
              .Preset(Str(27170, "Brighten shadows"), bent(0.34, 0.79))
              .With({ChannelChoice(), Control(MakeCurve), Hint(Str(27327, "Drag in the picture to make that tone"))});
    for (const char* key : NodeKeys)
        page.With({StoredList(key, 0, 1, StraightCurve)});
    page.info.hasWarning = true;
    page.hasEffect = [](const FilterValues& values) {
        return std::ranges::any_of(NodeKeys, [&](const char* key) { return values.Numbers(key) != StraightCurve; });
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
