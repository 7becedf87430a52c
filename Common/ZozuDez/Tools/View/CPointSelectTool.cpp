#include "Common/ZozuDez/Tools/View/CPointSelectTool.h"

#include "Common/ZozuDez/View/CEditDIBView.h"

namespace orv {

void CPointSelectTool::SetPickMode(bool on)
{
    m_isPicking = on;
    UpdateCursor();
}

bool CPointSelectTool::Tell(void (CPointSelectTool::*signal)(QPointF), QPoint pixel)
{
    const QRect image = GetView()->GetImageRect();
    if (!image.contains(pixel))
        return false;
    Q_EMIT(this->*signal)({double(pixel.x()) / image.width(), 1 - double(pixel.y()) / image.height()});
    return true;
}

void CPointSelectTool::PickViewCentre()
{
    if (GetView())
        Tell(&CPointSelectTool::PointPicked, GetView()->GetVisibleImageRect().center());
}

bool CPointSelectTool::OnLButtonDown(const ToolMouse& mouse)
{
    return Tell(&CPointSelectTool::PointPicked, mouse.Pixel());
}

bool CPointSelectTool::OnMouseMove(const ToolMouse& mouse)
{
    return Tell(mouse.buttons & Qt::LeftButton ? &CPointSelectTool::PointPicked : &CPointSelectTool::PointHovered,
        mouse.Pixel());
}

bool CPointSelectTool::OnLButtonUp(const ToolMouse& mouse)
{
    return Tell(&CPointSelectTool::PointReleased, mouse.Pixel());
}

std::optional<QCursor> CPointSelectTool::GetCursor(const ToolMouse& /*mouse*/) const
{
    return m_isPicking ? Qt::CrossCursor : Qt::ArrowCursor;
}

} // namespace orv
