#include "Common/ZozuDez/Tools/View/CWatermarkTool.h"

#include "Common/LayerEngine/CSelection.h"
#include "Common/ZozuDez/View/CEditDIBView.h"

namespace orv {

void CWatermarkTool::OnAttached()
{
    const QSize size = GetSpace();
    SetRect(
        {QPoint(size.width() / 4, size.height() / 4), QSize(size.width() / 2, size.height() / 2).expandedTo({1, 1})});
}

bool CWatermarkTool::IsCentred(Qt::Orientation axis) const
{
    const PositioningPacket packet = GetPlacement();
    const int anchor = int(packet.m_anchorPoint); // row by row
    return packet.m_active && anchor >= 0 && (axis == Qt::Horizontal ? anchor % 3 : anchor / 3) == 1;
}

QRect CWatermarkTool::Constrain(const QRect& rect, Qt::Edges /*handle*/) const
{
    // It may hang over an edge, but can't get lost.
    const QMargins half(rect.width() / 2, rect.height() / 2, rect.width() / 2, rect.height() / 2);
    QRect placed = ShiftedInside(rect, GetImageRect().marginsAdded(half));
    if (IsCentred(Qt::Horizontal))
        placed.moveLeft((GetSpace().width() - placed.width()) / 2);
    if (IsCentred(Qt::Vertical))
        placed.moveTop((GetSpace().height() - placed.height()) / 2);
    return placed;
}

std::optional<QCursor> CWatermarkTool::GetCursor(const ToolMouse& mouse) const
{
    const std::optional<QCursor> cursor = CFrameTool::GetCursor(mouse);
    if (!cursor || cursor->shape() != Qt::SizeAllCursor)
        return cursor;
    constexpr Qt::CursorShape ByFreedom[2][2]
        = {{Qt::SizeAllCursor, Qt::SizeHorCursor}, {Qt::SizeVerCursor, Qt::ArrowCursor}};
    return ByFreedom[IsCentred(Qt::Horizontal)][IsCentred(Qt::Vertical)];
}

void CWatermarkTool::Draw(QPainter& painter)
{
    if (ShowsGuides() && GetPlacement().m_anchorPoint != PositioningPacket::Point::Unanchored)
        for (const Qt::Orientation axis : {Qt::Horizontal, Qt::Vertical})
            if (!IsCentred(axis))
                GetGuide(axis).Draw(painter);
    DrawFrameAndHandles(painter);
}

void CBubbleTextTool::OnAttached()
{
    CWatermarkTool::OnAttached();
    const std::shared_ptr<const CSelection>& selection = GetView()->GetSelection();
    m_isFromSelection = selection && !selection->IsEmpty();
    if (m_isFromSelection)
        SetRect(selection->GetBounds());
}

void CBubbleTextTool::SetRectInSight(const QRect& rect)
{
    const QRect seen = GetView() ? GetView()->GetVisibleImageRect() : QRect();
    if (!rect.isEmpty())
        SetRect(seen.isEmpty() ? rect : ShiftedInside(rect, seen));
}

} // namespace orv
