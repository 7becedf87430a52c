// Lighting: brightens and darkens by how bright the surroundings are. The engine makes its curves of these values.
#include "Common/PImage/Develop/DevelopProcessing.h"
#include "Common/PImage/Filters/Tone/CLCELightCurve.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ZozuDez/Develop/CDevelopGroup.h"
#include "Common/ZozuDez/Develop/Groups/Groups.h"
#include "Common/ZozuDez/Filters/Controls/CLCELightCurveCtl.h"
#include "Common/ZozuDez/View/Pickers/CDragTool.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QToolButton>

namespace orv {

namespace {

using P = CDevelopParams;
using L = CDevelopLightingParams;
using enum LightSide;

constexpr int BandCounts[] = {2, 3, 5, 7, 9}, UsualBandCount = 5, MostBands = 9;

// Pictures without one begin with the method that the person chose last.
const QString s_methodValue = QStringLiteral("Lighting.Mode"), s_bandsValue = QStringLiteral("Tarvix.NumPoints");

L::Kind KindOf(const P& params)
{
    if (params.Lighting.Mode != L::Kind::NotSet)
        return params.Lighting.Mode;
    const auto last = L::Kind(GetDevelopKey().GetDWORD(s_methodValue, 0));
    return last == L::Kind::Equalizer || last == L::Kind::Advanced ? last : L::Kind::Simple;
}

int CountBands(const L& lighting)
{
    if (lighting.Tarvix.NumEQPoints >= 2)
        return std::min(lighting.Tarvix.NumEQPoints, MostBands);
    const int last = int(GetDevelopKey().GetDWORD(s_bandsValue, UsualBandCount));
    return std::ranges::count(BandCounts, last) ? last : UsualBandCount;
}

auto& BandsOf(auto& lighting, LightSide side)
{
    return side == Brightening ? lighting.Tarvix.BrighteningEQPoints : lighting.Tarvix.DarkeningEQPoints;
}

// From now on the values count, not curves that were stored with them.
L& Touched(P& params)
{
    params.Lighting.Mode = KindOf(params);
    params.Lighting.UseCurves = false;
    params.Lighting.Tarvix.NumEQPoints = CountBands(params.Lighting);
    return params.Lighting;
}

DevelopNumber Touching(const DevelopNumber& number, const std::function<void(L&)>& then = {})
{
    return {number.get, [=](P& p, double value) {
                L& lighting = Touched(p);
                number.set(p, value);
                if (then)
                    then(lighting);
            }};
}

// The slider tells the root, which gives small amounts more room.
DevelopNumber Squared(const DevelopNumber& number)
{
    return {[=](const P& p) { return std::sqrt(std::max(number.get(p), 0.0)) * 100; },
        [=](P& p, double value) { number.set(p, value * value / 10000); }};
}

// Above 100 it grows faster: to 1 + `reach` at 200.
DevelopNumber Amplified(const DevelopNumber& number, double reach, double power)
{
    return {[=](const P& p) {
                const double value = number.get(p);
                return 100 * (value <= 1 ? value : 1 + std::pow((value - 1) / reach, 1 / power));
            },
        [=](P& p, double shown) {
            number.set(p, shown <= 100 ? shown / 100 : 1 + std::pow(shown / 100 - 1, power) * reach);
        }};
}

class CLightingEditor final : public QObject {
public:
    explicit CLightingEditor(CDevelopGroup& group);

private:
    void AddSimple();
    void AddCurves();
    void DragCurve(LightSide side, int level, double by);
    void AddEqualizer();
    void AddBands(LightSide side);
    void AddAdvanced();
    enum class Slides { Shape, Amount };
    [[nodiscard]] DevelopNumber OfSide(LightSide side, Slides what, const DevelopNumber& number);
    [[nodiscard]] CLCELightCurve& Model();
    void FitBands(L& lighting, LightSide side);
    void SetAutomatically(L& lighting);
    void OnPointer(const DragToolEvent& event);

    CDevelopGroup& m_group;
    CLCELightCurve m_model;
    L m_beforeDrag;
};

CLightingEditor::CLightingEditor(CDevelopGroup& group)
    : QObject(&group)
    , m_group(group)
{
    m_model.SetPerceptual(true);
    const DevelopNumber mode{[](const P& p) { return int(KindOf(p)); },
        [](P& p, double index) {
            Touched(p).Mode = L::Kind(int(index));
            GetDevelopKey().SetDWORD(s_methodValue, uint32_t(index));
        }};
    group.AddRow(Str(150031, "Method"),
        {group.Bind(MakeChoice({Str(150044, "Simple"), Str(150045, "Tone equaliser"), Str(150046, "Advanced")}),
             Str(150031, "Method"), mode),
            group.MakeDragButton(Str(150047, "Drag an area of the picture brighter or darker"),
                [this](const DragToolEvent& event) { OnPointer(event); })});
    AddSimple();
    AddCurves();
    AddEqualizer();
    AddAdvanced();
    group.BeginPart();
    group.AddRow({}, {nullptr, group.MakeButton(Str(150048, "Automatic"), [this] {
                          if (Model().GetStatistics())
                              m_group.Change([this](P& p) { SetAutomatically(Touched(p)); }, Str(150048, "Automatic"));
                      })});
}

CLCELightCurve& CLightingEditor::Model()
{
    if (const auto& statistics = m_group.Preview().GetStatistics().lighting)
        m_model.SetImageStatistics(statistics);
    else
        m_model.ClearStatistics();
    return m_model;
}

void CLightingEditor::AddSimple()
{
    m_group.BeginPart([](const P& p) { return KindOf(p) == L::Kind::Simple; });
    m_group.AddSliders({
        {Str(150049, "Shadows"), Touching({DEVELOP_FIELD(Lighting.Simple.Shadows), 0.01}), -100},
        {Str(150050, "Midtones"), Touching({DEVELOP_FIELD(Lighting.Simple.Midtones), 0.01}), -100},
        {Str(150051, "Highlights"), Touching({DEVELOP_FIELD(Lighting.Simple.Highlights), 0.01}), -100},
    });
}

// What the values make of the picture's tones. It can be dragged, too.
void CLightingEditor::AddCurves()
{
    m_group.BeginPart([](const P& p) { return KindOf(p) != L::Kind::Simple; });
    auto* curves = new CLCELightCurveCtl;
    curves->setFixedHeight(110);
    curves->setToolTip(Str(301090, "Drag the upper part to brighten these tones, the lower part to darken them"));
    curves->dragged = [this](LightSide side, int level, double by) { DragCurve(side, level, by); };
    curves->dragEnded = [this] { m_group.Commit(Str(301091, "Curve drawn by hand")); };
    const auto show = [this, curves] {
        const LevelStatistics* tones = Model().GetStatistics();
        const auto [up, down] = MakeLightCurves(m_group.Params().Lighting, m_group.Preview().GetStatistics().lighting);
        curves->SetCurves(up, down, tones ? tones->luminance : LevelCounts());
    };
    m_group.Add(curves);
    m_group.Show([show](const P&) { show(); });
    connect(&m_group.Preview(), &CDevelopPreview::Rendered, curves, show); // with the tones of a new picture
}

void CLightingEditor::DragCurve(LightSide side, int level, double by)
{
    constexpr double Reach = 30, BandPerPixel = 0.01, GainPerPixel = 0.03;
    const bool isUp = side == Brightening;
    m_group.Change([&](P& p) {
        if (KindOf(p) == L::Kind::Advanced) { // from now on the curves themselves are the setting
            L& lighting = p.Lighting;
            CLCELightCurve& model = Model();
            const auto curves = MakeLightCurves(lighting, m_group.Preview().GetStatistics().lighting);
            model.SetCurve(Brightening, curves[0]);
            model.SetCurve(Darkening, curves[1]);
            const CLCELightCurve::Bump bump{level, (isUp ? by : -by) * GainPerPixel};
            const std::span one(&bump, 1), none(&bump, 0);
            model.AddCurveBumps(isUp ? one : none, isUp ? none : one, Reach);
            lighting.Mode = L::Kind::Advanced;
            lighting.UseCurves = true;
            lighting.BrighteningCurve = model.GetCurve(Brightening);
            lighting.DarkeningCurve = model.GetCurve(Darkening);
            (isUp ? lighting.Advanced.IsAutoBrightenCurve : lighting.Advanced.IsAutoDarkenCurve) = false;
            return;
        }
        L& lighting = Touched(p);
        const int count = CountBands(lighting);
        for (int band = 0; band < count; ++band) {
            const double distance = (band * 255.0 / (count - 1) - level) / Reach;
            double& value = BandsOf(lighting, side)[size_t(band)];
            value = std::clamp(value + (isUp ? by : -by) * BandPerPixel * std::exp(-distance * distance / 2), 0.0, 1.0);
        }
        (isUp ? lighting.Tarvix.IsAutoBrightenCurve : lighting.Tarvix.IsAutoDarkenCurve) = false;
    });
}

void CLightingEditor::AddEqualizer()
{
    m_group.BeginPart([](const P& p) { return KindOf(p) == L::Kind::Equalizer; });
    m_group.AddSliders({
        {Str(150052, "Brighten"),
            Touching(Squared(DEVELOP_FIELD(Lighting.Tarvix.Brightening)), [this](L& l) { FitBands(l, Brightening); })},
        {Str(150053, "Darken"),
            Touching(Squared(DEVELOP_FIELD(Lighting.Tarvix.Darkening)), [this](L& l) { FitBands(l, Darkening); })},
    });
    QComboBox* counts = MakeChoice();
    for (const int count : BandCounts)
        counts->addItem(QString::number(count));
    const DevelopNumber index{
        [](const P& p) { return double(std::ranges::find(BandCounts, CountBands(p.Lighting)) - BandCounts); },
        [this](P& p, double chosen) {
            Touched(p).Tarvix.NumEQPoints = BandCounts[int(chosen)];
            GetDevelopKey().SetDWORD(s_bandsValue, uint32_t(BandCounts[int(chosen)]));
            FitBands(p.Lighting, Brightening);
            FitBands(p.Lighting, Darkening);
        }};
    m_group.AddRow(Str(150054, "Bands"), {m_group.Bind(counts, Str(150054, "Bands"), index)});
    AddBands(Brightening);
    AddBands(Darkening);
}

void CLightingEditor::AddBands(LightSide side)
{
    m_group.AddRow({},
        {Note(side == Brightening ? Str(150256, "Brighten, from shadows to highlights")
                                  : Str(150257, "Darken, from shadows to highlights"))});
    auto* row = new QWidget;
    auto* line = new QHBoxLayout(row);
    line->setContentsMargins(0, 0, 0, 0);
    line->setSpacing(0);
    row->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    row->setFixedHeight(110);
    m_group.Add(row);
    const bool isUp = side == Brightening;
    for (int band = 0; band < MostBands; ++band) {
        const DevelopNumber value([=](auto& p) -> decltype(auto) { return BandsOf(p.Lighting, side)[band]; }, 0.01);
        const auto byHand
            = [isUp](L& l) { (isUp ? l.Tarvix.IsAutoBrightenCurve : l.Tarvix.IsAutoDarkenCurve) = false; };
        QWidget* slider = m_group.MakeSlider(
            {(isUp ? Str(150055, "Brighten band %1") : Str(150056, "Darken band %1")).arg(band + 1),
                Touching(value, byHand)},
            true);
        slider->setMinimumSize(1, 1);
        line->addWidget(slider, 1);
        m_group.ShowIf(slider, [band](const P& p) { return band < CountBands(p.Lighting); });
    }
}

void CLightingEditor::AddAdvanced()
{
    m_group.BeginPart([](const P& p) { return KindOf(p) == L::Kind::Advanced; });
    const DevelopNumber brightenBy = Amplified(DEVELOP_FIELD(Lighting.Advanced.BrighteningAmp), 4, 1),
                        darkenBy = Amplified(DEVELOP_FIELD(Lighting.Advanced.DarkeningAmp), 5, 3);
    m_group.AddSliders({
        {Str(150049, "Shadows"),
            OfSide(Brightening, Slides::Shape, Squared(DEVELOP_FIELD(Lighting.Advanced.BrighteningComp)))},
        {Str(150057, "Brighten by"), OfSide(Brightening, Slides::Amount, brightenBy), 1, 200},
        {Str(150051, "Highlights"),
            OfSide(Darkening, Slides::Shape, Squared(DEVELOP_FIELD(Lighting.Advanced.DarkeningComp)))},
        {Str(150058, "Darken by"), OfSide(Darkening, Slides::Amount, darkenBy), 1, 200},
    });
}

// A curve that was drawn by hand on the other side stays, and an amount scales the one on its own side.
DevelopNumber CLightingEditor::OfSide(LightSide side, Slides what, const DevelopNumber& number)
{
    return {number.get, [=, this](P& p, double value) {
                const L before = p.Lighting;
                L& lighting = Touched(p);
                number.set(p, value);
                const bool isUp = side == Brightening, hasDrawn = before.UseCurves && before.Mode == L::Kind::Advanced;
                const bool hasUp = hasDrawn && !before.Advanced.IsAutoBrightenCurve,
                           hasDown = hasDrawn && !before.Advanced.IsAutoDarkenCurve;
                const bool isScaled = what == Slides::Amount && (isUp ? hasUp : hasDown);
                if (!isScaled)
                    (isUp ? lighting.Advanced.IsAutoBrightenCurve : lighting.Advanced.IsAutoDarkenCurve) = true;
                if (!isScaled && !(isUp ? hasDown : hasUp))
                    return;

                auto [up, down] = MakeLightCurves(lighting, m_group.Preview().GetStatistics().lighting);
                if (hasUp && (!isUp || isScaled))
                    up = before.BrighteningCurve;
                if (hasDown && (isUp || isScaled))
                    down = before.DarkeningCurve;
                if (CLCELightCurve& model = Model(); isScaled && model.GetStatistics()) {
                    model.SetCurve(side, isUp ? up : down);
                    model.ScaleToClip(side, isUp ? 0.005 : 0.02,
                        isUp ? lighting.Advanced.BrighteningAmp : lighting.Advanced.DarkeningAmp);
                    (isUp ? up : down) = model.GetCurve(side);
                }
                lighting.UseCurves = true;
                lighting.BrighteningCurve = up;
                lighting.DarkeningCurve = down;
            }};
}

// As far as the picture bears it, times the side's amount.
void CLightingEditor::FitBands(L& lighting, LightSide side)
{
    const bool isUp = side == Brightening;
    const int count = CountBands(lighting);
    const std::vector<double> most = Model().GetAutomaticBands(side, count, isUp ? 3.5 : 1.5, 150.0 / count);
    BandsOf(lighting, side).fill(0);
    for (size_t band = 0; band < most.size(); ++band)
        BandsOf(lighting, side)[band]
            = std::clamp(most[band] * (isUp ? lighting.Tarvix.Brightening : lighting.Tarvix.Darkening), 0.0, 1.0);
    (isUp ? lighting.Tarvix.IsAutoBrightenCurve : lighting.Tarvix.IsAutoDarkenCurve) = true;
}

void CLightingEditor::SetAutomatically(L& lighting)
{
    const double up = std::min(std::abs(Model().GetAutomaticCompression(Brightening)), 1.0),
                 down = std::min(std::abs(Model().GetAutomaticCompression(Darkening)), 1.0);
    if (lighting.Mode == L::Kind::Advanced) {
        lighting.Advanced = {up, down};
    } else if (lighting.Mode == L::Kind::Equalizer) {
        lighting.Tarvix.Brightening = up * up;
        lighting.Tarvix.Darkening = down * down / 4;
        FitBands(lighting, Brightening);
        FitBands(lighting, Darkening);
    } else if (const auto amounts = Model().GetAutomaticLevelAmounts()) {
        lighting.Simple = {amounts->shadows, amounts->midtones, amounts->highlights};
    }
}

void CLightingEditor::OnPointer(const DragToolEvent& event)
{
    constexpr double WholeHeight = 300; // of the hand's way
    if (event.kind == DragToolEvent::DragStarted)
        m_beforeDrag = m_group.Params().Lighting;
    if (event.kind == DragToolEvent::DragEnded)
        m_group.Commit(Str(150059, "Dragged on the picture"));
    const CDIBPtr& levels = m_group.Preview().GetStatistics().levels.white;
    if (event.kind != DragToolEvent::DragMoved || !levels || !QRectF(0, 0, 1, 1).contains(event.startRelative))
        return;
    const double level = levels
                             ->GetPixel(int(event.startRelative.x() * (levels->GetWidth() - 1)),
                                 int(event.startRelative.y() * (levels->GetHeight() - 1)))
                             .green
        / 255.0;
    const double way = (event.start.y() - event.current.y()) / WholeHeight;
    m_group.Change([&](P& p) {
        p.Lighting = m_beforeDrag;
        L& lighting = Touched(p);
        lighting.Active = true;
        const auto move = [](double& value, double by, double least) { value = std::clamp(value + by, least, 1.0); };
        if (lighting.Mode == L::Kind::Simple) {
            L::SimpleValues& simple = lighting.Simple;
            move(level < 1 / 3.0 ? simple.Shadows : level < 2 / 3.0 ? simple.Midtones : simple.Highlights, way, -1);
        } else if (lighting.Mode == L::Kind::Advanced) {
            move(way > 0 ? lighting.Advanced.BrighteningComp : lighting.Advanced.DarkeningComp, std::abs(way), 0);
        } else {
            const int band = qRound(level * (CountBands(lighting) - 1));
            const double sum = BandsOf(lighting, Brightening)[band] - BandsOf(lighting, Darkening)[band] + way;
            BandsOf(lighting, Brightening)[band] = std::clamp(sum, 0.0, 1.0);
            BandsOf(lighting, Darkening)[band] = std::clamp(-sum, 0.0, 1.0);
            lighting.Tarvix.IsAutoBrightenCurve = lighting.Tarvix.IsAutoDarkenCurve = false;
        }
    });
}

} // namespace

void FillLighting(CDevelopGroup& group)
{
    new CLightingEditor(group);
}

} // namespace orv
