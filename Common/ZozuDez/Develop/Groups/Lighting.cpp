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
#include <QWheelEvent>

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
    enum class Reach { Nearby, AllTones };
    void Drag(LightSide side, int level, double by, Reach reach = Reach::Nearby);
    void DrawCurve(L& lighting, LightSide side, int level, double way);
    void EndDrag(const QString& what, CDevelopSession::Merge merge = {});
    void AddEqualizer();
    void AddBands(LightSide side);
    void AddAdvanced();
    enum class Slides { Shape, Amount };
    [[nodiscard]] DevelopNumber OfSide(LightSide side, Slides what, const DevelopNumber& number);
    [[nodiscard]] DevelopNumber AmountOf(LightSide side); // of an advanced curve
    [[nodiscard]] CLCELightCurve& Model();
    void FitBands(L& lighting, LightSide side);
    void SetAutomatically(L& lighting);
    void SetAutomaticallyAt(LightSide side, int level);
    using Tones = std::array<int, 2>; // of the surroundings, by LightSide
    [[nodiscard]] std::optional<Tones> GetTonesAt(QPointF part) const;
    void OnPointer(const DragToolEvent& event);
    void SetLevelsAt(const Tones& tones, bool onlyDarkens);

    CDevelopGroup& m_group;
    CLCELightCurve m_model;
    CLCELightCurveCtl* m_pCurves = nullptr;
    bool m_isDragged = false;
    L m_beforeDrag;
    double m_way = 0, m_lastY = 0;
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
            group.MakeDragButton(
                Str(150258, "Drag an area of the picture up to brighten it, with the right button down to darken it"),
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
    m_pCurves = new CLCELightCurveCtl;
    m_pCurves->setFixedHeight(110);
    m_pCurves->setToolTip(Str(301090, "Drag the upper part to brighten these tones, the lower part to darken them"));
    m_pCurves->dragged = [this](LightSide side, int level, double by) { Drag(side, level, by); };
    m_pCurves->dragEnded = [this] { EndDrag(Str(301091, "Curve drawn by hand")); };
    m_pCurves->doubleClicked = [this](LightSide side, int level) { SetAutomaticallyAt(side, level); };
    const auto show = [this] {
        const LevelStatistics* tones = Model().GetStatistics();
        const auto [up, down] = MakeLightCurves(m_group.Params().Lighting, m_group.Preview().GetStatistics().lighting);
        m_pCurves->SetCurves(up, down, tones ? tones->luminance : LevelCounts());
    };
    m_group.Add(m_pCurves);
    m_group.Show([show](const P&) { show(); });
    connect(&m_group.Preview(), &CDevelopPreview::Rendered, m_pCurves, show); // with the tones of a new picture
}

// Each step starts from what was there at the first, so that the way back leads there.
void CLightingEditor::Drag(LightSide side, int level, double by, Reach reach)
{
    constexpr double Width = 30, ValuePerPixel = 0.01;
    if (!std::exchange(m_isDragged, true) || m_group.Session().IsSettled()) {
        m_beforeDrag = m_group.Params().Lighting;
        m_way = 0;
    }
    m_way += by;
    const bool isUp = side == Brightening;
    const double way = isUp ? m_way : -m_way;
    m_group.Change([&](P& p) {
        p.Lighting = m_beforeDrag;
        L& lighting = p.Lighting;
        lighting.Active = true;
        if (KindOf(p) == L::Kind::Simple) {
            L::SimpleValues& simple = Touched(p).Simple;
            double& value = level < 85 ? simple.Shadows : level < 170 ? simple.Midtones : simple.Highlights;
            value = std::clamp(value + m_way * ValuePerPixel, -1.0, 1.0);
        } else if (KindOf(p) == L::Kind::Equalizer) {
            const int count = CountBands(Touched(p));
            for (int band = 0; band < count; ++band) {
                const double distance = (band * 255.0 / (count - 1) - level) / Width;
                const double share = reach == Reach::AllTones ? 1 : std::exp(-distance * distance / 2);
                double& value = BandsOf(lighting, side)[size_t(band)];
                value = std::clamp(value + way * ValuePerPixel * share, 0.0, 1.0);
            }
            (isUp ? lighting.Tarvix.IsAutoBrightenCurve : lighting.Tarvix.IsAutoDarkenCurve) = false;
        } else if (reach == Reach::AllTones) {
            const DevelopNumber amount = AmountOf(side);
            amount.set(p, std::clamp(amount.get(p) + way, 1.0, 200.0));
        } else {
            DrawCurve(lighting, side, level, way);
        }
    });
}

// From now on the curves themselves are the setting.
void CLightingEditor::DrawCurve(L& lighting, LightSide side, int level, double way)
{
    constexpr double Width = 30, GainPerPixel = 0.03;
    CLCELightCurve& model = Model();
    const auto curves = MakeLightCurves(lighting, m_group.Preview().GetStatistics().lighting);
    model.SetCurve(Brightening, curves[0]);
    model.SetCurve(Darkening, curves[1]);
    const CLCELightCurve::Bump bump{level, way * GainPerPixel};
    const std::span one(&bump, 1), none(&bump, 0);
    const bool isUp = side == Brightening;
    model.AddCurveBumps(isUp ? one : none, isUp ? none : one, Width);
    lighting.Mode = L::Kind::Advanced;
    lighting.UseCurves = true;
    lighting.BrighteningCurve = model.GetCurve(Brightening);
    lighting.DarkeningCurve = model.GetCurve(Darkening);
    (isUp ? lighting.Advanced.IsAutoBrightenCurve : lighting.Advanced.IsAutoDarkenCurve) = false;
}

void CLightingEditor::EndDrag(const QString& what, CDevelopSession::Merge merge)
{
    if (std::exchange(m_isDragged, false))
        m_group.Commit(what, merge);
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
            if (CountBands(p.Lighting) == BandCounts[int(chosen)]) // those that were set by hand stay
                return;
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
    m_group.Add(row);
}

void CLightingEditor::AddAdvanced()
{
    m_group.BeginPart([](const P& p) { return KindOf(p) == L::Kind::Advanced; });
    m_group.AddSliders({
        {Str(150049, "Shadows"),
            OfSide(Brightening, Slides::Shape, Squared(DEVELOP_FIELD(Lighting.Advanced.BrighteningComp)))},
        {Str(150057, "Brighten by"), AmountOf(Brightening), 1, 200},
        {Str(150051, "Highlights"),
            OfSide(Darkening, Slides::Shape, Squared(DEVELOP_FIELD(Lighting.Advanced.DarkeningComp)))},
        {Str(150058, "Darken by"), AmountOf(Darkening), 1, 200},
    });
}

DevelopNumber CLightingEditor::AmountOf(LightSide side)
{
    return OfSide(side, Slides::Amount,
        side == Brightening ? Amplified(DEVELOP_FIELD(Lighting.Advanced.BrighteningAmp), 4, 1)
                            : Amplified(DEVELOP_FIELD(Lighting.Advanced.DarkeningAmp), 5, 3));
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

// As much as suits the tones at this level.
void CLightingEditor::SetAutomaticallyAt(LightSide side, int level)
{
    if (!Model().GetStatistics())
        return;
    const bool isUp = side == Brightening;
    m_group.Change(
        [&](P& p) {
            const bool isEqualizer = KindOf(p) == L::Kind::Equalizer;
            const double amount = std::clamp(
                Model().GetBandValue(side, isEqualizer ? CountBands(p.Lighting) : MostBands, level), 0.0, 1.0);
            if (isEqualizer) {
                L& lighting = Touched(p);
                (isUp ? lighting.Tarvix.Brightening : lighting.Tarvix.Darkening) = amount;
                FitBands(lighting, side);
            } else {
                OfSide(side, Slides::Shape,
                    isUp ? DevelopNumber(DEVELOP_FIELD(Lighting.Advanced.BrighteningComp))
                         : DevelopNumber(DEVELOP_FIELD(Lighting.Advanced.DarkeningComp)))
                    .set(p, amount);
            }
        },
        Str(150048, "Automatic"));
}

std::optional<CLightingEditor::Tones> CLightingEditor::GetTonesAt(QPointF part) const
{
    const LocalLevels& levels = m_group.Preview().GetStatistics().levels;
    if (!levels.white || !levels.black || !QRectF(0, 0, 1, 1).contains(part))
        return {};
    const auto at = [part](const CDIB& map) {
        return int(map.GetPixel(int(part.x() * (map.GetWidth() - 1)), int(part.y() * (map.GetHeight() - 1))).green);
    };
    return Tones{at(*levels.white), at(*levels.black)};
}

// The right button and Shift darken. The wheel does small steps, a double click what suits the place.
void CLightingEditor::OnPointer(const DragToolEvent& event)
{
    const bool isDrag = event.kind == DragToolEvent::DragStarted || event.kind == DragToolEvent::DragMoved;
    const std::optional<Tones> tones = GetTonesAt(isDrag ? event.startRelative : event.currentRelative);
    const bool darkens = event.buttons & Qt::RightButton || event.modifiers & Qt::ShiftModifier;
    const LightSide side = darkens ? Darkening : Brightening;
    const int level = tones ? (*tones)[size_t(side)] : -1;
    const Reach reach = event.isKeyADown ? Reach::AllTones : Reach::Nearby;
    const QString what = Str(150059, "Dragged on the picture");
    m_pCurves->SetMarker(level);
    if (event.kind == DragToolEvent::DragEnded)
        return EndDrag(what);
    if (!tones)
        return;
    if (event.kind == DragToolEvent::DragStarted) {
        m_lastY = event.start.y();
    } else if (event.kind == DragToolEvent::DragMoved) {
        Drag(side, level, std::exchange(m_lastY, event.current.y()) - event.current.y(), reach);
    } else if (event.kind == DragToolEvent::Wheel) {
        // A percent of what has a slider. A curve that is drawn needs more for a change that one can see.
        const bool draws = KindOf(m_group.Params()) == L::Kind::Advanced && reach == Reach::Nearby;
        Drag(side, level, (draws ? 6 : 1) * event.wheelDelta / double(QWheelEvent::DefaultDeltasPerStep), reach);
        EndDrag(what, CDevelopSession::Merge::WithSameName);
    } else if (event.kind == DragToolEvent::DoubleClick) {
        KindOf(m_group.Params()) == L::Kind::Simple ? SetLevelsAt(*tones, darkens) : SetAutomaticallyAt(side, level);
    }
}

void CLightingEditor::SetLevelsAt(const Tones& tones, bool onlyDarkens)
{
    if (!Model().GetStatistics())
        return;
    m_group.Change(
        [&](P& p) {
            L::SimpleValues& simple = Touched(p).Simple;
            const auto [shadows, midtones, highlights] = Model().GetLevelAmountsAt(tones[size_t(Darkening)],
                onlyDarkens ? -1 : tones[size_t(Brightening)], {simple.Shadows, simple.Midtones, simple.Highlights});
            simple
                = {std::clamp(shadows, -1.0, 1.0), std::clamp(midtones, -1.0, 1.0), std::clamp(highlights, -1.0, 1.0)};
        },
        Str(150048, "Automatic"));
}

} // namespace

void FillLighting(CDevelopGroup& group)
{
    new CLightingEditor(group);
}

} // namespace orv
