#include "Common/RImage/View/CViewSelection.h"

#include "Common/ThemeLib/Look.h"

#include <QPainter>
#include <QPainterPath>

#include <array>

namespace orv {

namespace {

constexpr double HandleSize = 8;

constexpr std::array<Qt::Edges, 8> s_handles{Qt::TopEdge | Qt::LeftEdge, Qt::TopEdge, Qt::TopEdge | Qt::RightEdge,
    Qt::LeftEdge, Qt::RightEdge, Qt::BottomEdge | Qt::LeftEdge, Qt::BottomEdge, Qt::BottomEdge | Qt::RightEdge};

QRectF PlaceOf(Qt::Edges handle, const QRectF& frame)
{
    const double x = handle & Qt::LeftEdge ? frame.left() : handle & Qt::RightEdge ? frame.right() : frame.center().x();
    const double y = handle & Qt::TopEdge ? frame.top() : handle & Qt::BottomEdge ? frame.bottom() : frame.center().y();
    return {x - HandleSize / 2, y - HandleSize / 2, HandleSize, HandleSize};
}

} // namespace

void CViewSelection::BeginNew(QPointF point)
{
    m_anchor = m_corner = point;
    m_movesAcross = m_movesDown = true;
}

void CViewSelection::BeginChange(Qt::Edges handle)
{
    const QRectF frame(m_rect);
    m_anchor
        = {handle & Qt::LeftEdge ? frame.right() : frame.left(), handle & Qt::TopEdge ? frame.bottom() : frame.top()};
    m_corner = 2 * frame.center() - m_anchor;
    m_movesAcross = handle & (Qt::LeftEdge | Qt::RightEdge);
    m_movesDown = handle & (Qt::TopEdge | Qt::BottomEdge);
}

void CViewSelection::DragTo(QPointF point, QSize picture)
{
    m_corner = {m_movesAcross ? point.x() : m_corner.x(), m_movesDown ? point.y() : m_corner.y()};
    const QRectF frame = QRectF(m_anchor, m_corner).normalized();
    const QPoint from = frame.topLeft().toPoint(), to = frame.bottomRight().toPoint();
    m_rect = QRect(from, QSize(to.x() - from.x(), to.y() - from.y())) & QRect({}, picture);
}

Qt::Edges CViewSelection::HitHandle(const QRectF& frame, QPointF position)
{
    for (const Qt::Edges handle : s_handles)
        if (PlaceOf(handle, frame).adjusted(-2, -2, 2, 2).contains(position))
            return handle;
    return {};
}

Qt::CursorShape CViewSelection::PointerFor(Qt::Edges handle)
{
    if (!(handle & (Qt::TopEdge | Qt::BottomEdge)))
        return Qt::SizeHorCursor;
    if (!(handle & (Qt::LeftEdge | Qt::RightEdge)))
        return Qt::SizeVerCursor;
    return handle.testFlag(Qt::LeftEdge) == handle.testFlag(Qt::TopEdge) ? Qt::SizeFDiagCursor : Qt::SizeBDiagCursor;
}

void CViewSelection::Paint(QPainter& painter, const QRectF& frame, const QRectF& picture)
{
    const QRectF seen = QRectF(painter.window()).adjusted(-2, -2, 2, 2);
    QPainterPath others;
    others.addRect(picture & seen);
    others.addRect(frame & seen);
    painter.fillPath(others, QColor(0, 0, 0, 110));
    painter.setPen(QPen(Look::Accent(), 1.5));
    painter.drawRect(frame & seen);
    for (const Qt::Edges handle : s_handles)
        Look::Box(painter, PlaceOf(handle, frame), Look::Accent(), Look::OnAccent(), 1);
}

} // namespace orv
