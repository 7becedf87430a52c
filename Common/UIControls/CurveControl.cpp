#include "Common/UIControls/CurveControl.h"

#include "Common/ThemeLib/Look.h"
#include "Common/UIControls/HistogramDisplay.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>

#include <cmath>

using orv::ImageHistogram;

namespace {

constexpr double Radius = 4, Reach = 9;    // of a point, and of the pointer around it
constexpr double LeastDistance = 1. / 255; // between two points
constexpr double KeyStep = 1. / 255;

} // namespace

CurveControl::CurveControl(Kind kind, QWidget* parent)
    : CThemedControl(parent)
    , m_kind(kind)
{
    setMouseTracking(true);
    setAccessibleName(orv::Str(117002));
    Reset();
}

// The curve

void CurveControl::SetPoints(std::vector<QPointF> points)
{
    const double level = m_kind == Kind::Tone ? 0 : .5;
    m_points = points.size() >= 2 ? std::move(points) : std::vector<QPointF>{{0, level}, {1, 1 - level}};
    m_chosen = 0;
    m_curve = CurveSpline(m_points, m_mode);
    update();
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
    update();
    Q_EMIT CurveChanged();
}

// Points

bool CurveControl::IsEnd(int point) const
{
    return point == 0 || point == static_cast<int>(m_points.size()) - 1;
}

int CurveControl::AddPoint(QPointF point)
{
    const auto next = std::ranges::lower_bound(m_points, point.x(), {}, &QPointF::x);
    m_chosen = static_cast<int>(next - m_points.begin());
    m_points.insert(next, point);
    OnChanged();
    return m_chosen;
}

// Stays between its neighbours. One end of a hue curve takes the other one along.
void CurveControl::MovePoint(int point, QPointF to)
{
    const auto index = static_cast<size_t>(point);
    const double least = point == 0 ? 0 : m_points[index - 1].x() + LeastDistance;
    const double most = index + 1 == m_points.size() ? 1 : m_points[index + 1].x() - LeastDistance;
    m_points[index] = {std::clamp(to.x(), least, std::max(least, most)), std::clamp(to.y(), 0., 1.)};
    if (m_kind != Kind::Tone && IsEnd(point)) {
        m_points.front() = {0, m_points[index].y()};
        m_points.back() = {1, m_points[index].y()};
    }
    OnChanged();
}

void CurveControl::RemovePoint(int point)
{
    if (IsEnd(point))
        return;
    m_points.erase(m_points.begin() + point);
    m_chosen = point - 1;
    OnChanged();
}

// From the picture

void CurveControl::HighlightLevel(std::optional<double> level)
{
    m_level = level;
    update();
}

void CurveControl::BeginLevelDrag(double level)
{
    constexpr double near = 15. / 255;
    const auto close
        = std::ranges::find_if(m_points, [&](const QPointF& point) { return std::abs(point.x() - level) < near; });
    m_chosen = close != m_points.end() ? static_cast<int>(close - m_points.begin())
                                       : AddPoint({level, std::clamp(m_curve.Evaluate(level), 0., 1.)});
}

void CurveControl::DragLevel(double by)
{
    MovePoint(m_chosen, m_points[static_cast<size_t>(m_chosen)] + QPointF(0, by));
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
    for (size_t i = 0; i < m_points.size(); ++i)
        if (QLineF(ToPlace(m_points[i]), place).length() < Reach)
            return static_cast<int>(i);
    return -1;
}

void CurveControl::mousePressEvent(QMouseEvent* event)
{
    const int point = FindPoint(event->position());
    if (event->button() == Qt::RightButton && point >= 0)
        RemovePoint(point);
    if (event->button() != Qt::LeftButton)
        return;
    const QPointF at = ToPoint(event->position());
    m_chosen = point >= 0 ? point : AddPoint({std::clamp(at.x(), 0., 1.), std::clamp(at.y(), 0., 1.)});
    m_drags = true;
    update();
}

void CurveControl::mouseMoveEvent(QMouseEvent* event)
{
    if (m_drags)
        MovePoint(m_chosen, ToPoint(event->position()));
}

void CurveControl::mouseReleaseEvent(QMouseEvent* event)
{
    if (std::exchange(m_drags, false) && !rect().contains(event->position().toPoint()))
        RemovePoint(m_chosen);
}

void CurveControl::keyPressEvent(QKeyEvent* event)
{
    const QPointF point = m_points[static_cast<size_t>(m_chosen)];
    const double step = event->modifiers() & Qt::ShiftModifier ? 10 * KeyStep : KeyStep;
    switch (event->key()) {
    case Qt::Key_Left:
        return MovePoint(m_chosen, point - QPointF(step, 0));
    case Qt::Key_Right:
        return MovePoint(m_chosen, point + QPointF(step, 0));
    case Qt::Key_Up:
        return MovePoint(m_chosen, point + QPointF(0, step));
    case Qt::Key_Down:
        return MovePoint(m_chosen, point - QPointF(0, step));
    case Qt::Key_PageDown:
    case Qt::Key_PageUp:
        m_chosen = std::clamp(
            m_chosen + (event->key() == Qt::Key_PageUp ? 1 : -1), 0, static_cast<int>(m_points.size()) - 1);
        return update();
    case Qt::Key_Insert: {
        const size_t next = std::min(static_cast<size_t>(m_chosen) + 1, m_points.size() - 1);
        const double between = (m_points[next - 1].x() + m_points[next].x()) / 2;
        AddPoint({between, std::clamp(m_curve.Evaluate(between), 0., 1.)});
        return;
    }
    case Qt::Key_Delete:
        return RemovePoint(m_chosen);
    default:
        CThemedControl::keyPressEvent(event);
    }
}

// Painting

void CurveControl::PaintControl(QPainter& painter)
{
    Look::Box(painter, rect(), Look::Field(), Look::IsDark() ? QColor() : Look::Line(), 3);
    const QRectF area = Area();
    if (m_histogram.HasData()) {
        HistogramDisplay::Channels channels{};
        channels[m_channel] = true;
        painter.setOpacity(.45);
        HistogramDisplay::PaintTones(painter, area, m_histogram, channels);
        painter.setOpacity(1);
    }
    painter.setPen(Look::Line());
    for (int quarter = 0; quarter <= 4; ++quarter) {
        painter.drawLine(ToPlace({quarter / 4., 0}), ToPlace({quarter / 4., 1}));
        painter.drawLine(ToPlace({0, quarter / 4.}), ToPlace({1, quarter / 4.}));
    }
    if (m_level)
        painter.drawLine(ToPlace({*m_level, 0}), ToPlace({*m_level, 1}));

    QPainterPath curve;
    for (int x = 0; x <= static_cast<int>(area.width()); ++x) {
        const double at = x / area.width();
        const QPointF place = ToPlace({at, std::clamp(m_curve.Evaluate(at), 0., 1.)});
        x == 0 ? curve.moveTo(place) : curve.lineTo(place);
    }
    painter.setRenderHint(QPainter::Antialiasing);
    painter.strokePath(curve, QPen(Look::Text(), 1.6));
    for (size_t i = 0; i < m_points.size(); ++i) {
        const bool chosen = static_cast<int>(i) == m_chosen && (hasFocus() || m_drags);
        painter.setPen(QPen(chosen ? Look::Accent() : Look::Text(), 1.6));
        painter.setBrush(chosen ? Look::Accent() : Look::Field());
        painter.drawEllipse(ToPlace(m_points[i]), Radius, Radius);
    }
}
