#include "Common/ZozuDez/Tools/View/CFrameTool.h"

#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/Rulers/CRulerGuides.h"
#include "Common/ZozuDez/View/ToolPainting.h"

#include <QKeyEvent>
#include <QPainter>

namespace orv {

namespace {

constexpr double EdgeReach = 10, DragFrom = 3;

// Which of a frame's two sides in one direction the place is on. A small frame keeps an inside.
int SideAt(double at, double low, double high)
{
    const double inwards = std::min(EdgeReach, (high - low) / 3);
    return at < low + inwards ? -1 : at > high - inwards ? 1 : 0;
}

QPoint ArrowOf(const QKeyEvent& event)
{
    const int key = event.key();
    if (event.modifiers() & (Qt::ControlModifier | Qt::AltModifier))
        return {};
    return QPoint((key == Qt::Key_Right) - (key == Qt::Key_Left), (key == Qt::Key_Down) - (key == Qt::Key_Up))
        * (event.modifiers() & Qt::ShiftModifier ? 10 : 1);
}

} // namespace

int ShadeAlpha(int level)
{
    return std::clamp(qRound(level * 255.0 / -50), 0, 255);
}

QSize CFrameTool::GetSpace() const
{
    return GetView() ? GetView()->GetImageSize() : QSize(0, 0);
}

QRect CFrameTool::GetImageRect() const
{
    return {{}, GetSpace()};
}

void CFrameTool::SetRect(const QRect& rect)
{
    if (std::exchange(m_rect, rect) != rect)
        Redraw();
}

void CFrameTool::ChangeRect(const QRect& rect)
{
    if (rect == m_rect)
        return;
    SetRect(rect);
    Q_EMIT RectChanged(rect);
    Q_EMIT PlacementChanged(GetPlacement());
}

// ---- Placement

PositioningPacket CFrameTool::GetPlacement() const
{
    return BuildPositioningPacket(m_placement, m_rect, GetSpace());
}

void CFrameTool::SetPlacement(const PositioningPacket& packet)
{
    m_placement = packet;
    if (!packet.m_rect.isEmpty())
        m_rect = packet.m_rect;
    Redraw();
}

void CFrameTool::SetPlacementActive(bool active)
{
    m_placement.m_active = active;
    Redraw();
}

void CFrameTool::ChangeAxis(Qt::Orientation axis, const CRectPositioningParam& placement)
{
    if (GetAxis(m_placement, axis) == placement)
        return;
    SetAxis(m_placement, axis, placement);
    Redraw();
    Q_EMIT PlacementChanged(GetPlacement());
}

CDistanceGuide CFrameTool::GetGuide(Qt::Orientation axis) const
{
    return {GetPlacement(), axis, ToView().mapRect(QRectF(GetImageRect())) & QRectF(GetView()->rect()), GetViewRect()};
}

// ---- The hand

QTransform CFrameTool::ToView() const
{
    const QSizeF space = GetSpace().expandedTo({1, 1}), shown = GetView()->GetImageSize();
    return QTransform::fromScale(shown.width() / space.width(), shown.height() / space.height())
        * GetView()->GetViewTransform();
}

QRectF CFrameTool::GetViewRect() const
{
    const QRectF exact = ToView().mapRect(QRectF(m_rect));
    return QRectF(exact.topLeft().toPoint(), exact.bottomRight().toPoint()).adjusted(-0.5, -0.5, 0.5, 0.5);
}

bool CFrameTool::IsOverImage(const ToolMouse& mouse) const
{
    return QRectF(GetView()->GetImageRect()).contains(mouse.image);
}

CFrameTool::Hit CFrameTool::HitTest(const ToolMouse& mouse) const
{
    const QRectF frame = GetViewRect();
    if (m_rect.isEmpty() || !frame.adjusted(-EdgeReach, -EdgeReach, EdgeReach, EdgeReach).contains(mouse.view))
        return {};
    Qt::Edges handle;
    if (const int side = SideAt(mouse.view.x(), frame.left(), frame.right()))
        handle |= side < 0 ? Qt::LeftEdge : Qt::RightEdge;
    if (const int side = SideAt(mouse.view.y(), frame.top(), frame.bottom()))
        handle |= side < 0 ? Qt::TopEdge : Qt::BottomEdge;
    return {handle ? Hit::Handle : Hit::Inside, handle};
}

QRect CFrameTool::Constrain(const QRect& rect, Qt::Edges /*handle*/) const
{
    return ShiftedInside(rect, GetImageRect());
}

bool CFrameTool::OnLButtonDown(const ToolMouse& mouse)
{
    const Hit hit = HitTest(mouse);
    if (hit.kind == Hit::Nothing)
        return false;
    m_drag = Drag{hit, m_rect, ToView().inverted().map(mouse.view), mouse.view};
    Redraw();
    return true;
}

bool CFrameTool::OnMouseMove(const ToolMouse& mouse)
{
    if (std::exchange(m_isOverImage, IsOverImage(mouse)) != IsOverImage(mouse) && m_placement.m_active)
        Redraw();
    if (!m_drag)
        return true;
    m_drag->hasMoved |= (mouse.view - m_drag->pressedInView).manhattanLength() >= DragFrom;
    if (!m_drag->hasMoved)
        return true;

    const QPointF way = ToView().inverted().map(mouse.view) - m_drag->pressed;
    const bool snaps = GetSpace() == GetView()->GetImageSize();
    const auto snapped = [&](const QRectF& part) {
        return way + (snaps ? GetView()->Guides().GetSnapOffset(part.translated(way)) : QPointF());
    };
    if (m_drag->hit.kind == Hit::Inside) {
        ChangeRect(Constrain(m_drag->start.translated(snapped(m_drag->start).toPoint()), {}));
        return true;
    }
    const bool isNew = m_drag->hit.kind == Hit::NewFrame;
    const Qt::Edges handle = isNew ? Qt::RightEdge | Qt::BottomEdge : m_drag->hit.handle;
    const QRect start = isNew ? QRect(m_drag->pressed.toPoint(), QSize(0, 0)) : m_drag->start;
    const QPointF grip = isNew ? m_drag->pressed : GetHandlePoint(start, handle);
    const DraggedFrame dragged = DragFrameHandle(start, handle, (grip + snapped({grip, grip})).toPoint(), GetRules());
    ChangeRect(Constrain(dragged.rect, dragged.handle));
    return true;
}

bool CFrameTool::OnLButtonUp(const ToolMouse& mouse)
{
    if (!m_drag)
        return false;
    CFrameTool::OnMouseMove(mouse);
    OnKillFocus();
    return true;
}

void CFrameTool::OnKillFocus()
{
    const std::optional<Drag> drag = std::exchange(m_drag, {});
    Redraw();
    if (drag && drag->hasMoved)
        Q_EMIT DragEnded();
}

void CFrameTool::OnMouseLeave()
{
    if (std::exchange(m_isOverImage, false))
        Redraw();
}

bool CFrameTool::TakesKey(const QKeyEvent& event) const
{
    return m_drag ? event.key() == Qt::Key_Escape : !m_rect.isEmpty() && !ArrowOf(event).isNull();
}

bool CFrameTool::OnKeyDown(const QKeyEvent& event)
{
    if (!TakesKey(event))
        return false;
    ChangeRect(m_drag ? std::exchange(m_drag, {})->start : Constrain(m_rect.translated(ArrowOf(event)), {}));
    Redraw();
    Q_EMIT DragEnded();
    return true;
}

std::optional<QCursor> CFrameTool::GetCursor(const ToolMouse& mouse) const
{
    const Hit hit = m_drag ? m_drag->hit : HitTest(mouse);
    if (hit.kind == Hit::Nothing)
        return {};
    return hit.kind == Hit::NewFrame ? Qt::CrossCursor : GetHandleCursor(hit.handle);
}

// ---- Painting

void CFrameTool::DrawShade(QPainter& painter, const QRectF& area, const QColor& colour) const
{
    const QRectF view = GetView()->rect();
    for (const QRect& part :
        QRegion((area & view).toAlignedRect()) - (GetViewRect().adjusted(0.5, 0.5, -0.5, -0.5) & view).toRect())
        painter.fillRect(part, colour);
}

void CFrameTool::DrawThirds(QPainter& painter) const
{
    const QRect frame = GetViewRect().adjusted(0.5, 0.5, -0.5, -0.5).toRect(), seen = frame & GetView()->rect();
    for (const auto& [shift, colour] : {std::pair(1, QColor(0, 0, 0, 70)), {0, QColor(255, 255, 255, 150)}})
        for (const int third : {1, 2}) {
            painter.fillRect(frame.x() + frame.width() * third / 3 + shift, seen.y(), 1, seen.height(), colour);
            painter.fillRect(seen.x(), frame.y() + frame.height() * third / 3 + shift, seen.width(), 1, colour);
        }
}

void CFrameTool::DrawFrameAndHandles(QPainter& painter) const
{
    DrawFrame(painter, GetViewRect());
    DrawFrameHandles(painter, GetViewRect());
}

} // namespace orv
