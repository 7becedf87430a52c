// CurveSpline: a curve through points that people set: straight, softly stepped, or smooth (a natural cubic spline).
//
// Left of the first point and right of the last one it goes on level.
#pragma once

#include <QPointF>

#include <vector>

class CurveSpline {
public:
    enum class Mode { Linear, Cosine, Cubic };

    CurveSpline() = default;
    // In the order of x, no two at the same place.
    explicit CurveSpline(std::vector<QPointF> points, Mode mode = Mode::Cubic);

    [[nodiscard]] double Evaluate(double x) const; // 0 without points

private:
    std::vector<QPointF> m_points;
    std::vector<double> m_bends; // second derivatives at the points, for the smooth curve
    Mode m_mode = Mode::Cubic;
};
