#include "Common/ZozuDez/Tools/View/CTiltShiftTool.h"

#include "Common/PImage/Filters/Blur/CTiltShift.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/ToolPainting.h"

namespace orv {

namespace {

constexpr int Middle = 2;
constexpr double HandleSize = 38; // what is hit of one, and how near two may come

} // namespace

QSizeF CTiltShiftTool::GetImageSize() const
{
    return (GetView() ? GetView()->GetImageSize() : QSize()).expandedTo({1, 1});
}

void CTiltShiftTool::WriteParams(CTiltShiftParams& params) const
{
    const QSizeF size = GetImageSize();
    const auto stored
        = [&](size_t i) { return QPointF(m_points[i].x() / size.width(), 1 - m_points[i].y() / size.height()); };
    params.m_startGradient = stored(4);
    params.m_stopGradient = stored(3);
    params.m_restartGradient = stored(1);
    params.m_restartBlur = stored(0);
}

void CTiltShiftTool::ReadParams(const CTiltShiftParams& params)
{
    const QSizeF size = GetImageSize();
    m_points = {params.m_restartBlur, params.m_restartGradient, (params.m_restartGradient + params.m_stopGradient) / 2,
        params.m_stopGradient, params.m_startGradient};
    for (QPointF& point : m_points)
        point = {point.x() * size.width(), (1 - point.y()) * size.height()};
    Redraw();
}

void CTiltShiftTool::ResetPoints()
{
    ReadParams({});
}

int CTiltShiftTool::HitTest(QPointF viewPoint) const
{
    const auto distance = [&](QPointF point) { return QLineF(GetView()->ImageToViewPoint(point), viewPoint).length(); };
    const auto nearest = std::ranges::min_element(m_points, {}, distance);
    return distance(*nearest) <= HandleSize / 2 ? int(nearest - m_points.begin()) : -1;
}

void CTiltShiftTool::DragTo(const ToolMouse& mouse)
{
    const QPointF to = mouse.image + *m_grip;
    if (m_hot == Middle) {
        const QPointF step = to - m_points[Middle];
        for (QPointF& point : m_points)
            point += step;
        return;
    }
    // Counted from the far end, which stays: the handle is then the fourth or the fifth.
    const bool isReversed = m_hot < Middle;
    const auto point = [&](int i) -> QPointF& { return m_points[size_t(isReversed ? 4 - i : i)]; };
    const QPointF pivot = point(0);
    std::array<double, 5> distances{};
    for (int i = 1; i < 5; ++i)
        distances[size_t(i)] = QLineF(pivot, point(i)).length();

    const QLineF axis(pivot, to);
    const double degrees = mouse.HasShift() ? std::round(axis.angle() / 45) * 45 : axis.angle();
    const double gap = HandleSize / GetView()->GetViewScale();
    // Where they are nearer already, as in a small picture, they needn't jump apart.
    const double outerGap = std::min(gap, distances[4] - distances[3]),
                 innerGap = std::min(gap, distances[3] - distances[1]);
    double& moved = distances[m_hot == 0 || m_hot == 4 ? 4 : 3];
    if (m_hot == 0 || m_hot == 4)
        moved = std::max(axis.length(), distances[3] + outerGap);
    else
        moved = std::max(std::min(axis.length(), distances[4] - outerGap), distances[1] + innerGap);
    m_isStuck = moved != axis.length();
    distances[Middle] = (distances[1] + distances[3]) / 2;
    for (int i = 1; i < 5; ++i)
        point(i) = pivot + QLineF::fromPolar(distances[size_t(i)], degrees).p2();
}

bool CTiltShiftTool::OnLButtonDown(const ToolMouse& mouse)
{
    m_hot = HitTest(mouse.view);
    if (m_hot < 0)
        return false;
    m_grip = m_points[size_t(m_hot)] - mouse.image;
    return !mouse.HasShift() || OnMouseMove(mouse);
}

bool CTiltShiftTool::OnMouseMove(const ToolMouse& mouse)
{
    const int hot = m_grip ? m_hot : HitTest(mouse.view);
    if (!m_isVisible || hot != m_hot || m_grip)
        Redraw();
    m_isVisible = true;
    m_hot = hot;
    if (m_grip) {
        DragTo(mouse);
        Q_EMIT PointsChanged();
    }
    return true;
}

bool CTiltShiftTool::OnLButtonUp(const ToolMouse& /*mouse*/)
{
    OnKillFocus();
    return true;
}

void CTiltShiftTool::OnKillFocus()
{
    if (std::exchange(m_isStuck, false))
        Redraw();
    if (std::exchange(m_grip, {}))
        Q_EMIT DragEnded();
}

void CTiltShiftTool::OnMouseLeave()
{
    m_isVisible = false;
    Redraw();
}

std::optional<QCursor> CTiltShiftTool::GetCursor(const ToolMouse& mouse) const
{
    return m_grip || HitTest(mouse.view) >= 0 ? std::optional<QCursor>(Qt::SizeAllCursor) : std::nullopt;
}

void CTiltShiftTool::Draw(QPainter& painter)
{
    if (!m_isVisible)
        return;
    const auto place = [this](int i) { return GetView()->ImageToViewPoint(m_points[size_t(i)]); };
    DrawContrastLine(painter, {place(0), place(4)}, Qt::DotLine);
    for (const int i : {0, 1, 3, 4}) {
        DrawPerpendicularGuide(painter, place(i), place(i < Middle ? 4 : 0), i % 2 ? Qt::SolidLine : Qt::DashLine);
        DrawLargeHandle(painter, place(i), i == m_hot, i == m_hot && m_isStuck);
    }
    DrawMoveHandle(painter, place(Middle), m_hot == Middle);
}

} // namespace orv
