#include "Common/ZozuDez/Tools/View/CDistanceGuide.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/View/ToolPainting.h"

#include <QLocale>
#include <QPainter>
#include <QPainterPath>

namespace orv {

namespace {

constexpr double FrameGap = 8, Reach = 10, Arrow = 7;

} // namespace

CDistanceGuide::CDistanceGuide(
    const PositioningPacket& packet, Qt::Orientation axis, const QRectF& image, const QRectF& frame)
    : m_isLevel(axis == Qt::Horizontal)
    , m_placement(GetAxis(packet, axis))
    , m_image(Level(image.topLeft()), Level(image.bottomRight()))
    , m_frame(Level(frame.topLeft()), Level(frame.bottomRight()))
    , m_pixels(m_isLevel ? packet.m_pixelsH : packet.m_pixelsV)
    , m_fraction(m_isLevel ? packet.m_percentH : packet.m_percentV)
{
}

QLineF CDistanceGuide::LineOf(const CRectPositioningParam& placement) const
{
    const double gap = placement.reference == CRectPositioningParam::Centre ? 0
        : placement.fromFarEdge                                             ? -FrameGap
                                                                            : FrameGap;
    const double y = std::floor(std::max(std::min(m_frame.center().y(), m_image.bottom()), m_image.top())) + 0.5;
    return {placement.fromFarEdge ? m_image.right() - 1 : m_image.left(), y,
        m_frame.left() + m_frame.width() * int(placement.reference) / 2 - gap, y};
}

bool CDistanceGuide::IsShown() const
{
    return LineOf(m_placement).dx() * (m_placement.fromFarEdge ? -1 : 1) > 0;
}

double CDistanceGuide::DistanceTo(QPointF point) const
{
    const QLineF line = LineOf(m_placement);
    const QPointF at = Level(point);
    const double x = std::clamp(at.x(), std::min(line.x1(), line.x2()), std::max(line.x1(), line.x2()));
    return IsShown() ? QLineF(at, {x, line.y1()}).length() : INFINITY;
}

CDistanceGuide::Part CDistanceGuide::HitTest(QPointF point) const
{
    if (DistanceTo(point) > Reach)
        return Part::None;
    const QLineF line = LineOf(m_placement);
    const double x = Level(point).x();
    return std::abs(x - line.x1()) <= Reach ? Part::ImageEnd
        : std::abs(x - line.x2()) <= Reach  ? Part::FrameEnd
                                            : Part::Line;
}

CRectPositioningParam CDistanceGuide::DraggedTo(Part part, QPointF point) const
{
    using enum CRectPositioningParam::Reference;
    const double share = (Level(point).x() - m_frame.left()) / std::max(m_frame.width(), 1.0);
    CRectPositioningParam placement = m_placement;
    if (part == Part::ImageEnd)
        placement.fromFarEdge = share >= int(placement.reference) / 2.0;
    else if (part == Part::FrameEnd)
        placement.reference = share < 0.25 ? NearSide : share > 0.75 ? FarSide : Centre;
    else if (part == Part::Line) {
        placement.fromFarEdge = share >= 0.5;
        placement.reference = placement.fromFarEdge ? FarSide : NearSide;
    }
    return placement;
}

void CDistanceGuide::Draw(QPainter& painter, Part hot) const
{
    if (!IsShown())
        return;
    const QLineF line = LineOf(m_placement);
    DrawContrastLine(painter, {Level(line.p1()), Level(line.p2())});
    const double inwards = m_placement.fromFarEdge ? -Arrow : Arrow;
    for (const auto& [part, tip, back] :
        {std::tuple(Part::ImageEnd, line.p1(), inwards), {Part::FrameEnd, line.p2(), -inwards}}) {
        if (line.length() < 2 * Arrow)
            break;
        QPainterPath head(Level(tip));
        head.lineTo(Level(tip + QPointF(back, Arrow / 2)));
        head.lineTo(Level(tip + QPointF(back, -Arrow / 2)));
        head.closeSubpath();
        DrawContrastPath(painter, head);
        painter.fillPath(head, part == hot ? Look::Accent() : QColor(Qt::white));
    }
    DrawLabel(painter);
}

void CDistanceGuide::DrawLabel(QPainter& painter) const
{
    const QString pixels = Str(28066, "%1 px").arg(m_pixels);
    const QString percent = Str(142051, "%1%").arg(QLocale().toString(m_fraction * 100, 'f', 2));
    const QString& text = m_placement.inPercent ? percent : pixels;
    painter.setFont(Look::Small());
    const QFontMetricsF metrics = painter.fontMetrics();
    const QSizeF size(metrics.horizontalAdvance(text) + 10, metrics.height() + 2);
    // The same stretch for both units: beside the frame, within it, or all of the line.
    const double needed = m_isLevel
        ? std::max(metrics.horizontalAdvance(pixels), metrics.horizontalAdvance(percent)) + 10
        : size.height();
    const QLineF line = LineOf(m_placement);
    const double way = m_placement.fromFarEdge ? -1 : 1,
                 side = m_placement.fromFarEdge ? m_frame.right() : m_frame.left();
    for (const auto& [from, to] :
        {std::pair(line.x1(), side - way * FrameGap), {side + way * FrameGap, line.x2()}, {line.x1(), line.x2()}}) {
        const auto inSight = [this](double x) { return std::max(std::min(x, m_image.right()), m_image.left()); };
        if ((inSight(to) - inSight(from)) * way <= needed)
            continue;
        const double aside = (m_isLevel ? size.height() : size.width()) / 2 + 7;
        const bool isBefore
            = m_isLevel ? line.y1() - 2 * aside >= m_image.top() : line.y1() + 2 * aside > m_image.bottom();
        QRectF box({}, size);
        box.moveCenter(Level({(inSight(from) + inSight(to)) / 2, line.y1() + (isBefore ? -aside : aside)}));
        Look::Box(painter, box.toRect(), QColor(0, 0, 0, 190));
        painter.setPen(Qt::white);
        painter.drawText(box, Qt::AlignCenter, text);
        return;
    }
}

void CDistanceGuide::DrawTargets(QPainter& painter, Part dragged) const
{
    for (const double x : {m_frame.left() - 1, m_frame.center().x(), m_frame.right() + 1}) {
        const CRectPositioningParam other = DraggedTo(dragged, Level({x, 0}));
        const QLineF line = LineOf(other);
        if (other != m_placement && dragged != Part::FrameEnd)
            DrawHandle(painter, Level(line.p1()), true, HandleShape::Round);
        if (other != m_placement && dragged != Part::ImageEnd)
            DrawHandle(painter, Level(line.p2()), true, HandleShape::Round);
    }
}

} // namespace orv
