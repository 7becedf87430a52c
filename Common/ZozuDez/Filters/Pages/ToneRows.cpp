#include "Common/ZozuDez/Filters/Pages/ToneRows.h"

#include "Common/PImage/Filters/Tone/AutoLevels.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/CHistogramMarker.h"
#include "Common/UIControls/CurveControl.h"
#include "Common/UIControls/HistogramDisplay.h"
#include "Common/Utils/CurveSpline.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectTool.h"
#include "Common/ZozuDez/View/Pickers/CDragTool.h"

#include <QGuiApplication>
#include <QVBoxLayout>

namespace orv {

using namespace Rows;

namespace {

using Page = CSliderTabFilterPage;

ImageHistogram SampleHistogram(const Page& page)
{
    return ImageHistogram(page.Pictures().GetSourceThumbnail(2 * SampleSide));
}

FilterRow ChannelChoice(const ToneKeys& keys)
{
    const auto& [red, green, blue, all] = keys.channels;
    return Choice(keys.channel, Str(143085, "Channel"), {all.choice, red.choice, green.choice, blue.choice})
        .Default(all.choice.value);
}

void SetLevels(FilterValues& values, const ToneKeys::Channel& channel, const ChannelLevels& levels)
{
    values.Set(channel.black, levels.m_black).Set(channel.white, levels.m_white).Set(channel.gamma, levels.m_gamma);
}

QWidget* MakeLevelsBar(Page& page, const ToneKeys& keys)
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
    page.Follow(box, [&page, &keys, tones, markers] {
        const ToneKeys::Channel& channel = keys.Chosen(page.Values());
        const ChannelLevels levels = GetLevels(page.Values(), channel);
        tones->SetChannels(channel.tones == ImageHistogram::Red, channel.tones == ImageHistogram::Green,
            channel.tones == ImageHistogram::Blue, channel.tones == ImageHistogram::Luminance);
        tones->SetStrip(channel.tones);
        if (!(markers->hasFocus() && QGuiApplication::mouseButtons())) // rounding would push the dragged one about
            markers->SetLevels(int(levels.m_black), int(levels.m_white), levels.m_gamma);
    });
    QObject::connect(markers, &CHistogramMarker::MarkerMoved, &page,
        [&page, &keys, markers](CHistogramMarker::Marker marker, int value) {
            const ToneKeys::Channel& channel = keys.Chosen(page.Values());
            if (marker == CHistogramMarker::Midtone)
                page.Change(channel.gamma, markers->GetGamma());
            else
                page.Change(marker == CHistogramMarker::Black ? channel.black : channel.white, double(value));
        });
    return box;
}

void FindLevels(Page& page, const ToneKeys& keys, bool eachChannel)
{
    const ImageHistogram tones = SampleHistogram(page);
    const double percent = page.Values()["Tolerance"];
    FilterValues values;
    const RgbLevels colours = eachChannel ? FindClipLevelsRGB(tones, percent, percent) : RgbLevels();
    for (size_t i = 0; i < colours.size(); ++i)
        SetLevels(values, keys.channels[i], ToWholeLevels(colours[i]));
    SetLevels(values, keys.channels.back(),
        eachChannel ? ChannelLevels() : ToWholeLevels(FindClipLevels(tones, percent, percent)));
    if (keys.onlyChosen)
        values.Set(keys.channel, double((eachChannel ? keys.channels.front() : keys.channels.back()).choice.value));
    page.TakeFound(values, eachChannel ? 1 : 2);
}

std::vector<QPointF> NodesOf(const FilterValues& values, const ToneKeys::Channel& channel)
{
    QList<QPointF> read = values.Points(channel.nodes);
    std::ranges::stable_sort(read, {}, &QPointF::x);
    std::vector<QPointF> nodes;
    for (const QPointF node : read)
        if (nodes.empty() || node.x() > nodes.back().x() + 1e-4)
            nodes.push_back(node);
    return nodes.size() < 2 ? std::vector<QPointF>{{0, 0}, {1, 1}} : nodes;
}

QWidget* MakeCurve(Page& page, const ToneKeys& keys)
{
    auto* curve = new CurveControl;
    curve->setAccessibleName(Str(8830, "Curve"));
    curve->setMinimumHeight(240);
    const auto tones = std::make_shared<ImageHistogram>();
    page.FollowPicture(curve, [&page, &keys, curve, tones] {
        *tones = SampleHistogram(page);
        curve->SetHistogram(*tones, keys.Chosen(page.Values()).tones);
    });
    page.Follow(curve, [&page, &keys, curve, tones] {
        const ToneKeys::Channel& channel = keys.Chosen(page.Values());
        curve->SetHistogram(*tones, channel.tones);
        if (const std::vector<QPointF> nodes = NodesOf(page.Values(), channel); nodes != curve->GetPoints())
            curve->SetPoints(nodes);
    });
    QObject::connect(curve, &CurveControl::CurveChanged, &page, [&page, &keys, curve] {
        page.Change(page.Edited().SetPoints(
            keys.Chosen(page.Values()).nodes, {curve->GetPoints().begin(), curve->GetPoints().end()}));
    });
    return curve;
}

} // namespace

const ToneKeys::Channel& ToneKeys::Chosen(const FilterValues& values) const
{
    const int chosen = values.Int(channel);
    const auto found = std::ranges::find(channels, chosen, [](const Channel& one) { return one.choice.value; });
    return found == channels.end() ? channels.back() : *found;
}

ChannelLevels GetLevels(const FilterValues& values, const ToneKeys::Channel& channel)
{
    const double black = values[channel.black];
    return {black, std::max(values[channel.white], black + 1), values[channel.gamma]};
}

RgbLevels GetColourLevels(const FilterValues& values, const ToneKeys& keys)
{
    const auto& [red, green, blue, all] = keys.channels;
    return {GetLevels(values, red), GetLevels(values, green), GetLevels(values, blue)};
}

std::vector<int> GetCurveTable(const FilterValues& values, const ToneKeys::Channel& channel, int most)
{
    const CurveSpline curve(NodesOf(values, channel));
    std::vector<int> table;
    for (int value = 0; value <= most; ++value)
        table.push_back(qRound(std::clamp(curve.Evaluate(double(value) / most), 0.0, 1.0) * most));
    return table;
}

std::vector<FilterRow> LevelsRows(const ToneKeys& keys)
{
    std::vector<FilterRow> rows{
        ChannelChoice(keys), Control([&keys](Page& page) { return MakeLevelsBar(page, keys); })};
    for (const ToneKeys::Channel& channel : keys.channels) {
        const FilterRow::Condition isChosen = Is(keys.channel, channel.choice.value);
        rows.push_back(Slider(channel.black, Str(27218, "Shadows"), 0, 253).ShownIf(isChosen));
        rows.push_back(Slider(channel.gamma, Str(26182, "Midtones"), 0.1, 10)
                           .Decimals(2)
                           .Default(1)
                           .Logarithmic()
                           .ShownIf(isChosen));
        rows.push_back(Slider(channel.white, Str(27219, "Highlights"), 2, 255).Default(255).ShownIf(isChosen));
    }
    rows.push_back(Choice("Pick", Str(143090, "A click sets"),
        {{CColorSelectTool::BlackPoint, Str(143091, "The black point")},
            {CColorSelectTool::GreyPoint, Str(143092, "The grey point")},
            {CColorSelectTool::WhitePoint, Str(143093, "The white point")}})
                       .Default(CColorSelectTool::WhitePoint)
                       .Then([](Page& own) { own.Description().useTool(own); }));
    rows.push_back(Stored("Auto", 0, 2));
    rows.push_back(Group(Str(27288, "Automatic")));
    rows.push_back(Slider("Tolerance", Str(143094, "Clipped, %"), 0, 5).Decimals(2).Default(0.1));
    rows.push_back(Button(Str(143089, "Contrast only"), [&keys](Page& own) { FindLevels(own, keys, false); }));
    rows.push_back(Button(Str(143088, "Contrast and colour"), [&keys](Page& own) { FindLevels(own, keys, true); }));
    return rows;
}

std::vector<FilterRow> CurvesRows(const ToneKeys& keys)
{
    std::vector<FilterRow> rows{ChannelChoice(keys), Control([&keys](Page& page) { return MakeCurve(page, keys); }),
        Hint(Str(27327, "Drag in the picture to make that tone"))};
    for (const ToneKeys::Channel& channel : keys.channels)
        rows.push_back(StoredList(channel.nodes, 0, 1, StraightCurve));
    return rows;
}

void PickLevels(CSliderTabFilterPage& page, const ToneKeys& keys)
{
    const auto point = CColorSelectTool::Mode(page.Values().Int("Pick"));
    PickColour(
        page,
        [&page, &keys, point](const QColor& colour) {
            FilterValues values = page.Edited();
            const std::array parts{colour.red(), colour.green(), colour.blue(), qGray(colour.rgb())};
            const bool together = keys.onlyChosen && &keys.Chosen(values) == &keys.channels.back();
            // The three meet at the colour's brightness, all together in the middle.
            const double grey = together ? 0.5 : std::clamp(parts.back() / 255.0, 0.02, 0.98);
            for (size_t i = together ? 3 : 0; i < (together ? 4 : 3); ++i) {
                ChannelLevels levels = GetLevels(values, keys.channels[i]);
                if (point == CColorSelectTool::BlackPoint)
                    levels.m_black = std::min<double>(parts[i], levels.m_white - 2);
                else if (point == CColorSelectTool::WhitePoint)
                    levels.m_white = std::max<double>(parts[i], levels.m_black + 2);
                else
                    levels.m_gamma = std::log(std::clamp(
                                         (parts[i] - levels.m_black) / (levels.m_white - levels.m_black), 0.02, 0.98))
                        / std::log(grey);
                SetLevels(values, keys.channels[i], levels);
            }
            page.Change(values);
        },
        point);
}

// The tone under the pointer is marked on the curve, and dragged up and down in the picture.
void DragCurve(CSliderTabFilterPage& page, const ToneKeys& keys)
{
    auto* tool = page.UseTool<CDragTool>(DragTool);
    auto* curve = page.findChild<CurveControl*>();
    if (!tool)
        return;
    tool->Sampler().source = page.Pictures().GetSourceImage();
    QObject::connect(tool, &CDragTool::PointerLeft, curve, [curve] { curve->HighlightLevel({}); });
    QObject::connect(tool, &CDragTool::Reported, curve,
        [&page, &keys, tool, curve, lastY = std::optional<double>()](const DragToolEvent& event) mutable {
            const QColor colour = tool->SampleAt(event.kind == DragToolEvent::Hovered ? event.current : event.start);
            const std::array parts{colour.red(), colour.green(), colour.blue(), qGray(colour.rgb())}; // as the tones
            const double level = parts.at(size_t(keys.Chosen(page.Values()).tones)) / 255.0;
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

} // namespace orv
