#include "Common/ZozuDez/View/Pickers/CDragTool.h"

#include "Common/ZozuDez/View/CEditDIBView.h"

#include <QApplication>
#include <QKeyEvent>

namespace orv {

CDragTool::CDragTool()
    : m_threshold(QApplication::startDragDistance() / 2)
{
}

void CDragTool::SetCursor(const QCursor& cursor)
{
    m_cursor = cursor;
    UpdateCursor();
}

QColor CDragTool::SampleAt(QPointF viewPoint) const
{
    return GetView() ? m_sampler.At(*GetView(), GetView()->ViewToImagePoint(viewPoint)) : QColor();
}

void CDragTool::ShowColorAtCursor()
{
    SetColor(SampleAt(m_last.view));
}

CDIBPtr CDragTool::GetLayerImage() const
{
    return GetView() ? GetView()->GetCurrentPixelLayerImage() : CDIBPtr();
}

bool CDragTool::Report(DragToolEvent::Kind kind, const ToolMouse& mouse, int wheelDelta)
{
    const QSizeF size = GetView() ? GetView()->GetImageSize() : QSize();
    if (size.isEmpty())
        return false;
    m_last = mouse;
    m_info.MoveTo(GetView(), mouse.view);
    if (!GetView()->GetImageRect().contains(mouse.Pixel()))
        Reset();
    const QTransform toRelative
        = GetView()->GetViewTransform().inverted() * QTransform::fromScale(1 / size.width(), 1 / size.height());
    const QPointF start = kind == DragToolEvent::Wheel ? mouse.view : m_start;
    Q_EMIT Reported({kind, start, mouse.view, toRelative.map(start), toRelative.map(mouse.view), mouse.buttons,
        mouse.modifiers, wheelDelta, m_isKeyADown});
    return true;
}

bool CDragTool::OnLButtonDown(const ToolMouse& mouse)
{
    m_start = mouse.view;
    m_isPressed = true;
    return Report(DragToolEvent::Pressed, mouse);
}

bool CDragTool::OnMouseMove(const ToolMouse& mouse)
{
    if (!m_isPressed || m_isDragging)
        return Report(m_isDragging ? DragToolEvent::DragMoved : DragToolEvent::Hovered, mouse);
    const QPointF way = mouse.view - m_start;
    m_isDragging = std::max(std::abs(way.x()), std::abs(way.y())) >= m_threshold;
    return !m_isDragging || Report(DragToolEvent::DragStarted, mouse);
}

bool CDragTool::OnLButtonUp(const ToolMouse& mouse)
{
    m_isPressed = false;
    return !std::exchange(m_isDragging, false) || Report(DragToolEvent::DragEnded, mouse);
}

bool CDragTool::OnRButtonUp(const ToolMouse& mouse)
{
    m_isPressed = m_isDragging = false;
    return Report(DragToolEvent::DragEnded, mouse);
}

void CDragTool::OnKillFocus()
{
    m_isKeyADown = false;
    OnLButtonUp(m_last);
}

bool CDragTool::NoteKeyA(const QKeyEvent& event, bool isDown)
{
    if (event.key() == Qt::Key_A && !event.isAutoRepeat())
        m_isKeyADown = isDown;
    return false;
}

bool CDragTool::OnMouseWheel(const ToolMouse& mouse, int delta)
{
    return !mouse.HasControl() && Report(DragToolEvent::Wheel, mouse, delta); // with Ctrl it still zooms
}

void CDragTool::OnMouseLeave()
{
    Reset();
    Q_EMIT PointerLeft();
}

std::optional<QCursor> CDragTool::GetCursor(const ToolMouse& mouse) const
{
    return m_isDragging || GetView()->GetImageRect().contains(mouse.Pixel()) ? std::optional(m_cursor) : std::nullopt;
}

void CDragTool::Draw(QPainter& painter)
{
    m_info.Draw(painter, *GetView());
}

} // namespace orv
