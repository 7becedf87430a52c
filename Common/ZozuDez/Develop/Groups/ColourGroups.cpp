// The groups that treat colours one by one: in eight bands, by ranges on a wheel, and by how bright they are.
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Widgets.h"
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
    CBandsEditor(
        CDevelopGroup& group, std::vector<BandProperty> properties,
        DevelopCondition isShown = [](auto&) { return true; })
        : QObject(&group)
        , m_group(group)
        , m_properties(std::move(properties))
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
    }

private:
    [[nodiscard]] HueSegment FindBands(QPointF part) const
    {
        const QColor colour = m_group.Preview().GetSourceColourAt(part);
        return colour.isValid() ? FindHueSegment(ColorToHueTurns(colour)) : HueSegment();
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
    QComboBox* const m_pChoice = MakeChoice();
    std::vector<CMirellFancySlider*> m_sliders;
    HueSegment m_dragged;
    P m_beforeDrag;
};

// Old settings draw curves over the hues; whoever touches the bands leaves those.
auto ColourBand(std::array<int, 8> CDevelopAdvancedHSLParams::*values, int sign = 1)
{
    return [=](int band) {
        return DevelopNumber([=](const P& p) { return (p.AdvancedHSL.*values)[band] * sign; },
            [=](P& p, double value) {
                p.AdvancedHSL.Mode = ColorMode::Bands;
                (p.AdvancedHSL.*values)[band] = qRound(value) * sign;
            });
    };
}

auto GreyBand(std::array<int, 8> CDevelopAdvancedBlackAndWhiteParams::*values, int sign = 1)
{
    return [=](int band) {
        return DevelopNumber([=](auto& p) -> decltype(auto) { return (p.AdvancedBlackAndWhite.*values)[band]; }, sign);
    };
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
    using H = CDevelopAdvancedHSLParams;
    new CBandsEditor(group,
        {{Str(150066, "Saturation"), ColourBand(&H::SaturationSliders), BySaturation},
            {Str(150071, "Brightness"), ColourBand(&H::BrightnessSliders), ByLightness},
            {Str(150119, "Hue"), ColourBand(&H::HueSliders), ByHue},
            {Str(150065, "Contrast"), ColourBand(&H::ContrastSliders), ByLightness},
            {Str(150120, "Contrast balance"), ColourBand(&H::BalanceSliders, -1), {}}});
}

void FillBlackAndWhite(CDevelopGroup& group)
{
    using B = CDevelopAdvancedBlackAndWhiteParams;
    new CBandsEditor(group,
        {{Str(150071, "Brightness"), GreyBand(&B::BrightnessBandValues), ByLightness},
            {Str(150065, "Contrast"), GreyBand(&B::ContrastStrengthBandValues), ByLightness},
            {Str(150120, "Contrast balance"), GreyBand(&B::ContrastBalanceBandValues, -1), {}}});
    group.AddSliders({
        {Str(150121, "Toning"), DEVELOP_FIELD(AdvancedBlackAndWhite.TintAmount)},
        {Str(150122, "Toning hue"), DEVELOP_FIELD(AdvancedBlackAndWhite.TintHue), 0, 359,
            [](const P& p) { return p.AdvancedBlackAndWhite.TintAmount != 0; }, TrackGradient::Hue},
    });
}

void AddLocalColourBands(CDevelopGroup& group, DevelopCondition isShown, const LocalBand& number)
{
    using S = CSelectiveAdjustmentSettings;
    new CBandsEditor(group,
        {{Str(150066, "Saturation"), std::bind_front(number, &S::BandSaturation), BySaturation},
            {Str(150071, "Brightness"), std::bind_front(number, &S::BandBrightness), ByLightness},
            {Str(150119, "Hue"), std::bind_front(number, &S::BandHue), ByHue},
            {Str(150065, "Contrast"), std::bind_front(number, &S::BandContrast), ByLightness}},
        std::move(isShown));
}

// Which range is active, and those that are switched off, only the control knows.
void FillColourWheel(CDevelopGroup& group)
{
    auto* wheel = new CColorWheelControl;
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
    QObject::connect(wheels, &CToneWheelControl::EditEnded, &group,
        [&group, target](Range range) { group.Commit(target->itemText(range)); });
}

} // namespace orv
