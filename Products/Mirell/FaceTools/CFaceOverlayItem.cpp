#include "Products/Mirell/FaceTools/CFaceOverlayItem.h"

#include "Common/RImage/View/CViewSelection.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QFontMetricsF>
#include <QPainter>

using namespace orv;

namespace {

constexpr double Grip = 10, ButtonSize = 20, NameHeight = 24, NameGap = 6, Padding = 10;
constexpr Qt::Edges AllEdges = Qt::LeftEdge | Qt::TopEdge | Qt::RightEdge | Qt::BottomEdge;

// On pictures of any colour
const QColor s_line(255, 255, 255, 230), s_shadow(0, 0, 0, 110), s_label(32, 32, 32, 225);

QRectF Around(QPointF middle, double size)
{
    return {middle.x() - size / 2, middle.y() - size / 2, size, size};
}

} // namespace

CFaceOverlayItem::CFaceOverlayItem(const ShownFace& face, const QRectF& frame, bool isEditable, const QRectF& view)
    : m_face(face)
    , m_frame(frame)
    , m_isEditable(isEditable)
{
    const QString label = GetLabel();
    if (label.isEmpty())
        return;
    double width = QFontMetricsF(Look::Small()).horizontalAdvance(label) + 2 * Padding;
    if (m_isEditable && m_face.isSuggested)
        width += 2 * ButtonSize;
    m_name = {frame.center().x() - width / 2, frame.bottom() + NameGap, width, NameHeight};
    if (!view.intersects(frame))
        return;
    if (m_name.bottom() > view.bottom()) // into the frame
        m_name.moveBottom(std::min(frame.bottom(), view.bottom()) - NameGap);
    m_name.moveLeft(std::max(std::min(m_name.left(), view.right() - width), view.left()));
}

QString CFaceOverlayItem::GetLabel() const
{
    if (m_face.name.isEmpty())
        return m_isEditable ? Str(225000, "Who is this?") : QString();
    return m_face.isSuggested ? Str(225001, "%1?").arg(m_face.name) : m_face.name;
}

// Beside a small face: on it, there would be no room left for a drag.
QRectF CFaceOverlayItem::RemoveRect() const
{
    const bool isSmall = std::min(m_frame.width(), m_frame.height()) < 3 * ButtonSize;
    const double inwards = isSmall ? -ButtonSize / 2 : ButtonSize;
    return Around(m_frame.topRight() + QPointF(-inwards, inwards), ButtonSize);
}

QRectF CFaceOverlayItem::ConfirmRect() const
{
    return Around({m_name.left() + NameHeight / 2, m_name.center().y()}, ButtonSize);
}

QRectF CFaceOverlayItem::DenyRect() const
{
    return Around({m_name.right() - NameHeight / 2, m_name.center().y()}, ButtonSize);
}

// The grips come first: a name of another face may lie over them.
FaceHit CFaceOverlayItem::HitTest(QPointF position, bool isHighlighted) const
{
    using enum FaceHit::Part;
    const QRectF outside = m_frame.adjusted(-Grip / 2, -Grip / 2, Grip / 2, Grip / 2);
    const bool isOnOwnName = m_name.contains(position) && m_name.intersects(m_frame);
    if (m_isEditable && outside.contains(position) && !isOnOwnName) {
        Qt::Edges edges;
        edges.setFlag(Qt::LeftEdge, position.x() < m_frame.left() + Grip / 2);
        edges.setFlag(Qt::RightEdge, position.x() >= m_frame.right() - Grip / 2);
        edges.setFlag(Qt::TopEdge, position.y() < m_frame.top() + Grip / 2);
        edges.setFlag(Qt::BottomEdge, position.y() >= m_frame.bottom() - Grip / 2);
        if (edges)
            return {Frame, edges};
        return RemoveRect().contains(position) ? FaceHit{Remove} : FaceHit{Frame, AllEdges};
    }
    if (m_isEditable && isHighlighted && RemoveRect().contains(position))
        return {Remove};
    if (!m_name.contains(position))
        return {};
    if (m_isEditable && m_face.isSuggested) {
        if (DenyRect().contains(position))
            return {Deny};
        if (ConfirmRect().contains(position))
            return {Confirm};
    }
    return {Name};
}

Qt::CursorShape CFaceOverlayItem::GetPointer(const FaceHit& hit)
{
    switch (hit.part) {
    case FaceHit::Part::None:
        return Qt::CrossCursor; // a drag draws a face
    case FaceHit::Part::Name:
        return Qt::IBeamCursor;
    case FaceHit::Part::Frame:
        return hit.edges == AllEdges ? Qt::SizeAllCursor : CViewSelection::PointerFor(hit.edges);
    default:
        return Qt::PointingHandCursor;
    }
}

void CFaceOverlayItem::Paint(QPainter& painter, bool isHighlighted, const FaceHit& hit) const
{
    const bool isOpen = m_face.name.isEmpty() || m_face.isSuggested; // somebody has to say who it is
    const auto frame = [&](const QColor& colour, double width) {
        painter.setPen(QPen(colour, width));
        painter.setBrush(Qt::NoBrush);
        painter.drawRoundedRect(m_frame, 4, 4);
    };
    frame(s_shadow, isHighlighted ? 5 : 3.5);
    frame(isOpen ? Look::Accent() : s_line, isHighlighted ? 2.5 : 1.5);

    const auto sign = [&](const QRectF& place, const QString& icon, bool isHot) {
        Look::Box(painter, place, isHot ? Look::Accent() : s_label, {}, ButtonSize / 2);
        const QRect inside = place.adjusted(4, 4, -4, -4).toRect();
        TintedIcon(icon, isHot ? Look::OnAccent() : Qt::white).paint(&painter, inside);
    };
    if (m_isEditable && isHighlighted)
        sign(RemoveRect(), QStringLiteral("x-lg"), hit.part == FaceHit::Part::Remove);
    if (m_name.isEmpty())
        return;
    Look::Box(painter, m_name, isOpen ? Look::Accent() : s_label, {}, NameHeight / 2);
    painter.setPen(isOpen ? Look::OnAccent() : QColor(Qt::white));
    painter.setFont(Look::Small());
    painter.drawText(m_name, Qt::AlignCenter, GetLabel());
    if (m_isEditable && m_face.isSuggested) {
        sign(ConfirmRect(), QStringLiteral("check-lg"), hit.part == FaceHit::Part::Confirm);
        sign(DenyRect(), QStringLiteral("x-lg"), hit.part == FaceHit::Part::Deny);
    }
}
