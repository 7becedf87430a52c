// Pages that only set up a brush. Its strokes are the session's; applying makes them one step.
#include "Common/PImage/Convert.h"
#include "Common/PImage/Drawing/BrushKind.h"
#include "Common/PImage/Effects/PlaneFilters.h"
#include "Common/PImage/Filters/Tone/CCurveVisualizer.h"
#include "Common/PImage/Filters/Tone/CurveTables.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/FilterRow.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"
#include "Common/ZozuDez/Session/IEditTool.h"
#include "Common/ZozuDez/Session/IFilterCB.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingTool.h"
#include "Common/ZozuDez/Tools/Drawing/DrawingOptions.h"

#include <QObject>
#include <QScopedValueRollback>

namespace orv {

using namespace Rows;

namespace {

using Page = CSliderTabFilterPage;
using SetOptions = void (*)(DrawingOptions& options, const FilterValues& values);

void UseBrush(Page& page, SetOptions set)
{
    IFilterTools* tools = page.Host().GetFilterHost().FilterTools();
    if (!tools || tools->GetTool(ToolFamily::Drawing)) // after an undo it keeps the place that it copies from
        return;
    auto* brush = dynamic_cast<CDrawingTool*>(tools->CreateTool(ToolFamily::Drawing, PageBrushTool));
    if (!brush)
        return;
    const auto isSetting = std::make_shared<bool>();
    page.Follow(brush, [=, &page] {
        const QScopedValueRollback setting(*isSetting, true);
        brush->ChangeOptions([&](DrawingOptions& options) {
            options = {.Feathering = page.Values().Int("FeatheringRadius")};
            set(options, page.Values());
        });
        brush->SetNibWidth(qRound(page.Values()["NibWidth"] / 100 * brush->GetMaxNibWidth()));
    });
    QObject::connect(brush, &CDrawingTool::OptionsChanged, &page, [=, &page] { // by the wheel
        if (!*isSetting)
            page.Change(page.Edited()
                            .Set("NibWidth", 100.0 * brush->GetDrawingOptions().NibWidth / brush->GetMaxNibWidth())
                            .Set("FeatheringRadius", double(brush->GetDrawingOptions().Feathering)));
    });
}

FilterDescription& AddBrushPage(FilterDescription& page, SetOptions set, const QString& hint)
{
    page.info.traits = {.ignoresSelection = true, .paintsInView = true, .previewsItself = true, .allowsUndo = true};
    page.render = [](const FilterCall& call) { return call.source; };
    return page.Tool([set](Page& own) { UseBrush(own, set); })
        .With({Group(Str(8211, "Brush")), Hint(hint),
            Slider("NibWidth", Str(26393, "Size"), 0.1, 100).Decimals(1).Default(20),
            Slider("FeatheringRadius", Str(26957, "Feathering"), 0, 100).Default(20), Group(Str(143206, "Settings"))});
}

FilterRow BrushChoice(std::initializer_list<BrushKind> kinds, BrushKind standard)
{
    std::vector<FilterChoice> choices;
    for (const BrushKind kind : kinds)
        choices.push_back({int(kind), GetBrushName(kind)});
    return Choice("Brush", Str(143034, "Kind"), choices).Default(int(standard));
}

// Dodging and burning remember how far they reach from the shadows and from the highlights.
const char* RangeKey(const FilterValues& values)
{
    const bool fromHighlights = values.Int("Tones") == 2;
    return values.Int("Brush") == int(BrushKind::Dodge) ? (fromHighlights ? "DHRange" : "DSRange")
                                                        : (fromHighlights ? "BHRange" : "BSRange");
}

// Light where the brush would change the picture.
CDIBPtr ShowReach(const FilterCall& call)
{
    const int strength = call.values.Int("Strength"), reach = call.values.Int("Range");
    const int amount = call.values.Int("Brush") == int(BrushKind::Burn) ? -strength : strength;
    auto params = call.Make<CCurveVisualizerParams>();
    params.m_values = call.values.Int("Tones") == 2 ? BuildHighlightToneCurveTable(amount, reach, 256)
                                                    : BuildShadowToneCurveTable(amount, reach, 256);
    return IP_ConvertPixelFormat(CCurveVisualizer().Apply(call.source, params), call.source->GetPixelFormat());
}

void RecallRange(Page& page)
{
    page.Change("Range", page.Values()[RangeKey(page.Values())]);
}

} // namespace

void DescribeBrushes(FilterDescriptions& pages)
{
    using enum BrushKind;
    const QString paint
        = Str(143228, "Paint on the picture. The mouse wheel changes the size, with Shift the feathering.");

    const FilterRow::Condition changesLight = IsAny("Brush", {int(Dodge), int(Burn)});
    FilterDescription& dodging
        = AddBrushPage(
            pages.Add("EXPOSURE", 116, "DodgeAndBurn", Str(26181, "Dodge and burn")),
            [](DrawingOptions& options, const FilterValues& values) {
                options.BrushKind = BrushKind(values.Int("Brush"));
                options.Amount = values.Int("Strength") * (options.BrushKind == Desaturate ? -1 : 1);
                options.ToneRange = values.Int("Tones");
                options.DodgeValue = values.Int("Range");
                options.SaturationValue = values.Int("Vibrance");
            },
            paint)
              .With({BrushChoice({Dodge, Burn, Saturate, Desaturate}, Burn).Then(RecallRange),
                  Slider("Strength", Str(28105, "Strength"), 1, 100).Default(20),
                  Options("Tones", Str(143229, "Tones"),
                      {Str(27218, "Shadows"), Str(26182, "Midtones"), Str(27219, "Highlights")})
                      .ShownIf(changesLight)
                      .Then(RecallRange),
                  Slider("Range", Str(27013, "Range"), 1, 100)
                      .Default(100)
                      .ShownIf(changesLight)
                      .EnabledIf(IsAny("Tones", {0, 2}))
                      .Then([](Page& own) { own.Change(RangeKey(own.Values()), own.Values()["Range"]); })
                      .WhileDragged(ShowReach),
                  Switch("Vibrance", Str(143230, "Pale colours first")).ShownIf(std::not_fn(changesLight))});
    for (const char* key : {"DSRange", "DHRange", "BSRange", "BHRange"})
        dodging.With({Stored(key, 1, 100).Default(100)});

    AddBrushPage(
        pages.Add("DETAIL_BRUSH", 120, "DetailBrush", Str(26230, "Detail brush")),
        [](DrawingOptions& options, const FilterValues& values) {
            options.BrushKind = BrushKind(values.Int("Brush"));
            options.Amount = values.Int("Strength");
            options.SharpenValue2 = values.Int("Radius");
            options.SharpenValue3 = values.Int("Threshold");
        },
        paint)
        .With({BrushChoice({Blur, Sharpen}, Blur), Slider("Strength", Str(28105, "Strength"), 1, 100).Default(50),
            Slider("Radius", Str(26724, "Radius"), 1, 100).Default(2).ShownIf(Is("Brush", int(Sharpen))),
            Slider("Threshold", Str(26725, "Threshold"), 1, 100).ShownIf(Is("Brush", int(Sharpen)))});

    AddBrushPage(
        pages.Add("HEALING_BRUSH", 113, "RepairTool", Str(143227, "Heal and clone")),
        [](DrawingOptions& options, const FilterValues& values) { options.BrushKind = BrushKind(values.Int("Brush")); },
        Str(143231, "Click with the right button on a good place, then paint over the flaw."))
        .With({BrushChoice({Heal, Clone, BlendedClone}, Heal)});
}

} // namespace orv
