// The four pages of the light equaliser: four ways to the same two curves.
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Filters/Tone/CLCELightCurve.h"
#include "Common/PImage/Filters/Tone/CLCEParams.h"
#include "Common/PImage/Filters/Tone/CLevelClipping.h"
#include "Common/PImage/Filters/Tone/CLocalContrastEnhancement.h"
#include "Common/PImage/Filters/Tone/LevelStatistics.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/Controls/CLCELightCurveCtl.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/FilterRow.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"
#include "Common/ZozuDez/View/Pickers/CDragTool.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QStringLiteral>

namespace orv {

using namespace Rows;
using enum LightSide;

namespace {

using Page = CSliderTabFilterPage;
using Shape = void (*)(CLCELightCurve& curves, const FilterValues& values);

// What the hand does to a tone, on the curves or on the picture.
struct Gestures {
    void (*drag)(Page& page, LightSide side, int level, double pixelsUp);
    void (*pick)(Page& page, LightSide side, int level, Qt::KeyboardModifiers keys); // by a double click
};

constexpr int MostBands = 9;

double MayClip(LightSide side)
{
    return side == Brightening ? 0.005 : 0.02;
}

const char* MasterKey(LightSide side)
{
    return side == Brightening ? "Brightening" : "Darkening";
}

std::string BandKey(LightSide side, int band)
{
    return Numbered(side == Brightening ? "BrightenBand" : "DarkenBand", band + 1);
}

// Set while the bands are what the side's slider makes of the picture. So spelt in stored settings.
const char* FittedKey(LightSide side)
{
    return side == Brightening ? "AutoBrigthening" : "AutoDarkening";
}

// Measures a picture, and shapes the curves for it.
struct Equalizer {
    CLocalContrastEnhancement filter;
    CLCELightCurve curves;
    CLCEParams params;

    bool Measure(const CDIBPtr& picture, const FilterValues& values, const Progress& progress = {})
    {
        const double reach = values.Find("Scale") ? std::pow((values["Scale"] * 8 + 20) / 100, 2) : 1;
        params.m_radius = params.m_radius2 = int(reach * std::min(picture->GetWidth(), picture->GetHeight()) / 2);
        params.m_colorPriority = values.Find("Amount") ? 0 : 1;
        params.m_progress = progress;
        filter.EnableCaching(true);
        if (!filter.ProcessImage(picture, params))
            return false;
        curves.SetPerceptual(true);
        curves.SetImageStatistics(filter.GetStatistics());
        return true;
    }
    void Reshape(Shape shape, const FilterValues& values)
    {
        curves.ResetCurve(Brightening);
        curves.ResetCurve(Darkening);
        shape(curves, values);
    }
};

// Those of the previews: a rough one and a sharp one take turns, and each has its own measures.
class CPreviewEqualizers {
public:
    Equalizer& For(const FilterCall& call)
    {
        const auto known = std::ranges::find(m_sizes, call.info.renderSize);
        m_last = known == m_sizes.end() ? 1 - m_last : size_t(known - m_sizes.begin());
        m_sizes[m_last] = call.info.renderSize;
        return m_equalizers[m_last];
    }

private:
    std::array<Equalizer, 2> m_equalizers;
    std::array<QSize, 2> m_sizes;
    size_t m_last = 0;
};

// The window's own, on a small copy: for automatic values, the display and the pointer.
class CSampledEqualizer : public QObject {
public:
    static Equalizer& Of(Page& page)
    {
        auto* own = static_cast<CSampledEqualizer*>(page.findChild<QObject*>(QStringLiteral("sample")));
        if (!own) {
            own = new CSampledEqualizer;
            own->setObjectName("sample");
            own->setParent(&page);
            page.FollowPicture(own, [own, &page] { own->m_sample = page.Pictures().GetSourceThumbnail(SampleSide); });
        }
        if (own->m_sample)
            own->m_equalizer.Measure(own->m_sample, page.Values()); // costs nothing the second time
        return own->m_equalizer;
    }

private:
    CDIBPtr m_sample;
    Equalizer m_equalizer;
};

std::optional<CLocalContrastEnhancement::MapValues> LevelsAt(Page& page, QPointF relative)
{
    const CLocalContrastEnhancement& filter = CSampledEqualizer::Of(page).filter;
    const CDIBPtr& map = filter.GetMaps().white;
    return map ? filter.GetMapValuesAt({int(relative.x() * map->GetWidth()), int(relative.y() * map->GetHeight())})
               : std::nullopt;
}

FilterDescription& AddPage(FilterDescriptions& pages, const char* name, const QString& tab, Shape shape)
{
    FilterDescription& page = pages.Add("LCE", 115, name, Str(26978, "Light equaliser"));
    page.command = "LCE";
    page.info.tab = tab;
    page.info.hasWarning = true;
    page.render = [shape](const FilterCall& call) {
        Equalizer forOnce;
        Equalizer& own = call.info.isPreview ? call.Remembered<CPreviewEqualizers>().For(call) : forOnce;
        if (!own.Measure(call.source, call.values, PartOf(call.info.progress, 0, 0.6)))
            return CDIBPtr();
        own.Reshape(shape, call.values);
        CLCEParams params = own.params;
        params.m_brighteningCurve = own.curves.GetCurveTable(Brightening);
        params.m_darkeningCurve = own.curves.GetCurveTable(Darkening);
        params.m_contrast = call.values.Int("Contrast");
        params.m_fillLight = call.values.Int("FillLight");
        params.m_warning = call.showsClipping;
        params.m_progress = PartOf(call.info.progress, 0.6, 1);
        return own.filter.Apply(call.source, params);
    };
    page.prepare = [](const FilterCall& call) {
        (void)call.Remembered<CPreviewEqualizers>().For(call).Measure(call.source, call.values, call.info.progress);
    };
    return page;
}

// Qt tells only of modifiers whether they are held.
class CHeldKey final : public QObject {
public:
    static constexpr int Key = Qt::Key_A;

    explicit CHeldKey(QWidget* page)
        : QObject(page)
        , m_page(page)
    {
        qApp->installEventFilter(this);
    }
    [[nodiscard]] static bool IsDown(const Page& page)
    {
        const auto children = page.children();
        return std::ranges::any_of(children, [](QObject* child) {
            const auto* key = dynamic_cast<CHeldKey*>(child);
            return key && key->m_isDown;
        });
    }

protected:
    bool eventFilter(QObject* /*object*/, QEvent* event) override
    {
        if (event->type() == QEvent::WindowDeactivate)
            m_isDown = false;
        if (event->type() != QEvent::ShortcutOverride && event->type() != QEvent::KeyPress
            && event->type() != QEvent::KeyRelease)
            return false;
        const auto& key = *static_cast<QKeyEvent*>(event);
        if (event->type() == QEvent::KeyRelease) {
            m_isDown = m_isDown && (key.key() != Key || key.isAutoRepeat());
            return false;
        }
        const QWidget* focus = QApplication::focusWidget();
        const bool isTyping // a text, or the beginning of an entry of a list
            = focus && (focus->testAttribute(Qt::WA_InputMethodEnabled) || focus->inherits("QComboBox"));
        if (key.key() != Key || key.modifiers() != Qt::NoModifier || !m_page->isVisible() || !m_page->isActiveWindow()
            || isTyping)
            return false;
        m_isDown = true;
        event->accept();
        return true;
    }

private:
    QWidget* m_page;
    bool m_isDown = false;
};

FilterRow CurveDisplay(Shape shape, const Gestures& hand)
{
    return Control([shape, hand](Page& page) {
        new CHeldKey(&page);
        auto* display = new CLCELightCurveCtl;
        display->dragged = [&page, hand](LightSide side, int level, double by) { hand.drag(page, side, level, by); };
        display->doubleClicked = [&page, hand](LightSide side, int level) {
            hand.pick(page, side, level, QGuiApplication::keyboardModifiers());
        };
        page.Follow(display, [&page, display, shape] {
            Equalizer& own = CSampledEqualizer::Of(page);
            own.Reshape(shape, page.Values());
            const LevelStatistics* tones = own.curves.GetStatistics();
            display->SetCurves(own.curves.GetCurve(Brightening), own.curves.GetCurve(Darkening),
                tones ? tones->luminance : LevelCounts());
        });
        return display;
    });
}

// The left button brightens, the right one or Shift darkens.
FilterRow::Action DragOnPicture(const Gestures& hand)
{
    return [hand](Page& page) {
        auto* tool = page.UseTool<CDragTool>(DragTool);
        if (!tool)
            return;
        tool->SetCursor(Qt::SizeVerCursor);
        QObject::connect(
            tool, &CDragTool::Reported, &page, [&page, hand, lastY = 0.0](const DragToolEvent& event) mutable {
                const bool isDrag = event.kind == DragToolEvent::DragMoved;
                const auto levels = LevelsAt(page, isDrag ? event.startRelative : event.currentRelative);
                const bool darkens = event.buttons & Qt::RightButton || event.modifiers & Qt::ShiftModifier;
                const int level = !levels ? -1 : darkens ? levels->minimum : levels->maximum;
                for (QWidget* child : page.findChildren<QWidget*>())
                    if (auto* display = dynamic_cast<CLCELightCurveCtl*>(child))
                        display->SetMarker(level);
                const double by = std::exchange(lastY, event.current.y()) - event.current.y();
                if (levels && event.kind == DragToolEvent::DoubleClick)
                    hand.pick(page, darkens ? Darkening : Brightening, level, event.modifiers);
                if (levels && (isDrag || event.kind == DragToolEvent::Wheel))
                    hand.drag(page, darkens ? Darkening : Brightening, level, isDrag ? by : event.wheelDelta / 40.0);
            });
    };
}

// Three sliders

FilterValues ValuesOf(const CLCELightCurve::LevelAmounts& amounts)
{
    return {{"Shadows", amounts.shadows * 100}, {"Midtones", amounts.midtones * 100},
        {"Highlights", amounts.highlights * 100}};
}

CLCELightCurve::LevelAmounts AmountsOf(const FilterValues& values)
{
    return {values["Shadows"] / 100, values["Midtones"] / 100, values["Highlights"] / 100};
}

void PickAmounts(Page& page)
{
    if (auto* tool = page.UseTool<CDragTool>(DragTool))
        QObject::connect(tool, &CDragTool::Reported, &page, [&page](const DragToolEvent& event) {
            const bool both = event.kind == DragToolEvent::DoubleClick;
            if (const auto levels = event.buttons || both ? LevelsAt(page, event.currentRelative) : std::nullopt)
                page.Change(ValuesOf(CSampledEqualizer::Of(page).curves.GetLevelAmountsAt(
                    both || event.buttons & Qt::RightButton ? levels->minimum : -1,
                    both || event.buttons & Qt::LeftButton ? levels->maximum : -1, AmountsOf(page.Values()))));
        });
}

// Bands

void ShapeByBands(CLCELightCurve& curves, const FilterValues& values)
{
    for (const LightSide side : {Brightening, Darkening}) {
        std::vector<double> weights;
        for (int band = 0; band < values.Int("NumToneBands"); ++band)
            weights.push_back(values[BandKey(side, band)] / 100);
        curves.SetBands(side, weights);
    }
}

void FitBands(Page& page, LightSide side)
{
    FilterValues values = page.Edited();
    std::vector<double> weights = CSampledEqualizer::Of(page).curves.FitBands(
        side, MayClip(side), values.Int("NumToneBands"), std::pow(values[MasterKey(side)] / 100, 2));
    if (weights.empty()) // there is no picture to measure
        return;
    weights.resize(MostBands);
    for (int band = 0; band < MostBands; ++band)
        values.Set(BandKey(side, band), weights[size_t(band)] * 100);
    page.Change(values.Set(FittedKey(side), double(values[MasterKey(side)] != 0)));
}

void FitAllBands(Page& page)
{
    FitBands(page, Brightening);
    FitBands(page, Darkening);
}

// Settings of another picture: what was set by hand stays.
void FitLoadedBands(Page& page)
{
    for (const LightSide side : {Brightening, Darkening})
        if (page.Values()[FittedKey(side)] != 0)
            FitBands(page, side);
}

double AutomaticBrightening(Page& page)
{
    return 100 * std::sqrt(std::abs(CSampledEqualizer::Of(page).curves.GetAutomaticCompression(Brightening)));
}

void FindBands(Page& page)
{
    const double darkening = 50 * std::abs(CSampledEqualizer::Of(page).curves.GetAutomaticCompression(Darkening));
    page.Change(page.Edited().Set("Brightening", AutomaticBrightening(page)).Set("Darkening", darkening));
    FitAllBands(page);
    FilterValues found;
    for (int band = 0; band < MostBands; ++band)
        for (const LightSide side : {Brightening, Darkening})
            found.Set(BandKey(side, band), page.Values()[BandKey(side, band)]);
    page.TakeFound(found);
}

void DragBands(Page& page, LightSide side, int level, double by)
{
    FilterValues values = page.Edited();
    const int count = values.Int("NumToneBands");
    const bool isForAll = CHeldKey::IsDown(page);
    for (int band = 0; band < count; ++band) {
        const double distance = isForAll ? 0 : (band * 255.0 / (count - 1) - level) / 30;
        values.Set(BandKey(side, band),
            values[BandKey(side, band)] + (side == Brightening ? by : -by) * 0.5 * std::exp(-distance * distance / 2));
    }
    page.Change(values.Set(FittedKey(side), 0.0));
}

void PickBands(Page& page, LightSide side, int level, Qt::KeyboardModifiers /*keys*/)
{
    const double amount
        = CSampledEqualizer::Of(page).curves.GetBandValue(side, page.Values().Int("NumToneBands"), level);
    page.Change(MasterKey(side), 100 * std::sqrt(std::max(amount, 0.0)));
    FitBands(page, side);
}

constexpr Gestures OnBands{DragBands, PickBands};

FilterRow BandSliders(LightSide side)
{
    return Control([side](Page& page) {
        using Line = CMirellSpinControlAndSlider;
        auto* box = new QWidget;
        box->setFixedHeight(104);
        auto* row = new QHBoxLayout(box);
        row->setContentsMargins(0, 2, 0, 2);
        row->setSpacing(0);
        const double sign = side == Brightening ? 1 : -1;
        for (int band = 0; band < MostBands; ++band) {
            const QString name
                = (side == Brightening ? Str(143022, "Brighten band %1") : Str(143023, "Darken band %1")).arg(band + 1);
            auto* slider = new Line(name, {std::min(sign * 100, 0.0), std::max(sign * 100, 0.0)}, Line::Style::Upright);
            slider->setMinimumWidth(20);
            row->addWidget(slider, 1);
            for (const auto signal : {&Line::ValueChanging, &Line::ValueChanged})
                QObject::connect(slider, signal, &page, [=, &page](double value) {
                    page.Change(page.Edited().Set(BandKey(side, band), value * sign).Set(FittedKey(side), 0.0));
                });
            page.Follow(slider, [=, &page] {
                slider->setVisible(band < page.Values().Int("NumToneBands"));
                if (const double value = page.Values().Int(BandKey(side, band)) * sign; slider->GetValue() != value)
                    slider->SetValue(value);
            });
        }
        return box;
    });
}

// Curves: from sliders, with bumps on top that were dragged

const char* BumpsKey(LightSide side)
{
    return side == Brightening ? "BrightenBumps" : "DarkenBumps";
}

const char* AmplitudeKey(LightSide side)
{
    return side == Brightening ? "BrightAmplitude" : "DarkAmplitude";
}

double AmplitudeOf(const FilterValues& values, LightSide side)
{
    const double more = values[AmplitudeKey(side)] / 100 - 1;
    return 1 + (more <= 0 ? more : side == Brightening ? more * 4 : more * more * more * 5);
}

void ShapeBySliders(CLCELightCurve& curves, const FilterValues& values)
{
    std::array<std::vector<CLCELightCurve::Bump>, 2> bumps;
    for (const LightSide side : {Brightening, Darkening}) {
        curves.BuildCurve(
            side, std::pow(values[MasterKey(side)] / 100, 2), MayClip(side), AmplitudeOf(values, side), 5);
        for (const QPointF bump : values.Points(BumpsKey(side)))
            bumps[size_t(side)].push_back({int(bump.x()), std::min(bump.y(), 5.0)});
    }
    curves.AddCurveBumps(bumps[0], bumps[1], 30);
}

void DragBump(Page& page, LightSide side, int level, double by)
{
    if (CHeldKey::IsDown(page)) // all of the curve
        return page.Change(AmplitudeKey(side), page.Values()[AmplitudeKey(side)] + (side == Brightening ? by : -by));
    QList<QPointF> bumps = page.Values().Points(BumpsKey(side));
    if (bumps.isEmpty() || bumps.last().x() != level)
        bumps << QPointF(level, 0);
    bumps.last().ry() += (side == Brightening ? by : -by) / 80;
    page.Change(page.Edited().SetPoints(BumpsKey(side), bumps));
}

// The slider that serves this tone, in place of what was dragged; with Ctrl one more bump there.
void PickBump(Page& page, LightSide side, int level, Qt::KeyboardModifiers keys)
{
    const CLCELightCurve& curves = CSampledEqualizer::Of(page).curves;
    QList<QPointF> bumps;
    if (keys & Qt::ControlModifier) {
        constexpr double Width = 40;
        const double most = side == Brightening ? 0.5 : 0.2;
        bumps = page.Values().Points(BumpsKey(side));
        bumps << QPointF(level, std::min(most, curves.FindClippingScale(side, MakeBump(level, Width), MayClip(side))));
        return page.Change(page.Edited().SetPoints(BumpsKey(side), bumps));
    }
    if (const auto reach = curves.FindReach(side, level, MayClip(side), AmplitudeOf(page.Values(), side)))
        page.Change(page.Edited().Set(MasterKey(side), 100 * std::sqrt(*reach)).SetPoints(BumpsKey(side), bumps));
}

constexpr Gestures OnCurves{DragBump, PickBump};

double AutomaticAmount(Page& page)
{
    return 100 * CLCELightCurve::GetAutomaticAmount(page.Pictures().GetSourceThumbnail(SampleSide));
}

// The page opens with what suits the picture. What is done afterwards stays, also when its tab is shown again.
void FindFirstAmount(Page& page)
{
    constexpr auto mark = "hasAmount";
    if (page.property(mark).toBool())
        return;
    page.setProperty(mark, true);
    page.Change("Amount", AutomaticAmount(page));
}

} // namespace

void DescribeEqualizer(FilterDescriptions& pages)
{
    FilterDescription& one = AddPage(pages, "LCEOneStep", Str(143024, "1 step"),
        [](CLCELightCurve& curves, const FilterValues& values) {
            curves.SetAmount(std::pow(values["Amount"] / 100, 2));
        })
                                 .Tool(FindFirstAmount)
                                 .With({Slider("Amount", Str(26723, "Amount"), 0, 100).Percent(), Stored("Auto", 0, 1),
                                     Button(Str(27288, "Automatic"), [](Page& page) {
                                         page.TakeFound({{"Amount", AutomaticAmount(page)}});
                                     })});
    one.info.startsAfresh = true;
    one.hasEffect = IsSet({"Amount"});

    FilterDescription& three
        = AddPage(pages, "LCESimple", Str(27198, "Basic"),
            [](CLCELightCurve& curves, const FilterValues& values) { curves.SetCurvesFromLevels(AmountsOf(values)); })
              .Tool(PickAmounts)
              .Preset(Str(27170, "Brighten shadows"), {{"Shadows", 30}, {"Midtones", 20}})
              .Preset(Str(27171, "Darken highlights"), {{"Highlights", -30}})
              .Preset(Str(27180, "Balance the light"), {{"Shadows", 30}, {"Midtones", 20}, {"Highlights", -30}})
              .With({Slider("Shadows", Str(27218, "Shadows"), -100, 100).Percent(),
                  Slider("Midtones", Str(26182, "Midtones"), -100, 100).Percent(),
                  Slider("Highlights", Str(27219, "Highlights"), -100, 100).Percent(), Stored("Auto", 0, 1),
                  Button(Str(27288, "Automatic"),
                      [](Page& page) {
                          if (const auto amounts = CSampledEqualizer::Of(page).curves.GetAutomaticLevelAmounts())
                              page.TakeFound(ValuesOf(*amounts));
                      }),
                  Hint(Str(143025, "Click what should be brighter; right-click what should be darker."))});
    three.hasEffect = IsSet({"Shadows", "Midtones", "Highlights"});

    const FilterRow hint
        = Hint(Str(143026, "Drag up in the picture to brighten a tone; drag down with the right button to darken it."));
    const FilterRow more = Hint(
        Str(143253, "Double-click a tone to set the slider for it. Hold A while you drag to move all tones together."));
    std::vector<FilterChoice> counts;
    for (const int count : {2, 3, 5, 7, 9})
        counts.push_back({count, QString::number(count)});
    FilterDescription& bands
        = AddPage(pages, "LCEBands", Str(143027, "Bands"), ShapeByBands)
              .Tool(DragOnPicture(OnBands))
              .With({Slider("Brightening", Str(26996, "Brightening"), 0, 100).Then([](Page& page) {
                         FitBands(page, Brightening);
                     }),
                  Slider("Darkening", Str(26997, "Darkening"), 0, 100).Then([](Page& page) {
                      FitBands(page, Darkening);
                  }),
                  BandSliders(Brightening), CurveDisplay(ShapeByBands, OnBands), BandSliders(Darkening),
                  Choice("NumToneBands", Str(143027, "Bands"), counts).Default(5).Remembered().Then(FitAllBands),
                  Slider("Contrast", Str(26799, "Contrast"), -50, 50),
                  Slider("FillLight", Str(27216, "Fill light"), 0, 100), Stored("Auto", 0, 1),
                  Button(Str(27288, "Automatic"), FindBands), hint, more});
    std::vector<std::string> keys{"Contrast", "FillLight"};
    for (int band = 0; band < MostBands; ++band)
        for (const LightSide side : {Brightening, Darkening})
            bands.With({Stored(keys.emplace_back(BandKey(side, band)), 0, 100, 2)});
    bands.With({Stored(FittedKey(Brightening), 0, 1), Stored(FittedKey(Darkening), 0, 1)});
    bands.hasEffect = IsSet(keys);
    bands.whenLoaded = FitLoadedBands;

    FilterDescription& curves
        = AddPage(pages, "LCECurves", Str(8145, "Curves"), ShapeBySliders)
              .Tool(DragOnPicture(OnCurves))
              .With({Slider("Brightening", Str(26996, "Brightening"), 0, 100),
                  Slider("BrightAmplitude", Str(143028, "Its height"), 1, 200)
                      .Default(100)
                      .EnabledIf(IsSet({"Brightening"})),
                  CurveDisplay(ShapeBySliders, OnCurves), Slider("Darkening", Str(26997, "Darkening"), 0, 100),
                  Slider("DarkAmplitude", Str(143029, "Its depth"), 1, 200)
                      .Default(100)
                      .EnabledIf(IsSet({"Darkening"})),
                  Slider("Scale", Str(143030, "Scale"), 1, 10).Default(10),
                  Slider("Contrast", Str(26799, "Contrast"), -50, 50),
                  Slider("FillLight", Str(27216, "Fill light"), 0, 100),
                  Button(Str(27288, "Automatic"),
                      [](Page& page) { // in place of what was dragged, too
                          page.Change(page.Edited()
                                          .Set("Brightening", AutomaticBrightening(page))
                                          .Set("BrightAmplitude", 100.0)
                                          .Set("Darkening", 0.0)
                                          .Set("DarkAmplitude", 100.0)
                                          .SetPoints(BumpsKey(Brightening), {})
                                          .SetPoints(BumpsKey(Darkening), {}));
                      }),
                  hint, more, StoredList("BrightenBumps", -6, 255), StoredList("DarkenBumps", -6, 255)});
    curves.hasEffect = [isSet = IsSet({"Brightening", "Darkening", "Contrast", "FillLight"})](
                           const FilterValues& values) {
        return isSet(values) || !values.Numbers("BrightenBumps").isEmpty() || !values.Numbers("DarkenBumps").isEmpty();
    };
}

} // namespace orv
