#include "Common/ZozuDez/Tools/View/CFreeAngleCropTool.h"

#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/ToolPainting.h"

#include <QtMath>

namespace orv {

namespace {

constexpr int PointCount = 8;

} // namespace

void CFreeAngleCropTool::SetFrame(const QPolygonF& corners)
{
    m_corners = corners.size() == 4 ? corners : QPolygonF();
    Redraw();
}

QTransform CFreeAngleCropTool::ToView() const
{
    const QSize size = GetView()->GetImageSize();
    return QTransform(size.width(), 0, 0, -size.height(), 0, size.height()) * GetView()->GetViewTransform();
}

QPointF CFreeAngleCropTool::GetViewPoint(int index) const
{
    return ToView().map((m_corners[index / 2] + m_corners[(index + 1) / 2 % 4]) / 2);
}

int CFreeAngleCropTool::HitTest(QPointF viewPoint) const
{
    if (m_corners.isEmpty())
        return Nothing;
    for (int index = 0; index < PointCount; ++index)
        if (QLineF(GetViewPoint(index), viewPoint).length() <= HandleReach * 1.5)
            return index;
    return ToView().map(m_corners).containsPoint(viewPoint, Qt::OddEvenFill) ? Moving : Turning;
}

bool CFreeAngleCropTool::OnLButtonDown(const ToolMouse& mouse)
{
    m_last = mouse.view;
    m_dragged = HitTest(mouse.view);
    if (m_dragged == Nothing) {
        m_dragged = 4;
        Q_EMIT FrameStarted(ToView().inverted().map(mouse.view) - QPointF(0.01, 0.01));
    }
    return true;
}

bool CFreeAngleCropTool::OnMouseMove(const ToolMouse& mouse)
{
    const QPointF last = std::exchange(m_last, mouse.view), centre = ToView().map(m_corners).boundingRect().center();
    const QTransform toFractions = ToView().inverted();
    if (m_dragged == Nothing || last == mouse.view)
        return false;
    if (m_dragged == Moving)
        Q_EMIT FrameMoved(toFractions.map(mouse.view) - toFractions.map(last));
    else if (m_dragged == Turning)
        Q_EMIT FrameTurned(qDegreesToRadians(std::remainder(QLineF(centre, last).angleTo({centre, mouse.view}), 360)));
    else
        Q_EMIT PointMoved(m_dragged, toFractions.map(mouse.view));
    return true;
}

bool CFreeAngleCropTool::OnLButtonUp(const ToolMouse& /*mouse*/)
{
    OnKillFocus();
    return true;
}

void CFreeAngleCropTool::OnKillFocus()
{
    if (std::exchange(m_dragged, Nothing) != Nothing)
        Q_EMIT DragEnded();
}

std::optional<QCursor> CFreeAngleCropTool::GetCursor(const ToolMouse& mouse) const
{
    const int hit = m_dragged == Nothing ? HitTest(mouse.view) : m_dragged;
    if (hit == Turning)
        return IconCursor(QStringLiteral("arrow-repeat"));
    return hit == Moving ? Qt::SizeAllCursor : Qt::CrossCursor;
}

void CFreeAngleCropTool::Draw(QPainter& painter)
{
    if (m_corners.isEmpty())
        return;
    DrawFrame(painter, ToView().map(m_corners));
    for (int index = 0; index < PointCount; ++index)
        DrawHandle(painter, GetViewPoint(index));
}

} // namespace orv
