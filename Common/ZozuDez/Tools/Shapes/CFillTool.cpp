#include "Common/ZozuDez/Tools/Shapes/CFillTool.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Drawing/DrawInstruction.h"
#include "Common/PImage/Drawing/ShapeInstructions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingControls.h"
#include "Common/ZozuDez/Tools/Drawing/CLayerSurface.h"
#include "Common/ZozuDez/View/ToolPainting.h"

using namespace Qt::StringLiterals;

namespace orv {

bool CFillTool::OnLButtonDown(const ToolMouse& mouse)
{
    const QSize size = GetImageSize();
    if (!QRect({}, size).contains(mouse.Pixel()))
        return false;
    const auto layer = MayDraw() ? std::make_shared<CLayerSurface>(Session()) : nullptr;
    if (!layer || layer->GetRect().isEmpty())
        return true;
    const DrawingOptions& options = GetDrawingOptions();
    const auto fill = std::make_shared<CFillInstructions>();
    fill->Seed = {double(mouse.Pixel().x()) / size.width(), double(mouse.Pixel().y()) / size.height()};
    fill->Colour = GetForegroundColor();
    fill->Opacity = options.Opacity;
    fill->BlendMode = options.BlendMode;
    fill->Tolerance = options.Threshold;
    fill->Connected = options.Connected;

    // The worker lets go of the pixels as soon as it can: while they are shared, a patch would copy them all.
    auto work = [fill, open = std::weak_ptr(layer), picture = Session().Document()->GetSelectedLayerImage(),
                    selection = GetSelectionMask()](CPreviewWorker::Job& job) mutable -> std::function<void()> {
        const PaintedPart part = PaintFill(std::exchange(picture, {}), *fill, selection, job.GetProgress());
        if (!part.pixels && !part.area.isEmpty())
            return {};
        return [=] {
            if (const auto target = open.lock(); target && target->Put(part.pixels, part.area.topLeft()))
                target->Commit(fill->GetDisplayName(), fill);
        };
    };
    Session().Worker().Run(fill->GetDisplayName(), std::move(work), [layer](CPreviewWorker::Outcome) {});
    return true;
}

std::optional<QCursor> CFillTool::GetCursor(const ToolMouse& /*mouse*/) const
{
    return IconCursor(u"paint-bucket"_s, {14, 14});
}

QWidget* CFillTool::CreateOptionBar()
{
    auto* bar = new CDrawingControls(*this);
    bar->AddSlider(Str(26725, "Threshold"), &DrawingOptions::Threshold, 0, 255, 20);
    bar->AddCheck(Str(219042, "Connected"), &DrawingOptions::Connected);
    bar->AddOpacity();
    bar->AddBlendMode();
    bar->AddSelectionAdjustment();
    return bar;
}

} // namespace orv
