// The settings windows of curves, low light and levels.
#include "Common/ThemeLib/Look.h"
#include "Common/UIControls/CHistogramMarker.h"
#include "Common/UIControls/CurveControl.h"
#include "Common/UIControls/HistogramDisplay.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Layers/Settings/SettingsWindows.h"

#include <QComboBox>
#include <QHBoxLayout>

namespace orv {

namespace {

using Curves = CAdjustmentLayerCurvesSettings;
using LowLight = CAdjustmentLayerLowLightSettings;
using Levels = CAdjustmentLayerLevelsSettings;

// Settings count downwards, the control upwards.
std::vector<QPointF> Flipped(std::vector<QPointF> points)
{
    for (QPointF& point : points)
        point.setY(1 - point.y());
    return points;
}

// Not rounded to 8 bits, which a picture of 16 would show. The nodes may be anything that a file holds.
Curves::Table TableOf(const std::vector<QPointF>& nodes)
{
    const CurveSpline curve(CurveControl::Ordered(Flipped(nodes)));
    Curves::Table table;
    for (size_t level = 0; level < table.size(); ++level)
        table[level] = float(std::clamp(curve.Evaluate(double(level) / 255), 0., 1.));
    return table;
}

// What a channel's curve and that of all three do to a tone is added up.
void MakeTables(Curves& curves)
{
    const Curves::Table straight = Curves::IdentityTable(), ofAll = TableOf(curves.m_nodes[ChannelRGB]);
    for (const AdjustmentChannel channel : {ChannelRed, ChannelGreen, ChannelBlue}) {
        const Curves::Table own = TableOf(curves.m_nodes[channel]);
        for (size_t level = 0; level < own.size(); ++level)
            curves.m_tables[channel][level] = own[level] + ofAll[level] - straight[level];
    }
}

CurveControl* AddCurve(SettingsWindow& window, const QString& name)
{
    auto* curve = new CurveControl;
    curve->setAccessibleName(name);
    curve->setFixedHeight(180);
    QObject::connect(curve, &CurveControl::EditEnded, &window, &SettingsWindow::EndEdit);
    window.Add(curve, Look::Step);
    return curve;
}

void PickLevel(Levels::Points& points, CPictureProbe::Kind what, int tone)
{
    if (what == CPictureProbe::Kind::BlackPoint)
        points.black = std::max(0, std::min(tone, points.white - 2));
    else if (what == CPictureProbe::Kind::WhitePoint)
        points.white = std::min(255, std::max(tone, points.black + 2));
    else // as if the middle marker were put on that tone
        points.gamma = std::pow(10.F,
            std::clamp(1 - 2.F * float(tone - points.black - 1) / float(std::max(points.white - points.black - 2, 1)),
                -1.F, 1.F));
}

QWidget* MakeLevelPickers(SettingsWindow& window)
{
    using enum CPictureProbe::Kind;
    auto* row = new QWidget;
    auto* line = new QHBoxLayout(row);
    line->setContentsMargins(0, 0, 0, 0);
    for (const auto& [kind, tip] : {std::pair(BlackPoint, Str(26281, "Pick a black point in the picture")),
             {GreyPoint, Str(26282, "Pick a grey point in the picture")},
             {WhitePoint, Str(26280, "Pick a white point in the picture")}}) {
        CPictureProbe* picker = window.MakeProbe(kind, tip);
        QObject::connect(picker, &CPictureProbe::Picked, &window, [&window, kind](const QColor& colour) {
            const AdjustmentChannel channel = window.GetChannel();
            window.Apply<Levels>(
                [&](Levels& levels) { PickLevel(levels.m_points[channel], kind, ToneOf(colour, channel)); });
        });
        if (line->count() > 0)
            line->addStretch();
        line->addWidget(picker);
    }
    return row;
}

} // namespace

void BuildCurves(SettingsWindow& window)
{
    CPictureProbe* probe
        = window.MakeProbe(CPictureProbe::Kind::Drag, Str(26404, "Pick the tones to change in the picture"));
    window.Add(MakeLabelledRow(Str(146016, "Channel"), {window.MakeChannelChoice(), probe}));
    CurveControl* curve = AddCurve(window, Str(146024, "Curve"));
    window.OnShow([&window, curve] {
        const Curves& curves = window.Settings<Curves>();
        curve->SetPoints(Flipped(curves.m_nodes[window.GetChannel()]));
        curve->SetHistogram(
            curves.m_showHistogram ? window.GetHistogram() : ImageHistogram(), window.GetHistogramChannel());
    });
    QObject::connect(curve, &CurveControl::CurveChanged, &window, [&window, curve] {
        window.Apply<Curves>([&](Curves& curves) {
            curves.m_nodes[window.GetChannel()] = Flipped(curve->GetPoints());
            MakeTables(curves);
        });
    });

    const auto levelOf = [&window](const QColor& colour) { return ToneOf(colour, window.GetChannel()) / 255.; };
    const auto dragged = std::make_shared<double>();
    QObject::connect(probe, &CPictureProbe::Hovered, curve, [=](const QColor& colour) {
        curve->HighlightLevel(colour.isValid() ? std::optional(levelOf(colour)) : std::nullopt);
    });
    QObject::connect(probe, &CPictureProbe::Picked, curve, [=](const QColor& colour) {
        *dragged = 0;
        curve->BeginLevelDrag(levelOf(colour));
    });
    QObject::connect(probe, &CPictureProbe::Dragged, curve,
        [=](double upwards) { curve->DragLevel((upwards - std::exchange(*dragged, upwards)) / 255); });
    QObject::connect(probe, &CPictureProbe::Ended, curve, &CurveControl::EndLevelDrag);
}

void BuildLowLight(SettingsWindow& window)
{
    CurveControl* curve = AddCurve(window, Str(146024, "Curve"));
    SliderRow* strength
        = MakeLiveSlider(window.Session(), Str(25702, "Strength"), {.standard = 50}, [&window](double value) {
              window.Apply<LowLight>([&](LowLight& light) { light.m_scotopicWhite = {100, 0, -float(value)}; });
          });
    window.Add(strength, Look::Step);
    QObject::connect(curve, &CurveControl::CurveChanged, &window, [&window, curve] {
        window.Apply<LowLight>([&](LowLight& light) { light.m_nodes = Flipped(curve->GetPoints()); });
    });
    window.OnEveryChange([](CAdjustmentLayerSettings& settings) {
        auto& light = static_cast<LowLight&>(settings);
        light.m_curve = TableOf(light.m_nodes);
    });
    window.OnShow([&window, curve, strength] {
        curve->SetPoints(Flipped(window.Settings<LowLight>().m_nodes));
        ShowValue(*strength, -window.Settings<LowLight>().m_scotopicWhite[2]);
    });
}

void BuildLevels(SettingsWindow& window)
{
    auto* tones = new HistogramDisplay;
    tones->setAccessibleName(Str(1000, "Histogram"));
    tones->setContentsMargins(CHistogramMarker::HistogramMargins);
    tones->setFocusPolicy(Qt::NoFocus);
    tones->setFixedHeight(108);
    auto* markers = new CHistogramMarker;
    markers->setAccessibleName(Str(146025, "Black point, midtones and white point"));
    window.Add(MakeLabelledRow(Str(146016, "Channel"), {window.MakeChannelChoice()}));
    window.Add(tones, Look::Step);
    window.Add(markers);
    window.Add(MakeLevelPickers(window));

    const auto isMoving = std::make_shared<bool>(); // a gamma doesn't come back to the very place that it was made of
    window.OnShow([&window, tones, markers, isMoving] {
        const AdjustmentChannel channel = window.GetChannel();
        const Levels::Points& points = window.Settings<Levels>().m_points[channel];
        window.GetHistogram().HasData() ? tones->SetHistogram(window.GetHistogram()) : tones->Clear();
        tones->SetChannels(
            channel == ChannelRed, channel == ChannelGreen, channel == ChannelBlue, channel == ChannelRGB);
        tones->SetLevels(LevelsCurve{points.gamma, points.black, points.white});
        if (!*isMoving)
            markers->SetLevels(points.black, points.white, points.gamma * (1 - 1e-6));
    });
    QObject::connect(markers, &CHistogramMarker::MarkerMoved, &window,
        [&window, markers, isMoving](CHistogramMarker::Marker marker, int value) {
            *isMoving = true;
            window.Apply<Levels>([&](Levels& levels) {
                Levels::Points& points = levels.m_points[window.GetChannel()];
                if (marker == CHistogramMarker::Midtone)
                    points.gamma = float(markers->GetGamma());
                else
                    (marker == CHistogramMarker::Black ? points.black : points.white) = value;
            });
            *isMoving = false;
        });
    QObject::connect(markers, &CHistogramMarker::EditEnded, &window, &SettingsWindow::EndEdit);
}

} // namespace orv
