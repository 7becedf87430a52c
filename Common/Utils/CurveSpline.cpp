#include "Common/Utils/CurveSpline.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// The bends that make slopes meet at every inner point; the ends are straight.
std::vector<double> SolveBends(const std::vector<QPointF>& points)
{
    const size_t count = points.size();
    std::vector<double> bends(count), carry(count);
    for (size_t i = 1; i + 1 < count; ++i) {
        const QPointF left = points[i] - points[i - 1], right = points[i + 1] - points[i];
        const double share = left.x() / (left.x() + right.x());
        const double pivot = share * bends[i - 1] + 2;
        bends[i] = (share - 1) / pivot;
        const double turn = right.y() / right.x() - left.y() / left.x();
        carry[i] = (6 * turn / (left.x() + right.x()) - share * carry[i - 1]) / pivot;
    }
    if (count > 0)
        bends[count - 1] = 0;
    for (size_t i = count - 1; i-- > 0;)
        bends[i] = bends[i] * bends[i + 1] + carry[i];
    return bends;
}

} // namespace

CurveSpline::CurveSpline(std::vector<QPointF> points, Mode mode)
    : m_points(std::move(points))
    , m_mode(mode)
{
    if (mode == Mode::Cubic && m_points.size() > 2)
        m_bends = SolveBends(m_points);
}

double CurveSpline::Evaluate(double x) const
{
    if (m_points.empty())
        return 0;
    const auto next = std::ranges::lower_bound(m_points, x, {}, &QPointF::x);
    if (next == m_points.begin())
        return m_points.front().y();
    if (next == m_points.end())
        return m_points.back().y();

    const QPointF &a = *(next - 1), &b = *next;
    const double width = b.x() - a.x(), share = (x - a.x()) / width;
    if (m_mode == Mode::Cosine)
        return std::lerp(a.y(), b.y(), (1 - std::cos(share * std::numbers::pi)) / 2);
    const double straight = std::lerp(a.y(), b.y(), share);
    if (m_bends.empty())
        return straight;
    const size_t i = static_cast<size_t>(next - m_points.begin());
    const double rest = 1 - share;
    return straight
        + ((rest * rest * rest - rest) * m_bends[i - 1] + (share * share * share - share) * m_bends[i]) * width * width
        / 6;
}
