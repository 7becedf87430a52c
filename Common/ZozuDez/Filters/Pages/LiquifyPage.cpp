// Liquify. The page's value is the list of what the brush did; the worker keeps the displacement that it adds up to.
#include "Common/PImage/Filters/Repair/CLiquifyRenderer.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"
#include "Common/ZozuDez/Tools/Repair/CLiquifyTool.h"

namespace orv {

using namespace Rows;

namespace {

enum Kind { Push = 1, Pinch, Bulge, Restore };
enum DabField { KindOfDab, Radius, Feathering, Pressure, FromX, FromY, ToX, ToY, DabFields };

constexpr double LargestBrush = 3000;

double FeatheringOf(const FilterValues& values)
{
    return 0.95 - 0.55 * values["Density"] / 100;
}

double UsualBrushFor(QSize picture)
{
    return std::hypot(picture.width(), picture.height()) / 9;
}

void UseBrush(CSliderTabFilterPage& page)
{
    auto* tool = page.UseTool<CLiquifyTool>(LiquifyTool);
    if (!tool)
        return;
    page.Follow(tool, [&page, tool] { tool->SetBrush(page.Values()["NibWidth"], FeatheringOf(page.Values())); });
    const auto dab = [&page](QPointF from, QPointF to) {
        const FilterValues& values = page.Values();
        page.Change("Dabs",
            values.Numbers("Dabs")
                + QList{values["SelectedTool"], values["NibWidth"] / 2 / page.PictureSize().width(),
                    FeatheringOf(values), values["Strength"] / 100, from.x(), from.y(), to.x(), to.y()});
    };
    QObject::connect(tool, &CLiquifyTool::Moved, &page, [&page, dab](QPointF from, QPointF to) {
        if (page.Values().Int("SelectedTool") == Push)
            dab(from, to);
    });
    QObject::connect(tool, &CLiquifyTool::Held, &page, [&page, dab](QPointF place) {
        if (page.Values().Int("SelectedTool") != Push)
            dab(place, place);
    });
    QObject::connect(tool, &CLiquifyTool::WheelTurned, &page, [&page](int notches, bool withShift) {
        const char* key = withShift ? "Density" : "NibWidth";
        const double step = withShift ? 1 : std::max(UsualBrushFor(page.PictureSize()) / 20, 1.0);
        page.Change(key, page.Values()[key] + notches * step);
    });
}

struct Displacement {
    std::optional<CLiquifyRenderer> renderer;
    QSize picture;
    QList<double> dabs; // that it has had
};

CDIBPtr RenderLiquified(const FilterCall& call)
{
    const QList<double> dabs = call.values.Numbers("Dabs");
    auto& kept = call.Remembered<Displacement>();
    if (kept.picture != call.info.fullSize || kept.dabs != dabs.mid(0, kept.dabs.size()))
        kept = {CLiquifyRenderer(call.info.fullSize), call.info.fullSize, {}};
    while (kept.dabs.size() + DabFields <= dabs.size()) {
        const QList<double> dab = dabs.mid(kept.dabs.size(), DabFields);
        const CLiquifyRenderer::Brush brush{dab[Radius], dab[Feathering], dab[Pressure]};
        const QPointF place(dab[ToX], dab[ToY]);
        switch (int(dab[KindOfDab])) {
        case Push:
            kept.renderer->AddDispMapSegment(brush, {dab[FromX], dab[FromY]}, place);
            break;
        case Pinch:
            kept.renderer->AddPinchPoint(brush, place);
            break;
        case Bulge:
            kept.renderer->AddBulgePoint(brush, place);
            break;
        default:
            kept.renderer->RestoreAtPoint(brush, place);
        }
        kept.dabs += dab;
    }
    return kept.renderer->Render(call.source, ToQuad(call.values.Colour("FillColor")), call.info.progress);
}

} // namespace

void DescribeLiquify(FilterDescriptions& pages)
{
    FilterDescription& page = pages.Add("LIQUIFY", 129, "Liquify", Str(28227, "Liquify"))
                                  .Tool(UseBrush)
                                  .With({Hint(Str(45146, "Push, pinch and bulge parts of the picture with a brush.")),
                                      Choice("SelectedTool", Str(222401, "Brush"),
                                          {{Push, Str(45118, "Push")}, {Pinch, Str(45119, "Pinch")},
                                              {Bulge, Str(45120, "Bulge")}, {Restore, Str(45121, "Restore")}})
                                          .Default(Push),
                                      Slider("NibWidth", Str(26956, "Width"), 1, LargestBrush).Default(100),
                                      Slider("Density", Str(26936, "Density"), 0, 100).Default(80),
                                      Slider("Strength", Str(26746, "Strength"), 1, 100).Default(80),
                                      Colour("FillColor", Str(222402, "Empty edges")), Stored("HasWidth", 0, 1),
                                      StoredList("Dabs", -1, Restore).OfPicture()})
                                  .Preset(Str(45110, "Medium brush"), {});
    page.info.traits = {};
    page.fitToPicture = [](FilterValues& values, QSize picture) {
        if (values["HasWidth"] == 0) // nobody has chosen one
            values.Set("NibWidth", UsualBrushFor(picture)).Set("HasWidth", 1.0);
    };
    page.hasEffect = [](const FilterValues& values) { return !values.Numbers("Dabs").isEmpty(); };
    page.render = RenderLiquified;
}

} // namespace orv
