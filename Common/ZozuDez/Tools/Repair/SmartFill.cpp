#include "Common/ZozuDez/Tools/Repair/SmartFill.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Filters/Repair/CInpaintD.h"
#include "Common/PImage/Masks.h"
#include "Common/PImage/Strokes/DrawingInstruction.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingControls.h"
#include "Common/ZozuDez/View/CEditDIBView.h"

#include <QPainter>

namespace orv {

void SmartFill(CEditMgr& session, const CDIBPtr& area)
{
    const CEMMultiLayerManager& document = *session.Document();
    const CDIBPtr layer = document.GetSelectedLayerImage();
    if (!layer || !area || document.GetEditTarget() == EditTarget::Mask)
        return;
    if (layer->IsGrayscale() || document.IsGrayscaleDocument())
        return session.GetHost().ShowError(Str(26093, "Smart erase and smart fill don't work"));

    session.Worker().Run(Str(28102, "Smart fill"), [=, &session](CPreviewWorker::Job& job) -> std::function<void()> {
        if (CInpaintD::IsTooLarge(area))
            return [&session] {
                session.GetHost().ShowError(Str(222400,
                    "More than half of the picture is marked, which leaves too little to fill it with. Mark less at a "
                    "time."));
            };
        CInpaintDParams params;
        params.SetMask(area);
        params.m_progress = job.GetProgress();
        const CDIBPtr result = CInpaintD().Apply(layer, params);
        if (!result)
            return {};
        return [=, &session] { session.Tools().ApplySmartFill(result, area); };
    });
}

CSmartEraseTool::CSmartEraseTool(CEditMgr& session, EditToolId id)
    : CAirBrushTool(session, id)
{
    connect(this, &CAirBrushTool::StrokeEnded, this, [this](const auto& stroke) { Erase(*stroke); });
}

void CSmartEraseTool::Erase(const CAirbrushInstructions& stroke)
{
    const QSize size = GetView() ? GetView()->GetImageSize() : QSize();
    if (size.isEmpty())
        return;
    const CDIBPtr mask = CDIBFactory::GetInstance()->GetDIB(size.width(), size.height(), 8);
    if (!mask)
        return ReportNoMemory();
    QImage canvas(mask->GetBits(), size.width(), size.height(), qsizetype(mask->GetStride()), QImage::Format_Alpha8);
    canvas.fill(0);
    QPolygonF line;
    for (const QPointF point : stroke.Points) // a buffer's first row is its lowest
        line << QPointF(point.x() * size.width() + 0.5, (1 - point.y()) * size.height() - 0.5);
    line << line.last() + QPointF(0.01, 0);
    QPainter painter(&canvas);
    painter.setPen(QPen(Qt::white, GetDrawingOptions().NibWidth, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPolyline(line);
    painter.end();

    const CDIBPtr selection = GetSelectionMask();
    const CDIBPtr area = selection ? IP_MultiplyMasks(mask, selection) : mask;
    if (!area)
        return ReportNoMemory();
    if (IP_CountNonZero(area) > 0)
        SmartFill(Session(), area);
}

QWidget* CSmartEraseTool::CreateOptionBar()
{
    auto* bar = new CDrawingControls(*this);
    bar->AddWidth(Str(219001, "Size"));
    return bar;
}

} // namespace orv
