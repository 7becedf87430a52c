#include "Common/ZozuDez/Tools/View/CRotateAngleTool.h"

#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/ToolPainting.h"

#include <QtMath>

namespace orv {

namespace {

constexpr double ShortestLine = 4; // in the view

} // namespace

void CRotateAngleTool::SetMode(int mode)
{
    m_mode = mode;
    UpdateCursor();
}

bool CRotateAngleTool::OnLButtonDown(const ToolMouse& mouse)
{
    m_line = QLineF(mouse.image, mouse.image);
    return true;
}

bool CRotateAngleTool::OnMouseMove(const ToolMouse& mouse)
{
    if (m_line) {
        m_line->setP2(mouse.image);
        Redraw();
    }
    return true;
}

bool CRotateAngleTool::OnLButtonUp(const ToolMouse& mouse)
{
    if (!m_line)
        return false;
    const QPointF way = mouse.view - GetView()->ImageToViewPoint(m_line->p1());
    OnKillFocus();
    if (std::hypot(way.x(), way.y()) >= ShortestLine)
        Q_EMIT AngleMeasured(std::abs(way.x()) < 1e-6 ? 90 : qRadiansToDegrees(std::atan(way.y() / way.x())));
    return true;
}

void CRotateAngleTool::OnKillFocus()
{
    m_line.reset();
    Redraw();
}

std::optional<QCursor> CRotateAngleTool::GetCursor(const ToolMouse& /*mouse*/) const
{
    if (m_mode == Either)
        return Qt::CrossCursor;
    return IconCursor(m_mode == Horizon ? QStringLiteral("align-middle") : QStringLiteral("align-center"));
}

void CRotateAngleTool::Draw(QPainter& painter)
{
    if (m_line)
        DrawContrastLine(painter, GetView()->GetViewTransform().map(*m_line));
}

} // namespace orv
