#include "Products/Mirell/FileList/RatingLine.h"

#include "Common/ThemeLib/Look.h"

namespace {

constexpr int s_starWidth = 11;
constexpr int s_dot = 8;
constexpr int s_gap = 4;
constexpr int s_widthForAllStars = 120; // of a line that they share with the name

// Five points, the first one up.
const QPolygonF& Star()
{
    static const QPolygonF s_star = [] {
        QPolygonF star;
        for (int i = 0; i < 10; ++i) {
            const double angle = (i * 36 - 90) * M_PI / 180, radius = i % 2 == 0 ? 5 : 2.2;
            star << QPointF(std::cos(angle) * radius, std::sin(angle) * radius);
        }
        return star;
    }();
    return s_star;
}

} // namespace

bool RatingLine::IsBrief() const
{
    return m_facts.rating > 2 && m_end == Qt::RightEdge && m_line.width() < s_widthForAllStars;
}

int RatingLine::CountPlaces(bool isHot) const
{
    return isHot && TakesStars() ? 5 : IsBrief() ? 2 : m_facts.rating;
}

QRect RatingLine::Part(int fromEnd, int width) const
{
    const int left = m_end == Qt::LeftEdge ? m_line.left() + fromEnd : m_line.right() + 1 - fromEnd - width;
    return {left, m_line.top(), width, m_line.height()};
}

QRect RatingLine::DotRect(int places) const
{
    const QRect part = Part(places > 0 ? places * s_starWidth + s_gap : 0, s_dot);
    return {part.left(), part.center().y() - s_dot / 2 + 1, s_dot, s_dot};
}

std::optional<MarkHit> RatingLine::HitTest(QPoint point) const
{
    if (!m_line.contains(point))
        return {};
    const int width = CountPlaces(true) * s_starWidth;
    if (const QRect stars = Part(0, width); stars.contains(point))
        return MarkHit{OverlayKind::Rating, (point.x() - stars.left()) / s_starWidth + 1};
    if (TakesLabel() && Part(width, s_gap + s_dot + 2).contains(point))
        return MarkHit{OverlayKind::Label};
    return {};
}

int RatingLine::GetWidth(const std::optional<MarkHit>& hit) const
{
    const int places = CountPlaces(hit.has_value());
    const bool hasDot = hit ? TakesLabel() : m_facts.label.isValid();
    return (places > 0 ? places * s_starWidth + s_gap : 0) + (hasDot ? s_dot + s_gap : 0);
}

void RatingLine::Draw(QPainter& painter, const std::optional<MarkHit>& hit) const
{
    const int places = CountPlaces(hit.has_value());
    const int lit = hit && hit->star > 0 ? hit->star : m_facts.rating; // what a click would give
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    QRect place = Part(0, places * s_starWidth);
    place.setWidth(s_starWidth);
    for (int star = 1; star <= places; ++star, place.translate(s_starWidth, 0)) {
        if (star == 1 && !hit && IsBrief()) {
            painter.setPen(Look::Dim());
            painter.drawText(place, Qt::AlignCenter, QString::number(m_facts.rating));
            continue;
        }
        painter.setPen(Qt::NoPen);
        painter.setBrush(star <= lit ? Look::Star() : Look::Track());
        painter.drawPolygon(Star().translated(place.left() + s_starWidth / 2., place.center().y() + 0.5));
    }
    if (hit ? TakesLabel() : m_facts.label.isValid()) {
        painter.setPen(m_facts.label.isValid() ? QPen(Qt::NoPen) : QPen(Look::Dim()));
        painter.setBrush(m_facts.label.isValid() ? QBrush(m_facts.label) : QBrush());
        painter.drawEllipse(DotRect(places));
    }
    painter.restore();
}
