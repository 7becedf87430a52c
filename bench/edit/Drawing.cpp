// The renderer alone, without a window. Goals: 95 of 100 frames within 16 ms, and sharp within 150 ms.
#include "bench/edit/Bench.h"
#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CLiveStroke.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Adjustments/AdjustmentKinds.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/LayeredFile.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace bench {

namespace {

std::shared_ptr<CAdjustmentLayerCurvesSettings> Curve(float gamma)
{
    auto curve = std::make_shared<CAdjustmentLayerCurvesSettings>();
    for (auto& table : curve->m_tables)
        for (float& value : table)
            value = std::pow(value, gamma);
    return curve;
}

void AddTitle(CEMMultiLayerManager& document)
{
    const auto text = std::make_shared<CTextLayerSettings>(u"Ten layers"_s, 900);
    text->SetFont(u"Liberation Sans"_s, {0, 10}, 700);
    text->SetColor(QColor(235, 170, 40), {0, 10});
    text->FitBoxToText();
    text->SetTransform(QTransform::fromTranslate(3000, 2000).rotate(-6));
    CLayerEffectStack effects;
    effects.bevel = {.active = true, .radius = 14, .angle = 120};
    effects.outline = {.active = true, .thickness = 30};
    effects.dropShadow = {.active = true, .radius = 30, .distance = 70};
    document.SetLayerEffects(document.InsertTextLayer(text, document.GetLayerCount()), effects);
}

class CViewBench {
public:
    explicit CViewBench(const std::shared_ptr<CEMMultiLayerManager>& document)
        : m_pDocument(document)
        , m_renderer(document)
    {
    }

    void Run()
    {
        const QSize fitted = Canvas.scaled(View, Qt::KeepAspectRatio);
        TimeFrames("zoom: a new scale, sharp", 10, [&](int frame) { Draw(fitted + QSize(3, 2) * frame * 20); });
        TimeFrames("zoom: a new scale, draft", 40,
            [&](int frame) { Draw(fitted + QSize(3, 2) * frame * 20, ViewQuality::Draft); });
        for (const QSize output : {fitted, Canvas / 2, Canvas}) {
            std::printf("At %d %%\n", output.width() * 100 / Canvas.width());
            Paint(output);
            for (const ViewQuality quality : {ViewQuality::Sharp, ViewQuality::Draft}) {
                Draw(output, quality);
                TimeFrames(quality == ViewQuality::Sharp ? "  opacity of the fifth layer, sharp" : "  the same, draft",
                    60, [&](int frame) {
                        m_pDocument->SetLayerOpacity(4, 1 + frame);
                        Draw(output, quality);
                    });
            }
            if (output != fitted)
                TimeFrames(
                    "  pan by 15 x 10 pixels", 60, [&](int frame) { Draw(output, {}, QPoint(15, 10) * (frame - 30)); });
            DragCurve(output);
        }
    }

    CDIBPtr Draw(QSize output, ViewQuality quality = {}, QPoint pan = {})
    {
        const int step = quality == ViewQuality::Draft ? 2 : 1;
        QRect region({}, View / step);
        region.moveCenter(QRect({}, output / step).center() + pan);
        return m_renderer.RenderViewRegion(output / step, region & QRect({}, output / step), quality).pixels;
    }

private:
    void Paint(QSize output)
    {
        Draw(output);
        CLiveStroke stroke(m_pDocument, 4, EditTarget::Image);
        TimeFrames("  a dab of 300 x 300 on the fifth layer", 100, [&](int frame) {
            const QRect dab(2100 + frame * 15, 1500 + frame * 6, 300, 300);
            const CDIBPtr patch = stroke.GetOriginal(dab);
            IP_Fill(patch, {0, 0, 255});
            stroke.Put(patch, dab.topLeft());
            Draw(output);
        });
    }

    void DragCurve(QSize output)
    {
        m_pDocument->SelectLayerByIndex(m_pDocument->InsertAdjustmentLayer(Curve(1), 5));
        for (const ViewQuality quality : {ViewQuality::Sharp, ViewQuality::Draft}) {
            Draw(output, quality);
            TimeFrames(quality == ViewQuality::Sharp ? "  a curve above the fifth layer, sharp" : "  the same, draft",
                60, [&](int frame) {
                    m_pDocument->SetAdjustmentLayerSettings(5, Curve(0.5F + float(frame) / 60));
                    Draw(output, quality);
                });
        }
        m_pDocument->DeleteLayer(5);
    }

    std::shared_ptr<CEMMultiLayerManager> m_pDocument;
    CEMLayerRenderer m_renderer;
};

} // namespace

void BenchDrawing(const std::shared_ptr<CEMMultiLayerManager>& document, const QString& picturesFolder)
{
    CViewBench view(document);
    view.Run();
    PrintMemory("with a view", document->GetState());

    const DocumentState plain = document->GetState();
    const QSize fitted = Canvas.scaled(View, Qt::KeepAspectRatio);
    document->InsertAdjustmentLayer(Curve(0.8F), 10);
    AddTitle(*document);
    std::printf("With a curve, and a title with three effects\n");
    for (const QSize output : {fitted, Canvas}) {
        view.Draw(output);
        TimeFrames(
            output == fitted ? "  the distance of its shadow, fitted" : "  the same at 100 %", 20, [&](int frame) {
                document->SetLayerEffect(
                    11, CLayerEffectDropShadow{.active = true, .radius = 30, .distance = float(50 + frame)});
                view.Draw(output);
            });
        if (!picturesFolder.isEmpty())
            ToQImage(view.Draw(output)).save(u"%1/view-%2.png"_s.arg(picturesFolder).arg(output.width()));
    }
    TimeFrames("  flattened", 3, [&](int) { (void)FlattenDocument(document->GetState()); });
    if (!picturesFolder.isEmpty())
        SaveLayeredFile(document->GetState(), picturesFolder + u"/Ten layers.orvc"_s);
    document->SetState(plain);
}

} // namespace bench
