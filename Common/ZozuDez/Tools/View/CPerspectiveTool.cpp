#include "Common/ZozuDez/Tools/View/CPerspectiveTool.h"

#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/ToolPainting.h"

namespace orv {

namespace {

constexpr int HandleCount = 8;

// One that is dented or turned over is the picture of no rectangle.
bool IsConvex(const QPolygon& corners)
{
    for (int i = 0; i < 4; ++i) {
        const QPointF side = corners[(i + 1) % 4] - corners[i], next = corners[(i + 2) % 4] - corners[(i + 1) % 4];
        if (side.x() * next.y() - side.y() * next.x() <= 0)
            return false;
    }
    return true;
}

} // namespace

QRect CPerspectiveTool::GetImageRect() const
{
    return GetView() ? GetView()->GetImageRect() : QRect();
}

void CPerspectiveTool::SetCorners(const QPolygon& corners)
{
    const int width = GetImageRect().width(), height = GetImageRect().height();
    m_corners = corners.size() == 4 ? corners : QPolygon({{0, 0}, {width, 0}, {width, height}, {0, height}});
    Redraw();
}

QPointF CPerspectiveTool::GetHandle(int handle) const
{
    return QPointF(m_corners[handle / 2] + m_corners[(handle + 1) / 2 % 4]) / 2;
}

int CPerspectiveTool::HitTest(QPointF viewPoint) const
{
    for (const int handle : {0, 2, 4, 6, 1, 3, 5, 7})
        if (QLineF(GetView()->ImageToViewPoint(GetHandle(handle)), viewPoint).length() <= HandleReach * 1.5)
            return handle;
    return -1;
}

bool CPerspectiveTool::OnLButtonDown(const ToolMouse& mouse)
{
    m_dragged = HitTest(mouse.view);
    if (m_dragged >= 0)
        m_grip = GetHandle(m_dragged) - mouse.image;
    return m_dragged >= 0;
}

bool CPerspectiveTool::OnMouseMove(const ToolMouse& mouse)
{
    if (m_dragged < 0)
        return false;
    QPoint step = (mouse.image + m_grip - GetHandle(m_dragged)).toPoint();
    if (m_dragged % 2)
        step = m_dragged % 4 == 1 ? QPoint(0, step.y()) : QPoint(step.x(), 0);
    QPolygon corners = m_corners;
    for (int i = m_dragged / 2; i <= (m_dragged + 1) / 2; ++i) {
        // Each stays on its side of the neighbours.
        const int corner = i % 4;
        const QPoint wanted = m_corners[corner] + step;
        const int beside = m_corners[corner ^ 1].x(), opposite = m_corners[3 - corner].y();
        corners[corner] = {corner % 3 == 0 ? std::min(wanted.x(), beside - 1) : std::max(wanted.x(), beside + 1),
            corner < 2 ? std::min(wanted.y(), opposite - 1) : std::max(wanted.y(), opposite + 1)};
    }
    if (corners != m_corners && (IsConvex(corners) || !IsConvex(m_corners))) {
        SetCorners(corners);
        Q_EMIT CornersChanged(corners);
    }
    return true;
}

bool CPerspectiveTool::OnLButtonUp(const ToolMouse& /*mouse*/)
{
    OnKillFocus();
    return true;
}

void CPerspectiveTool::OnKillFocus()
{
    if (std::exchange(m_dragged, -1) >= 0)
        Q_EMIT DragEnded();
}

std::optional<QCursor> CPerspectiveTool::GetCursor(const ToolMouse& mouse) const
{
    const int handle = m_dragged >= 0 ? m_dragged : HitTest(mouse.view);
    if (handle < 0)
        return {};
    return handle % 2 == 0 ? Qt::SizeAllCursor : handle % 4 == 1 ? Qt::SizeVerCursor : Qt::SizeHorCursor;
}

void CPerspectiveTool::Draw(QPainter& painter)
{
    DrawFrame(painter, GetView()->GetViewTransform().map(QPolygonF(m_corners)));
    for (int handle = 0; handle < HandleCount; ++handle)
        DrawHandle(painter, GetView()->ImageToViewPoint(GetHandle(handle)));
}

} // namespace orv
