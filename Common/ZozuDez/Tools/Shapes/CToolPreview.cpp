#include "Common/ZozuDez/Tools/Shapes/CToolPreview.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Drawing/DrawInstruction.h"
#include "Common/PImage/Strokes/DrawingInstruction.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingTool.h"
#include "Common/ZozuDez/Tools/Drawing/CLayerSurface.h"
#include "Common/ZozuDez/View/CEditDIBView.h"

namespace orv {

CToolPreview::CToolPreview(CDrawingTool& tool)
    : m_tool(tool)
{
    m_rendering.setSingleShot(true);
    connect(&m_rendering, &QTimer::timeout, this, &CToolPreview::Render);
}

void CToolPreview::Show(std::shared_ptr<const DrawingInstruction> instruction)
{
    if (!std::exchange(m_pShown, std::move(instruction)))
        m_followsView = connect(m_tool.GetView(), &CLayerView::GeometryChanged, this, [this] { m_rendering.start(0); });
    if (!m_rendering.isActive())
        m_rendering.start(0);
}

void CToolPreview::Hide()
{
    m_rendering.stop();
    disconnect(m_followsView);
    m_pShown.reset();
    m_selection = {};
    CEMMultiLayerManager& document = *m_tool.Session().Document();
    if (m_layerId)
        document.SetLayerProcessedImage({}, document.IndexOfLayer(std::exchange(m_layerId, 0)), m_target);
}

void CToolPreview::Render()
{
    CEMMultiLayerManager& document = *m_tool.Session().Document();
    const CDIBAndCachedVersions pixels = document.GetSelectedLayerPixels();
    const CEditDIBView* view = m_tool.GetView();
    if (!view || pixels.IsEmpty())
        return;
    const QSize size = pixels.GetSize(), scaled = (size * std::min(view->GetZoom(), 1.0)).expandedTo({1, 1});
    const QTransform toScaled
        = QTransform::fromScale(double(scaled.width()) / size.width(), double(scaled.height()) / size.height());
    const QRect part = toScaled.mapRect(QRectF(view->GetVisibleImageRect())).toAlignedRect() & QRect({}, scaled);
    const CDIBPtr patch = CutPart(pixels.GetScaled(scaled), part);
    if (!patch)
        return;
    if (const CDIBPtr mask = m_tool.GetSelectionMask(); mask != m_selection.GetVersion())
        m_selection.SetImage(mask);
    PaintInstruction(*patch, toScaled * QTransform::fromTranslate(-part.left(), -part.top()), size, *m_pShown,
        m_selection.IsEmpty() ? CDIBPtr() : CutPart(m_selection.GetScaled(scaled), part));

    const std::optional<CEMLayer> layer = document.GetSelectedLayer();
    m_layerId = layer->GetId();
    m_target = layer->IsEditingMask() ? EditTarget::Mask : EditTarget::Image; // an adjustment has nothing else
    document.SetLayerProcessedImage(
        patch, document.GetSelectedLayerIndex(), m_target, toScaled.inverted().mapRect(QRectF(part)).toRect());
}

void CToolPreview::Apply(const std::shared_ptr<const DrawingInstruction>& instruction)
{
    Hide();
    CLayerSurface layer(m_tool.Session());
    if (layer.GetRect().isEmpty())
        return;
    if (!DrawInstruction(layer, *instruction, {.selection = m_tool.GetSelectionMask()})
        || !layer.Commit(instruction->GetDisplayName(), instruction))
        m_tool.ReportNoMemory();
}

} // namespace orv
