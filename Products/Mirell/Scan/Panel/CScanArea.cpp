#include "Products/Mirell/Scan/Panel/CScanArea.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>

#include <cmath>

namespace {

constexpr double Reach = 7;           // of an edge, in pixels
constexpr double SmallestPart = 0.01; // of the glass
constexpr double KeyStep = 0.01;

} // namespace

CScanArea::CScanArea()
{
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    setMinimumSize(220, 260);
    setAccessibleName(orv::Str(265101, "Area to scan"));
    setToolTip(orv::Str(265102, "Draw a frame around what you want. A double click takes all."));
}

void CScanArea::SetGlass(QSizeF size)
{
    if (size.width() > 0 && size.height() > 0)
        m_size = size;
    update();
}

void CScanArea::SetPicture(const QImage& picture)
{
    m_picture = picture;
    update();
}

void CScanArea::SetArea(const QRectF& area)
{
    m_area = area.normalized() & QRectF(0, 0, 1, 1);
    if (m_area.width() < SmallestPart || m_area.height() < SmallestPart)
        m_area = {0, 0, 1, 1};
    update();
}

QRectF CScanArea::GetGlass() const
{
    const QRectF room = QRectF(rect()).adjusted(1, 1, -1, -1);
    QRectF glass({}, m_size.scaled(room.size(), Qt::KeepAspectRatio));
    glass.moveCenter(room.center());
    return glass;
}

QRectF CScanArea::ToScreen(const QRectF& area) const
{
    const QRectF glass = GetGlass();
    return {glass.x() + area.x() * glass.width(), glass.y() + area.y() * glass.height(), area.width() * glass.width(),
        area.height() * glass.height()};
}

QPointF CScanArea::ToGlass(QPointF place) const
{
    const QRectF glass = GetGlass();
    return {std::clamp((place.x() - glass.x()) / glass.width(), 0.0, 1.0),
        std::clamp((place.y() - glass.y()) / glass.height(), 0.0, 1.0)};
}

Qt::Edges CScanArea::FindEdges(QPointF place) const
{
    const QRectF frame = ToScreen(m_area);
    Qt::Edges edges;
    if (!frame.adjusted(-Reach, -Reach, Reach, Reach).contains(place))
        return edges;
    edges.setFlag(Qt::LeftEdge, std::abs(place.x() - frame.left()) < Reach);
    edges.setFlag(Qt::RightEdge, std::abs(place.x() - frame.right()) < Reach);
    edges.setFlag(Qt::TopEdge, std::abs(place.y() - frame.top()) < Reach);
    edges.setFlag(Qt::BottomEdge, std::abs(place.y() - frame.bottom()) < Reach);
    return edges;
}

void CScanArea::Change(QRectF area)
{
    area = area.normalized() & QRectF(0, 0, 1, 1);
    if (area.width() < SmallestPart || area.height() < SmallestPart || area == m_area)
        return;
    m_area = area;
    update();
    Q_EMIT AreaChanged();
}

void CScanArea::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    const QRectF glass = GetGlass(), frame = ToScreen(m_area);
    painter.fillRect(glass, Look::Canvas());
    if (!m_picture.isNull()) {
        painter.drawImage(glass, m_picture);
        QPainterPath outside;
        outside.addRect(glass);
        outside.addRect(frame);
        painter.fillPath(outside, QColor(0, 0, 0, 110));
    } else {
        painter.setPen(Look::Dim());
        painter.drawText(
            glass, Qt::AlignCenter | Qt::TextWordWrap, orv::Str(265103, "Preview shows what lies on the glass."));
    }
    painter.setPen(QPen(Look::Accent(), hasFocus() ? 2 : 1));
    painter.drawRect(frame);
}

void CScanArea::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    const QPointF place = ToGlass(event->position());
    const Qt::Edges edges = FindEdges(event->position());
    const bool isWhole = m_area == QRectF(0, 0, 1, 1);
    m_drag = Drag{place, m_area, edges, !edges && (isWhole || !m_area.contains(place))};
}

void CScanArea::mouseMoveEvent(QMouseEvent* event)
{
    if (!m_drag) {
        const Qt::Edges edges = FindEdges(event->position());
        const bool isUp = edges & (Qt::TopEdge | Qt::BottomEdge), isAside = edges & (Qt::LeftEdge | Qt::RightEdge);
        const bool isFalling = edges == (Qt::TopEdge | Qt::LeftEdge) || edges == (Qt::BottomEdge | Qt::RightEdge);
        setCursor(isUp && isAside ? (isFalling ? Qt::SizeFDiagCursor : Qt::SizeBDiagCursor)
                : isUp            ? Qt::SizeVerCursor
                : isAside         ? Qt::SizeHorCursor
                                  : Qt::CrossCursor);
        return;
    }
    const QPointF place = ToGlass(event->position()), way = place - m_drag->from;
    QRectF area = m_drag->area;
    if (m_drag->isNew) {
        area = QRectF(m_drag->from, place);
    } else if (m_drag->edges) {
        if (m_drag->edges & Qt::LeftEdge)
            area.setLeft(place.x());
        if (m_drag->edges & Qt::RightEdge)
            area.setRight(place.x());
        if (m_drag->edges & Qt::TopEdge)
            area.setTop(place.y());
        if (m_drag->edges & Qt::BottomEdge)
            area.setBottom(place.y());
    } else {
        area.moveTo(std::clamp(area.x() + way.x(), 0.0, 1 - area.width()),
            std::clamp(area.y() + way.y(), 0.0, 1 - area.height()));
    }
    Change(area);
}

void CScanArea::mouseReleaseEvent(QMouseEvent*)
{
    m_drag.reset();
}

void CScanArea::mouseDoubleClickEvent(QMouseEvent*)
{
    Change({0, 0, 1, 1});
}

void CScanArea::keyPressEvent(QKeyEvent* event)
{
    QPointF way;
    switch (event->key()) {
    case Qt::Key_Left:
        way.setX(-KeyStep);
        break;
    case Qt::Key_Right:
        way.setX(KeyStep);
        break;
    case Qt::Key_Up:
        way.setY(-KeyStep);
        break;
    case Qt::Key_Down:
        way.setY(KeyStep);
        break;
    default:
        return QWidget::keyPressEvent(event);
    }
    QRectF area = m_area;
    if (event->modifiers() & Qt::ShiftModifier)
        area.setBottomRight(area.bottomRight() + way);
    else
        area.moveTo(std::clamp(area.x() + way.x(), 0.0, 1 - area.width()),
            std::clamp(area.y() + way.y(), 0.0, 1 - area.height()));
    Change(area);
}
