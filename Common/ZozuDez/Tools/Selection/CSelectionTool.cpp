#include "Common/ZozuDez/Tools/Selection/CSelectionTool.h"

#include "Common/LayerEngine/CSelection.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectInfo.h"
#include "Common/ZozuDez/View/ToolPainting.h"

#include <QPainterPath>

namespace orv {

namespace {

constexpr double ClosingReach = 55; // in the view, to any side

} // namespace

void CSelectionTool::SetKind(Kind kind)
{
    m_kind = kind;
    m_points.clear();
    Redraw();
}

bool CSelectionTool::OnLButtonDown(const ToolMouse& mouse)
{
    if (m_kind != Kind::ColourPick)
        m_points << mouse.image;
    else if (const QColor colour = ColourSampler{.samplesBackground = false}.At(*GetView(), mouse.image);
             colour.isValid())
        Q_EMIT ColourPicked(colour);
    Redraw();
    return true;
}

bool CSelectionTool::OnMouseMove(const ToolMouse& mouse)
{
    return m_kind == Kind::Freehand && mouse.buttons & Qt::LeftButton && OnLButtonDown(mouse);
}

bool CSelectionTool::OnLButtonUp(const ToolMouse& mouse)
{
    return m_kind == Kind::Freehand && CloseAt(mouse);
}

bool CSelectionTool::OnLButtonDblClk(const ToolMouse& mouse)
{
    return m_kind == Kind::Polygon && CloseAt(mouse);
}

bool CSelectionTool::CloseAt(const ToolMouse& mouse)
{
    if (m_points.size() < 3)
        return false;
    const QPointF away = mouse.view - GetView()->ImageToViewPoint(m_points.first());
    if (std::max(std::abs(away.x()), std::abs(away.y())) >= ClosingReach)
        return false;
    CSelection outline(GetView()->GetImageSize());
    outline.BeginEdit(SelectionMode::New);
    for (const QPointF point : std::as_const(m_points))
        outline.AddPoint(point.toPoint());
    outline.ApplyPolygon();
    Cancel();
    if (outline.GetMask())
        Q_EMIT OutlineClosed(outline.GetMask());
    return true;
}

void CSelectionTool::Draw(QPainter& painter)
{
    QPainterPath path;
    path.addPolygon(GetView()->GetViewTransform().map(m_points));
    DrawContrastPath(painter, path);
}

} // namespace orv
