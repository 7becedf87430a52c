// The groups that treat colours one by one: in eight bands, by ranges on a wheel, and by how bright they are.
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/CurveControl.h"
#include "Common/UIControls/Wheels/CColorWheelControl.h"
#include "Common/UIControls/Wheels/CToneWheelControl.h"
#include "Common/ZozuDez/Develop/CDevelopGroup.h"
#include "Common/ZozuDez/Develop/Groups/Groups.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectTool.h"
#include "Common/ZozuDez/View/Pickers/CDragTool.h"
#include "Common/ZozuDez/View/Pickers/ColourBands.h"

#include <QComboBox>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using P = CDevelopParams;
using H = CDevelopAdvancedHSLParams;

struct Band {
    int name;
    float degrees;
};
constexpr Band Bands[] = {{TextId(27622, "Red"), 0}, {TextId(27623, "Orange"), 23.5}, {TextId(27624, "Yellow"), 63.5},
    {TextId(27625, "Green"), 111.5}, {TextId(27626, "Aqua"), 169}, {TextId(27627, "Blue"), 215},
    {TextId(27628, "Purple"), 270}, {TextId(27629, "Magenta"), 303.5}};

// What the eight sliders can stand for.
struct BandProperty {
    QString name;
    std::function<DevelopNumber(int band)> number;
    std::array<float, 3> change; // of hue, saturation and lightness from the track's middle to its end
    DevelopCondition isOffered = {};
};
constexpr std::array<float, 3> ByHue{0.125, 0, 0}, BySaturation{0, 0.5, 0}, ByLightness{0, 0, 0.3f};

std::vector<QColor> TrackOf(const Band& band, const std::array<float, 3>& change)
{
    std::vector<QColor> colours;
    for (const float side : {-1.0f, 0.0f, 1.0f})
        colours.push_back(QColor::fromHslF(std::fmod(band.degrees / 360 + 1 + side * change[0], 1.0f),
            0.5f + side * change[1], 0.5f + side * change[2]));
    return colours;
}

// Eight sliders for one property at a time; a drag on the picture moves the two whose colours lie there.
class CBandsEditor final : public QObject {
public:
    using HueOf = float (*)(const QColor&); // in turns; negative for greys
    CBandsEditor(CDevelopGroup& group, std::vector<BandProperty> properties, const DevelopCondition& isShown,
        HueOf hueOf = ColorToHueTurns)
        : QObject(&group)
        , m_group(group)
        , m_properties(std::move(properties))
        , m_hueOf(hueOf)
    {
        m_pChoice->setAccessibleName(Str(150117, "Change"));
        connect(m_pChoice, &QComboBox::activated, &group, &CDevelopGroup::Refresh);
        group.BeginPart(isShown);
        group.AddRow(Str(150117, "Change"),
            {m_pChoice,
                group.MakeDragButton(Str(150118, "Drag a colour of the picture up or down"),
                    [this](const DragToolEvent& event) { OnPointer(event); })});
        for (const BandProperty& property : m_properties) {
            group.BeginPart([=, this, index = m_pChoice->count()](
                                const P& p) { return isShown(p) && m_pChoice->currentIndex() == index; });
            m_pChoice->addItem(property.name);
            for (int band = 0; band < int(std::size(Bands)); ++band) {
                const QString name = Str(Bands[band].name);
                m_sliders.push_back(group
                                        .AddSlider({.caption = name,
                                            .number = property.number(band),
                                            .least = -100,
                                            .stepName = property.name + u": "_s + name})
                                        ->Slider());
                m_sliders.back()->SetTrackColors(TrackOf(Bands[band], property.change));
            }
        }
        group.BeginPart();
        group.Show([this](const P& p) { Offer(p); });
    }

    [[nodiscard]] int GetProperty() const { return m_pChoice->currentIndex(); }

private:
    void Offer(const P& params)
    {
        const auto isOffered
            = [&](const BandProperty& property) { return !property.isOffered || property.isOffered(params); };
        for (int i = 0; i < int(m_properties.size()); ++i)
            OfferItem(*m_pChoice, i, isOffered(m_properties[i]));
        if (isOffered(m_properties[GetProperty()]))
            return;
        m_pChoice->setCurrentIndex(int(std::ranges::find_if(m_properties, isOffered) - m_properties.begin()));
        m_group.Refresh();
    }

    [[nodiscard]] HueSegment FindBands(QPointF part) const
    {
        const QColor colour = m_group.Preview().GetSourceColourAt(part);
        return colour.isValid() ? FindHueSegment(m_hueOf(colour)) : HueSegment();
    }

    void OnPointer(const DragToolEvent& event)
    {
        const BandProperty& property = m_properties[m_pChoice->currentIndex()];
        if (event.kind == DragToolEvent::Hovered) {
            const int nearest = FindBands(event.currentRelative).bandA;
            for (int i = 0; i < int(m_sliders.size()); ++i)
                m_sliders[i]->SetHighlighted(i % int(std::size(Bands)) == nearest);
        } else if (event.kind == DragToolEvent::DragStarted) {
            m_dragged = FindBands(event.startRelative);
            m_beforeDrag = m_group.Params();
        } else if (event.kind == DragToolEvent::DragMoved && m_dragged.bandA >= 0) {
            m_group.Change([&](P& p) {
                for (const auto [band, weight] :
                    {std::pair{m_dragged.bandA, m_dragged.weightA}, {m_dragged.bandB, m_dragged.weightB}})
                    if (band >= 0) {
                        const DevelopNumber number = property.number(band);
                        const double way = (event.start.y() - event.current.y()) * weight;
                        number.set(p, std::clamp(number.get(m_beforeDrag) + way, -100.0, 100.0));
                    }
            });
        } else if (event.kind == DragToolEvent::DragEnded) {
            m_group.Commit(property.name);
        }
    }

    CDevelopGroup& m_group;
    const std::vector<BandProperty> m_properties;
    const HueOf m_hueOf;
    QComboBox* const m_pChoice = MakeChoice();
    std::vector<CMirellFancySlider*> m_sliders;
    HueSegment m_dragged;
    P m_beforeDrag;
};

// Pictures without one begin with the method that the person chose last.
const QString s_methodValue = u"AdvancedColor.Mode"_s;

bool HasCurves(const P& params)
{
    if (params.AdvancedHSL.Mode != ColorMode::NotSet)
        return params.AdvancedHSL.Mode == ColorMode::Curves;
    return GetDevelopKey().GetDWORD(s_methodValue, int(ColorMode::Bands)) == int(ColorMode::Curves);
}

auto GreyBand(std::array<int, 8> CDevelopAdvancedBlackAndWhiteParams::*values, int sign = 1)
{
    return [=](int band) {
        return DevelopNumber([=](auto& p) -> decltype(auto) { return (p.AdvancedBlackAndWhite.*values)[band]; }, sign);
    };
}

// ---- Curves over the hues, which older settings have. The stored tables are what counts; they are made of a curve
// that is drawn and of a bell for each colour, and an edit changes them only by what it changes of those.

struct HueCurve {
    CurveControl::Kind kind;
    std::array<int, 256> H::*table;
    std::array<int, 8> H::*sliders;
    CurveNodes H::*nodes; // from the top
    int H::*height;
};
constexpr std::array HueCurves{HueCurve{CurveControl::Kind::HueSaturation, &H::SaturationCurve, &H::SaturationSliders,
                                   &H::SaturationNodes, &H::VerticalSaturation},
    HueCurve{CurveControl::Kind::HueLightness, &H::BrightnessCurve, &H::BrightnessSliders, &H::BrightnessNodes,
        &H::VerticalBrightness},
    HueCurve{CurveControl::Kind::HueHue, &H::HueCurve, &H::HueSliders, &H::HueNodes, &H::VerticalHue}};
constexpr double StoredPerShown = 1.28; // a slider's 100 is stored as 128

CurveNodes UpsideDown(CurveNodes nodes)
{
    for (QPointF& node : nodes)
        node.setY(1 - node.y());
    return nodes;
}

std::array<int, 256> MakeTable(const H& colours, const HueCurve& curve)
{
    constexpr struct {
        double centre, width;
    } Bells[] = {{0, 15.45}, {25, 9.3}, {41.2, 12.3}, {79.3, 28.95}, {126.5, 15}, {168.8, 26.55}, {211.8, 21.15},
        {232.9, 12.3}, {255, 15.45}}; // the last is red again
    const CurveSpline drawn(CurveControl::Ordered(UpsideDown(colours.*curve.nodes), curve.kind));
    std::array<double, 256> sum{};
    for (size_t i = 0; i < sum.size(); ++i)
        sum[i] = std::clamp(drawn.Evaluate(double(i) / 255), 0.0, 1.0) * 256 - 128;
    for (size_t i = 0; i < std::size(Bells); ++i)
        std::ranges::transform(sum,
            MakeGaussianTable(Bells[i].centre, 0, (colours.*curve.sliders)[i % 8] * 8 / 9.0, Bells[i].width),
            sum.begin(), std::plus());
    std::array<int, 256> table{};
    std::ranges::transform(sum, table.begin(), [](double value) { return qRound(value); });
    return table;
}

// The table takes over what the points and sliders have become since.
void FollowEdit(H& colours, const HueCurve& curve, const H& before)
{
    const std::array from = MakeTable(before, curve), to = MakeTable(colours, curve);
    for (size_t i = 0; i < to.size(); ++i)
        (colours.*curve.table)[i] = std::clamp((colours.*curve.table)[i] + to[i] - from[i], -512, 512);
}

bool HasTable(const H& colours, const HueCurve& curve)
{
    return std::ranges::any_of(colours.*curve.table, [](int value) { return value != 0; });
}

// The sliders don't need the tables. Those that a picture has follow all the same, so that the way back to them leads
// to what another program may have made, also after days.
auto ColourBand(std::array<int, 8> H::*values, int sign = 1)
{
    return [=](int band) {
        return DevelopNumber([=](const P& p) { return (p.AdvancedHSL.*values)[band] * sign; },
            [=](P& p, double value) {
                const H before = p.AdvancedHSL;
                p.AdvancedHSL.Mode = ColorMode::Bands;
                (p.AdvancedHSL.*values)[band] = qRound(value) * sign;
                for (const HueCurve& curve : HueCurves)
                    if (curve.sliders == values && HasTable(before, curve))
                        FollowEdit(p.AdvancedHSL, curve, before);
            });
    };
}

void EditCurve(P& params, const HueCurve& curve, const std::function<void(H&)>& edit)
{
    const H before = params.AdvancedHSL;
    edit(params.AdvancedHSL);
    params.AdvancedHSL.Mode = ColorMode::Curves;
    FollowEdit(params.AdvancedHSL, curve, before);
}

auto CurveBand(const HueCurve& curve)
{
    return [&curve](int band) {
        return DevelopNumber([=, &curve](const P& p) { return (p.AdvancedHSL.*curve.sliders)[band] / StoredPerShown; },
            [=, &curve](P& p, double value) {
                EditCurve(
                    p, curve, [&](H& colours) { (colours.*curve.sliders)[band] = qRound(value * StoredPerShown); });
            });
    };
}

DevelopNumber CurveHeight(const HueCurve& curve)
{
    return {[&curve](const P& p) { return p.AdvancedHSL.*curve.height / StoredPerShown; },
        [&curve](P& p, double value) {
            EditCurve(p, curve, [&](H& colours) {
                const int before = std::exchange(colours.*curve.height, qRound(value * StoredPerShown));
                for (QPointF& node : colours.*curve.nodes) // beyond the edges too, so that they come back as they were
                    node.ry() -= (colours.*curve.height - before) / 256.0;
            });
        }};
}

void AddColourCurves(CDevelopGroup& group)
{
    const auto* bands = new CBandsEditor(group,
        {{Str(150066, "Saturation"), CurveBand(HueCurves[0]), BySaturation},
            {Str(150071, "Brightness"), CurveBand(HueCurves[1]), ByLightness},
            {Str(150119, "Hue"), CurveBand(HueCurves[2]), ByHue}},
        HasCurves, [](const QColor& colour) { return colour.hsvHueF(); });
    const auto shown = [bands]() -> const HueCurve& { return HueCurves[size_t(bands->GetProperty())]; };
    group.BeginPart(HasCurves);
    for (const HueCurve& curve : HueCurves)
        group.ShowIf(group.AddSlider({Str(150262, "All colours"), CurveHeight(curve), -100}),
            [=, &curve](auto&) { return &curve == &shown(); });
    auto* control = new CurveControl(CurveControl::Kind::HueSaturation);
    group.Add(control);
    group.Show([=](const P& p) {
        control->SetKind(shown().kind);
        if (const CurveNodes nodes = UpsideDown(p.AdvancedHSL.*shown().nodes); nodes != control->GetPoints())
            control->SetPoints(nodes);
        std::vector<double> heights;
        for (const int value : p.AdvancedHSL.*shown().table)
            heights.push_back((value + 128) / 256.0);
        control->SetOverlay(std::move(heights));
    });
    QObject::connect(control, &CurveControl::CurveChanged, &group, [=, &group] {
        group.Change([&](P& p) {
            EditCurve(p, shown(), [&](H& colours) { colours.*shown().nodes = UpsideDown(control->GetPoints()); });
        });
    });
    QObject::connect(control, &CurveControl::EditEnded, &group, [&group] { group.Commit(Str(26366, "Curve")); });
    group.BeginPart();
}

// These two need bands.
void BeginWheels(CDevelopGroup& group)
{
    group.BeginPart([](const P& p) { return p.AdvancedHSL.Mode == ColorMode::Curves; });
    group.Add(Note(Str(150263, "This does nothing while “Colour bands” uses colour curves.")));
    group.BeginPart([](const P& p) { return p.AdvancedHSL.Mode != ColorMode::Curves; });
}

QToolButton* MakeHuePicker(
    CDevelopGroup& group, const QString& tip, std::function<CHueDisc*()> disc, std::function<void(double)> picked)
{
    return group.MakeToolButton(u"eyedropper"_s, tip, [=, &group] {
        auto tool = std::make_unique<CColorSelectTool>();
        tool->SetMode(CColorSelectTool::Colour);
        QObject::connect(tool.get(), &CColorSelectTool::ColourHovered, &group,
            [=](const QColor& colour) { disc()->SetMarker(ColorToHueTurns(colour)); });
        QObject::connect(tool.get(), &CColorSelectTool::PointerLeft, &group, [=] { disc()->SetMarker({}); });
        const auto hue = std::make_shared<double>();
        QObject::connect(tool.get(), &CColorSelectTool::ColourPicked, &group,
            [=](const QColor& colour) { *hue = ColorToHueTurns(colour); });
        QObject::connect(tool.get(), &CColorSelectTool::PickEnded, &group, [=] { picked(*hue); });
        return tool;
    });
}

WheelTone ToTone(const ToneWheelZone& zone)
{
    return {zone.Hue / 360.0, zone.Sat, zone.Light};
}

} // namespace

void FillColourBands(CDevelopGroup& group)
{
    const DevelopNumber method{[](const P& p) { return HasCurves(p) ? 0 : 1; },
        [](P& p, double chosen) {
            H& colours = p.AdvancedHSL;
            const bool hadCurves = HasCurves(p);
            colours.Mode = ColorMode(int(chosen));
            GetDevelopKey().SetDWORD(s_methodValue, uint32_t(chosen));
            for (const HueCurve& curve : HueCurves)
                if (!hadCurves && HasCurves(p) && !HasTable(colours, curve))
                    colours.*curve.table = MakeTable(colours, curve); // what the sliders say
        }};
    group.AddRow(Str(150031, "Method"),
        {group.Bind(
            MakeChoice({Str(26351, "Colour curves"), Str(26352, "Colour sliders")}), Str(150031, "Method"), method)});
    new CBandsEditor(group,
        {{Str(150066, "Saturation"), ColourBand(&H::SaturationSliders), BySaturation},
            {Str(150071, "Brightness"), ColourBand(&H::BrightnessSliders), ByLightness},
            {Str(150119, "Hue"), ColourBand(&H::HueSliders), ByHue},
            {Str(150065, "Contrast"), ColourBand(&H::ContrastSliders), ByLightness},
            {Str(150120, "Contrast balance"), ColourBand(&H::BalanceSliders, -1), {}}},
        std::not_fn(HasCurves));
    AddColourCurves(group);
}

void FillBlackAndWhite(CDevelopGroup& group)
{
    using B = CDevelopAdvancedBlackAndWhiteParams;
    new CBandsEditor(group,
        {{Str(150071, "Brightness"), GreyBand(&B::BrightnessBandValues), ByLightness},
            {Str(150065, "Contrast"), GreyBand(&B::ContrastStrengthBandValues), ByLightness},
            {Str(150120, "Contrast balance"), GreyBand(&B::ContrastBalanceBandValues, -1), {}}},
        [](auto&) { return true; });
    group.AddSliders({
        {Str(150121, "Toning"), DEVELOP_FIELD(AdvancedBlackAndWhite.TintAmount)},
        {Str(150122, "Toning hue"), DEVELOP_FIELD(AdvancedBlackAndWhite.TintHue), 0, 359,
            [](const P& p) { return p.AdvancedBlackAndWhite.TintAmount != 0; }, TrackGradient::Hue},
    });
}

void AddLocalColourBands(CDevelopGroup& group, DevelopCondition isShown, const LocalBand& number)
{
    using S = CSelectiveAdjustmentSettings;
    const DevelopCondition keepsColours = [&group](auto&) { return KeepsColours(group.Session()); };
    new CBandsEditor(group,
        {{Str(150066, "Saturation"), std::bind_front(number, &S::BandSaturation), BySaturation, keepsColours},
            {Str(150071, "Brightness"), std::bind_front(number, &S::BandBrightness), ByLightness},
            {Str(150119, "Hue"), std::bind_front(number, &S::BandHue), ByHue, keepsColours},
            {Str(150065, "Contrast"), std::bind_front(number, &S::BandContrast), ByLightness}},
        isShown);
}

// Which range is active, and those that are switched off, only the control knows.
void FillColourWheel(CDevelopGroup& group)
{
    auto* wheel = new CColorWheelControl;
    BeginWheels(group);
    group.Add(wheel);
    group.Show([wheel](const P& p) { wheel->Load(p.ColorWheel.Selections); });
    QObject::connect(wheel, &CColorWheelControl::Changed, &group,
        [&group, wheel] { group.Change([wheel](P& p) { p.ColorWheel.Selections = wheel->Store(); }); });
    QObject::connect(wheel, &CColorWheelControl::EditEnded, &group, [&group] { group.Commit(Str(150123, "Range")); });
    QObject::connect(wheel, &CColorWheelControl::ActiveChanged, &group, &CDevelopGroup::Refresh, Qt::QueuedConnection);

    QToolButton* invert = IconButton(u"circle-half"_s, Str(150124, "All other hues"));
    QObject::connect(invert, &QToolButton::clicked, wheel->Wheel(), &CColorWheel::InvertHueRange);
    QToolButton* mask = IconButton(u"eye"_s, Str(150125, "Hold to see what the range covers"));
    const auto showMask = [&group, wheel, mask] {
        group.Preview().Show(
            &CDevelopPreview::Viewing::colourRange, mask->isDown() ? wheel->Strip()->GetActivePosition() : -1);
    };
    QObject::connect(mask, &QToolButton::pressed, &group, showMask);
    QObject::connect(mask, &QToolButton::released, &group, showMask);
    group.AddRow({},
        {nullptr, invert, mask,
            MakeHuePicker(
                group, Str(150126, "Click on the colour to change"), [wheel] { return wheel->Wheel(); },
                [wheel](double hue) { wheel->Wheel()->SetHueCentre(hue); })});

    using S = ColorWheelSelection;
    const auto active = [&group, wheel](int S::*field) {
        return DevelopNumber(
            [=, &group](
                const P& p) { return (&p == &group.Session().GetDefaults() ? S() : wheel->GetActive()).*field; },
            [=](P& p, double value) {
                S range = wheel->GetActive();
                range.*field = qRound(value);
                wheel->SetActive(range);
                p.ColorWheel.Selections = wheel->Store();
            });
    };
    group.AddSliders({
        {Str(150127, "Smoothness"), active(&S::Smoothness)},
        {Str(150066, "Saturation"), active(&S::Saturation), -100},
        {Str(150119, "Hue"), active(&S::Hue), -100},
        {Str(150071, "Brightness"), active(&S::Brightness), -100},
        {Str(150065, "Contrast"), active(&S::Contrast), -100},
        {Str(150075, "Balance"), active(&S::ContrastBalance), -100, 100,
            [wheel](auto&) { return wheel->GetActive().Contrast != 0; }},
    });
}

void FillToneWheels(CDevelopGroup& group)
{
    using Range = CToneWheelControl::Range;
    auto* wheels = new CToneWheelControl;
    QComboBox* target = MakeChoice({Str(150049, "Shadows"), Str(150050, "Midtones"), Str(150051, "Highlights")});
    target->setAccessibleName(Str(150128, "Pick for"));
    const auto chosen = [=] { return wheels->Wheel(Range(target->currentIndex())); };
    BeginWheels(group);
    group.Add(wheels);
    group.AddRow(Str(150128, "Pick for"),
        {target, MakeHuePicker(group, Str(150129, "Click on a colour to tint with"), chosen, [=](double hue) {
             chosen()->SetHue(hue);
         })});
    group.Show([wheels, &group](const P& p) {
        if (group.Session().IsSettled())
            wheels->SetTones(
                {ToTone(p.ToneWheel.Shadows), ToTone(p.ToneWheel.Midtones), ToTone(p.ToneWheel.Highlights)});
    });
    QObject::connect(wheels, &CToneWheelControl::Changed, &group, [&group, wheels](Range range) {
        group.Change([&](P& p) {
            const WheelTone tone = wheels->GetTones()[range];
            *std::array{&p.ToneWheel.Shadows, &p.ToneWheel.Midtones, &p.ToneWheel.Highlights}[range]
                = {float(tone.hue * 360), float(tone.strength), float(tone.brightness)};
        });
    });
    QObject::connect(wheels, &CToneWheelControl::EditEnded, &group, [&group, target, wheels](Range range) {
        group.Commit((target->itemText(range) + u' ' + wheels->Wheel(range)->GetPartCaption()).trimmed());
    });
}

} // namespace orv
