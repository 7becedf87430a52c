#include "Common/UIControls/CurveControl.h"

#include "Common/Utils/ResourceLibrary.h"

#include <QMenu>
#include <QMouseEvent>

#include <cmath>

using orv::ImageHistogram;

namespace {

constexpr double Reach = 9;                // of the pointer around a point
constexpr double LeastDistance = 1. / 255; // between two points
constexpr double KeyStep = 1. / 255;

} // namespace

CurveControl::CurveControl(Kind kind, QWidget* parent)
    : CThemedControl(parent)
    , m_kind(kind)
{
    setMouseTracking(true);
    setAccessibleName(orv::Str(117002, "Curve"));
    Reset();
}

// The curve

void CurveControl::SetKind(Kind kind)
{
    m_kind = kind;
    m_hues = {};
    update();
}

std::vector<QPointF> CurveControl::Ordered(std::vector<QPointF> points, Kind kind)
{
    std::erase_if(points, [](QPointF point) { return !std::isfinite(point.x()) || !std::isfinite(point.y()); });
    std::ranges::stable_sort(points, {}, &QPointF::x);
    const auto twins = std::ranges::unique(points, [](QPointF a, QPointF b) { return b.x() - a.x() < 1e-6; });
    points.erase(twins.begin(), twins.end());
    points.resize(std::min(points.size(), MaxPoints));

    const double level = kind == Kind::Tone ? 0 : .5;
    return points.size() >= 2 ? std::move(points) : std::vector<QPointF>{{0, level}, {1, 1 - level}};
}

void CurveControl::SetPoints(std::vector<QPointF> points)
{
    const size_t before = m_points.size();
    m_points = Ordered(std::move(points), m_kind);
    if (m_points.size() != before) { // an owner that hands back what it was told doesn't disturb the drag
        m_chosen = 0;
        m_hot = -1;
        m_drags = false;
    }
    m_curve = CurveSpline(m_points, m_mode);
    ShowNewValue();
}

void CurveControl::Reset()
{
    m_offset = 0;
    SetPoints({});
}

void CurveControl::SetOffset(double offset)
{
    if (offset == m_offset)
        return;
    for (QPointF& point : m_points) // beyond the edges too, so that they come back as they were
        point.ry() += offset - m_offset;
    m_offset = offset;
    OnChanged();
}

void CurveControl::SetGamma(std::optional<double> gamma)
{
    m_gamma = gamma;
    update();
}

void CurveControl::SetOverlay(std::vector<double> heights)
{
    m_overlay = std::move(heights);
    update();
}

void CurveControl::SetMarker(std::optional<double> x)
{
    m_marker = x;
    update();
}

QString CurveControl::GetValueText() const
{
    const QPointF point = m_points[static_cast<size_t>(m_chosen)] * 255;
    return orv::Str(117003, "Point %1 of %2: input %3, output %4")
        .arg(m_chosen + 1)
        .arg(m_points.size())
        .arg(qRound(point.x()))
        .arg(qRound(point.y()));
}

void CurveControl::SetInterpolation(CurveSpline::Mode mode)
{
    m_mode = mode;
    m_curve = CurveSpline(m_points, m_mode);
    update();
}

std::vector<int> CurveControl::GetTable(int size) const
{
    std::vector<int> table(static_cast<size_t>(size));
    for (int i = 0; i < size; ++i)
        table[static_cast<size_t>(i)] = std::clamp(
            static_cast<int>(std::lround(m_curve.Evaluate(double(i) / (size - 1)) * (size - 1))), 0, size - 1);
    return table;
}

void CurveControl::SetHistogram(const ImageHistogram& histogram, ImageHistogram::Channel channel)
{
    m_histogram = histogram;
    m_channel = channel;
    update();
}

void CurveControl::OnChanged()
{
    m_curve = CurveSpline(m_points, m_mode);
    m_isEdited = true;
    ShowNewValue();
    Q_EMIT CurveChanged();
}

void CurveControl::EndEdit()
{
    m_drags = false;
    update();
    if (std::exchange(m_isEdited, false))
        Q_EMIT EditEnded();
}

// Points

bool CurveControl::IsEnd(int point) const
{
    return point == 0 || point == static_cast<int>(m_points.size()) - 1;
}

// Beyond an end it takes that end's place. Where a point stands already, there is no room for another.
bool CurveControl::AddPoint(QPointF point)
{
    const auto isInTheWay = [&](QPointF other) { return std::abs(other.x() - point.x()) < LeastDistance * .99; };
    if (std::ranges::any_of(m_points, isInTheWay))
        return false;
    const auto next = std::ranges::lower_bound(m_points, point.x(), {}, &QPointF::x);
    if (next == m_points.begin() || next == m_points.end()) {
        m_chosen = next == m_points.begin() ? 0 : static_cast<int>(m_points.size()) - 1;
        MovePoint(m_chosen, point);
        return true;
    }
    if (m_points.size() >= MaxPoints)
        return false;
    m_chosen = static_cast<int>(next - m_points.begin());
    m_hot = -1;
    m_points.insert(next, point);
    OnChanged();
    return true;
}

// Stays between its neighbours. One end of a hue curve takes the other one along.
void CurveControl::MovePoint(int point, QPointF to)
{
    const auto index = static_cast<size_t>(point);
    const double least = point == 0 ? 0 : m_points[index - 1].x() + LeastDistance;
    const double most = index + 1 == m_points.size() ? 1 : m_points[index + 1].x() - LeastDistance;
    m_points[index]
        = {least <= most ? std::clamp(to.x(), least, most) : m_points[index].x(), std::clamp(to.y(), 0., 1.)};
    if (m_kind != Kind::Tone && IsEnd(point))
        m_points.front().ry() = m_points.back().ry() = m_points[index].y();
    OnChanged();
}

void CurveControl::RemovePoint(int point)
{
    if (IsEnd(point))
        return;
    m_points.erase(m_points.begin() + point);
    m_chosen = point - 1;
    m_hot = -1;
    OnChanged();
}

// From the picture

int CurveControl::FindPointNear(double level) const
{
    const auto distance = [&](QPointF point) { return std::abs(point.x() - level); };
    const auto nearest = std::ranges::min_element(m_points, {}, distance);
    return distance(*nearest) < 15. / 255 ? static_cast<int>(nearest - m_points.begin()) : -1;
}

void CurveControl::HighlightLevel(std::optional<double> level)
{
    m_level = level;
    m_hot = level ? FindPointNear(*level) : -1;
    update();
}

void CurveControl::BeginLevelDrag(double level)
{
    const int near = FindPointNear(level);
    if (near >= 0)
        m_chosen = near;
    m_drags = near >= 0 || AddPoint({std::clamp(level, 0., 1.), std::clamp(m_curve.Evaluate(level), 0., 1.)});
    update();
}

void CurveControl::DragLevel(double by)
{
    if (m_drags)
        MovePoint(m_chosen, m_points[static_cast<size_t>(m_chosen)] + QPointF(0, by));
}

void CurveControl::EndLevelDrag()
{
    EndEdit();
}

// Mouse and keyboard

QRectF CurveControl::Area() const
{
    return QRectF(rect()).adjusted(7, 7, -7, -7);
}

QPointF CurveControl::ToPlace(QPointF point) const
{
    const QRectF area = Area();
    return {area.left() + point.x() * area.width(), area.bottom() - point.y() * area.height()};
}

QPointF CurveControl::ToPoint(QPointF place) const
{
    const QRectF area = Area();
    return {(place.x() - area.left()) / area.width(), (area.bottom() - place.y()) / area.height()};
}

int CurveControl::FindPoint(QPointF place) const
{
    const auto distance = [&](QPointF point) { return QLineF(ToPlace(point), place).length(); };
    const auto nearest = std::ranges::min_element(m_points, {}, distance);
    return distance(*nearest) < Reach ? static_cast<int>(nearest - m_points.begin()) : -1;
}

void CurveControl::SetHot(int point)
{
    if (std::exchange(m_hot, point) != point)
        update();
}

void CurveControl::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    const int point = FindPoint(event->position());
    const QPointF at = ToPoint(event->position());
    if (point >= 0)
        m_chosen = point;
    m_grip = point >= 0 ? m_points[static_cast<size_t>(point)] - at : QPointF();
    m_drags = point >= 0 || AddPoint({std::clamp(at.x(), 0., 1.), std::clamp(at.y(), 0., 1.)});
    ShowNewValue();
}

void CurveControl::mouseMoveEvent(QMouseEvent* event)
{
    if (m_drags && event->buttons() & Qt::LeftButton)
        MovePoint(m_chosen, ToPoint(event->position()) + m_grip);
    else
        SetHot(FindPoint(event->position()));
}

void CurveControl::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    if (m_drags && !rect().contains(event->position().toPoint()))
        RemovePoint(m_chosen);
    EndEdit();
}

void CurveControl::leaveEvent(QEvent* /*event*/)
{
    SetHot(-1);
}

void CurveControl::contextMenuEvent(QContextMenuEvent* event)
{
    const int point = event->reason() == QContextMenuEvent::Keyboard ? m_chosen : FindPoint(event->pos());
    if (point < 0 || IsEnd(point))
        return;
    m_chosen = point;
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(orv::Str(18001, "Delete point"), this, [this] {
        RemovePoint(m_chosen);
        EndEdit();
    });
    menu->popup(mapToGlobal(ToPlace(m_points[static_cast<size_t>(point)]).toPoint()));
}

void CurveControl::keyPressEvent(QKeyEvent* event)
{
    if (TakeKey(*event))
        EndEdit();
    else
        CThemedControl::keyPressEvent(event);
}

bool CurveControl::TakeKey(const QKeyEvent& event)
{
    const QPointF point = m_points[static_cast<size_t>(m_chosen)];
    const double step = event.modifiers() & Qt::ShiftModifier ? 10 * KeyStep : KeyStep;
    switch (event.key()) {
    case Qt::Key_Left:
    case Qt::Key_Right:
        MovePoint(m_chosen, point + QPointF(event.key() == Qt::Key_Left ? -step : step, 0));
        return true;
    case Qt::Key_Up:
    case Qt::Key_Down:
        MovePoint(m_chosen, point + QPointF(0, event.key() == Qt::Key_Down ? -step : step));
        return true;
    case Qt::Key_PageDown:
    case Qt::Key_PageUp:
        m_chosen
            = std::clamp(m_chosen + (event.key() == Qt::Key_PageUp ? 1 : -1), 0, static_cast<int>(m_points.size()) - 1);
        ShowNewValue();
        return true;
    case Qt::Key_Insert: {
        const size_t next = std::min(static_cast<size_t>(m_chosen) + 1, m_points.size() - 1);
        const double between = (m_points[next - 1].x() + m_points[next].x()) / 2;
        AddPoint({between, std::clamp(m_curve.Evaluate(between), 0., 1.)});
        return true;
    }
    case Qt::Key_Delete:
        RemovePoint(m_chosen);
        return true;
    default:
        return false;
    }
}
