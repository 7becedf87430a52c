// Red eyes, and the pages that prepare retouching: frequency separation and refining a selection.
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Filters/Blur/CMaskBlur.h"
#include "Common/PImage/Filters/Colour/CSubtractExplicit.h"
#include "Common/PImage/Filters/Params/BrushParams.h"
#include "Common/PImage/Filters/Params/RepairParams.h"
#include "Common/PImage/Filters/Repair/CDevelopRedEye.h"
#include "Common/PImage/Filters/Selection/CMorphology.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"
#include "Common/ZozuDez/Session/Filtering/FilterLimits.h"
#include "Common/ZozuDez/Session/Filtering/IEditFilter.h"
#include "Common/ZozuDez/Tools/View/CDMMultiRedEyeTool.h"

namespace orv {

using namespace Rows;

namespace {

using Page = CSliderTabFilterPage;

// "Centres" has a point for each eye, in shares of the picture; "Amounts" its size and darkening, as their sliders.
// The two sliders are those of the eye "Selected", and of the next.
QList<QPointF> AmountsOf(const FilterValues& values)
{
    QList<QPointF> amounts = values.Points("Amounts");
    amounts.resize(values.Points("Centres").size(), {25, 50});
    return amounts;
}

double RadiusOf(double size)
{
    return size / 100 * 0.05;
} // of the diagonal

void ChangeSelectedEye(Page& page)
{
    QList<QPointF> amounts = AmountsOf(page.Values());
    if (const int index = page.Values().Int("Selected"); index < amounts.size()) {
        amounts[index] = {page.Values()["Size"], page.Values()["Darkening"]};
        page.Change(page.Edited().SetPoints("Amounts", amounts));
    }
}

void ShowEyes(const Page& page, CDMMultiRedEyeTool& tool)
{
    const QSizeF picture = page.PictureSize();
    const QList<QPointF> amounts = AmountsOf(page.Values());
    std::vector<QRectF> marks;
    for (const QPointF centre : page.Values().Points("Centres")) {
        const double radius
            = RadiusOf(amounts[qsizetype(marks.size())].x()) * std::hypot(picture.width(), picture.height());
        const QPointF reach(radius / picture.width(), radius / picture.height());
        marks.emplace_back(centre - reach, centre + reach);
    }
    if (marks.size() != tool.GetMarkRects().size())
        tool.SetMarkRects(marks);
    for (int index = 0; const QRectF& mark : marks)
        tool.SetMarkRect(mark, index++);
    tool.SetMarksVisible(page.Values()["ShowOutlines"] != 0);
}

void MarkEyes(Page& page)
{
    using Tool = CDMMultiRedEyeTool;
    auto* tool = page.UseTool<Tool>(MultiRedEyeTool);
    if (!tool)
        return;
    page.Follow(tool, [&page, tool] { ShowEyes(page, *tool); });
    const auto change = [&page, tool](
                            const std::function<void(QList<QPointF> & centres, QList<QPointF> & amounts)>& edit) {
        QList<QPointF> centres = page.Values().Points("Centres"), amounts = AmountsOf(page.Values());
        edit(centres, amounts);
        FilterValues values = page.Edited().SetPoints("Centres", centres).SetPoints("Amounts", amounts);
        if (const int index = tool->GetSelected(); index >= 0 && index < amounts.size())
            values.Set("Selected", double(index)).Set("Size", amounts[index].x()).Set("Darkening", amounts[index].y());
        page.Change(values);
    };
    QObject::connect(tool, &Tool::MarkAdded, &page, [&page, change](int, QPointF centre) {
        change([&](auto& centres, auto& amounts) {
            centres << centre;
            amounts << QPointF(page.Values()["Size"], page.Values()["Darkening"]);
        });
    });
    QObject::connect(tool, &Tool::MarkSelected, &page, [change] { change([](auto&, auto&) {}); });
    QObject::connect(tool, &Tool::MarkMoved, &page,
        [change](int index, QPointF centre) { change([&](auto& centres, auto&) { centres[index] = centre; }); });
    QObject::connect(tool, &Tool::MarkDeleted, &page, [change](int index) {
        change([&](auto& centres, auto& amounts) {
            centres.removeAt(index);
            amounts.removeAt(index);
        });
    });
    QObject::connect(tool, &Tool::WheelTurned, &page, [&page](int delta) {
        const int steps = qRound(delta / 40.0); // three for a notch, and one for the least touch of a pad
        page.Change("Size", page.Values()["Size"] + (steps != 0 ? steps : delta > 0 ? 1 : -1));
        ChangeSelectedEye(page);
    });
}

void SetEyes(CRedEyeParams& params, const FilterCall& call)
{
    const QList<QPointF> centres = call.values.Points("Centres");
    params.m_centerPoints.assign(centres.begin(), centres.end());
    for (const QPointF amounts : AmountsOf(call.values)) {
        params.m_sizes.push_back(RadiusOf(amounts.x()));
        params.m_darkeningAmounts.push_back(amounts.y() / 100);
    }
}

constexpr double RedInTexts = 0x0000FF; // their lowest byte

// Only ever a preview: applying makes two layers.
CDIBPtr RenderFrequencies(const FilterCall& call)
{
    auto blur = call.Make<CGaussianBlurParams>();
    blur.m_radius = float(call.values["Radius"]);
    auto difference = call.Make<CSubtractExplicitParams>();
    difference.m_pSubtracted = CGaussianBlur().Apply(call.source, blur);
    return call.values["LowPass"] != 0 || !difference.m_pSubtracted
        ? difference.m_pSubtracted
        : CSubtractExplicit().Apply(call.source, difference);
}

CDIBPtr RenderRefined(const FilterCall& call)
{
    auto size = call.Make<CMorphologyParams>();
    size.m_amount = call.values.Int("Size");
    const CDIBPtr mask = size.m_amount != 0 ? CMorphology().Apply(call.source, size) : call.source;
    auto feather = call.Make<CMaskBlurParams>();
    feather.m_radius = FeatherRadius(call.info.fullSize, call.values.Int("Feathering"));
    return call.values["Feathering"] > 0 ? CMaskBlur().Apply(mask, feather) : mask;
}

} // namespace

void DescribeRepairs(FilterDescriptions& pages)
{
    FilterDescription& eyes
        = pages.Add("REDEYE", 102, "RedEye", Str(26621, "Red eye"))
              .Runs(KindOf<CDevelopRedEye>(SetEyes))
              .Tool(MarkEyes)
              .With({Hint(Str(143190,
                         "Click each red eye. The mouse wheel changes the circle's size, and Delete takes it away.")),
                  Slider("Size", Str(26393, "Size"), 1, 100).Field("").Default(25).Then(ChangeSelectedEye),
                  Slider("Darkening", Str(26997, "Darkening"), 0, 100).Field("").Default(50).Then(ChangeSelectedEye),
                  Switch("ShowOutlines", Str(143191, "Show the circles")).Field("").Default(1),
                  StoredList("Centres", 0, 1), StoredList("Amounts", 0, 100), Stored("Selected", 0, 10000)});
    eyes.info.traits = {.ignoresSelection = true};
    eyes.info.usesPresets = false;
    eyes.info.needsColour = true;
    eyes.hasEffect = [](const FilterValues& values) { return !values.Points("Centres").isEmpty(); };

    FilterDescription& split
        = pages.Add("FREQUENCY_SEPERATION", 136, "FrequencySeparation", Str(143192, "Split by frequency"))
              .With({Hint(Str(143193, "Makes two layers: one with the colours and tones, one with the fine detail.")),
                  Slider("Radius", Str(26724, "Radius"), 1, 200).Default(20),
                  Options(
                      "LowPass", Str(143194, "Show"), {Str(143058, "Fine detail"), Str(143195, "Colours and tones")})
                      .Default(1)});
    split.info.traits = {.ignoresSelection = true, .showsLayerAlone = true};
    split.render = RenderFrequencies;
    split.margin = [](const FilterValues& values) { return 2 * values["Radius"]; };
    split.frequencySplit = [](const FilterValues& values) {
        return FrequencySplit{float(values["Radius"]), values["LowPass"] != 0};
    };

    FilterDescription& refine
        = pages.Add("REFINE_SELECTION", 135, "RefineSelection", Str(26394, "Refine selection"))
              .With({Slider("Size", Str(26393, "Size"), -100, 100),
                  Slider("Feathering", Str(26957, "Feathering"), 0, 100), Group(Str(143169, "View")),
                  Options("HightlightSel", Str(143196, "Colour over"),
                      {Str(143254, "What isn't selected"), Str(143255, "What is selected")})
                      .Remembered(),
                  Colour("Colour", Str(26136, "Colour")).Default(RedInTexts).Remembered(),
                  Slider("Opacity", Str(26906, "Opacity"), 10, 100).Default(60).Remembered()});
    refine.info.traits = {.filtersSelection = true};
    refine.info.startsAfresh = true;
    refine.veil = [](const FilterValues& values) {
        return SelectionVeil{ToQuad(values.Colour("Colour")), values.Int("Opacity"), values["HightlightSel"] != 0};
    };
    refine.hasEffect = IsSet({"Size", "Feathering"});
    refine.render = RenderRefined;
}

} // namespace orv
