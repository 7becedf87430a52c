#include "Common/ZozuDez/Tools/Place/CCurveManipulator.h"

#include "Common/LayerEngine/Text/CTextLayout.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/Rulers/CRulerGuides.h"
#include "Common/ZozuDez/View/ToolPainting.h"

namespace orv {

namespace {
constexpr double KnotReach = 11, CurveReach = 5, WholeReach = 26;
}

CCurveManipulator::CCurveManipulator(const CEditDIBView& view, const QPolygonF& bezierPoints)
    : IViewManipulator(view)
{
    for (qsizetype i = 0; i < bezierPoints.size(); i += 3)
        m_knots << bezierPoints[i];
}

QPolygonF CCurveManipulator::MakeSmoothCurve(const QPolygonF& knots)
{
    const qsizetype pieces = knots.size() - 1;
    if (pieces < 1)
        return knots;
    // The first control points solve a system with three diagonals.
    QPolygonF first(pieces);
    std::vector<double> factors(static_cast<size_t>(pieces));
    double pivot = pieces == 1 ? 3 : 2;
    first[0] = (pieces == 1 ? 2 * knots[0] + knots[1] : knots[0] + 2 * knots[1]) / pivot;
    for (qsizetype i = 1; i < pieces; ++i) {
        const bool isLast = i == pieces - 1;
        factors[size_t(i)] = 1 / pivot;
        pivot = (isLast ? 3.5 : 4) - factors[size_t(i)];
        first[i] = (4 * knots[i] + (isLast ? 0.5 : 2) * knots[i + 1] - first[i - 1]) / pivot;
    }
    for (qsizetype i = pieces - 1; i > 0; --i)
        first[i - 1] -= factors[size_t(i)] * first[i];

    QPolygonF points{knots[0]};
    for (qsizetype i = 0; i < pieces; ++i)
        points << first[i] << (i < pieces - 1 ? 2 * knots[i + 1] - first[i + 1] : (knots[pieces] + first[i]) / 2)
               << knots[i + 1];
    return points;
}

qsizetype CCurveManipulator::HitKnot(QPointF viewPoint) const
{
    for (qsizetype i = 0; i < m_knots.size(); ++i)
        if (QLineF(ToView().map(m_knots[i]), viewPoint).length() <= KnotReach)
            return i;
    return -1;
}

CCurveManipulator::Nearest CCurveManipulator::FindNearest(QPointF viewPoint) const
{
    const QPolygonF points = GetBezierPoints();
    const QTransform toView = ToView();
    Nearest nearest;
    for (qsizetype piece = 0; piece + 1 < m_knots.size(); ++piece) {
        const QPointF* p = &points[3 * piece];
        const int steps = int(std::clamp(toView.map(QLineF(p[0], p[3])).length() / 2, 16.0, 4096.0));
        for (int step = 0; step <= steps; ++step) {
            const double t = double(step) / steps, u = 1 - t;
            const QPointF point = u * u * u * p[0] + 3 * u * u * t * p[1] + 3 * u * t * t * p[2] + t * t * t * p[3];
            if (const double distance = QLineF(toView.map(point), viewPoint).length(); distance < nearest.distance)
                nearest = {piece, point, distance};
        }
    }
    return nearest;
}

bool CCurveManipulator::RemoveKnotAt(QPointF viewPoint)
{
    const qsizetype knot = HitKnot(viewPoint);
    if (knot < 0 || m_knots.size() <= 2)
        return false;
    m_knots.remove(knot);
    return true;
}

bool CCurveManipulator::BeginDrag(const ToolMouse& mouse, bool isOnContent)
{
    m_dragged = HitKnot(mouse.view);
    const Nearest nearest = FindNearest(mouse.view);
    if (m_dragged < 0 && nearest.distance <= CurveReach)
        m_knots.insert(m_dragged = nearest.piece + 1, nearest.point);
    if (m_dragged < 0 && (isOnContent || nearest.distance > WholeReach))
        return false;
    NotePress(mouse);
    return true;
}

void CCurveManipulator::DragTo(const ToolMouse& mouse)
{
    m_place = m_atPress;
    if (mouse.image == m_pressed)
        return;
    if (m_dragged >= 0)
        m_knots[m_dragged] = GetTransform().inverted().map(m_view.Guides().SnapPoint(mouse.image));
    else if (mouse.HasAlt())
        m_place.degrees += TurnSincePress(mouse);
    else if (mouse.HasControl()) {
        const auto radius = [this](QPointF point) { return std::max(QLineF(m_place.origin, point).length(), 1.0); };
        m_place.scaleX *= radius(mouse.image) / radius(m_pressed);
        m_place.scaleY *= radius(mouse.image) / radius(m_pressed);
    } else
        MoveBy(mouse.image - m_pressed);
}

std::optional<QCursor> CCurveManipulator::GetCursor(const ToolMouse& mouse, bool isOnContent) const
{
    if (HitKnot(mouse.view) >= 0)
        return Qt::PointingHandCursor;
    const double distance = FindNearest(mouse.view).distance;
    if (distance <= CurveReach)
        return Qt::CrossCursor;
    return distance <= WholeReach && !isOnContent ? std::optional<QCursor>(Qt::SizeAllCursor) : std::nullopt;
}

void CCurveManipulator::Draw(QPainter& painter) const
{
    DrawContrastPath(painter, ToView().map(BuildPathGeometry(GetBezierPoints())));
    for (const QPointF knot : m_knots)
        DrawHandle(painter, ToView().map(knot), false, HandleShape::Round);
}

} // namespace orv
