#include "Common/PImage/Filters/Distortion/LensModels.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace orv {

namespace {

QPoint ThroughLens(const CLensFunModWrapper* pLens, QPoint point)
{
    if (!pLens)
        return point;
    ChannelPlaces places;
    pLens->MapPixels(point, {&places, 1});
    return places.green.toPoint();
}

} // namespace

double DistortionCoefficient(DistortionType type, int strength)
{
    return strength
        * (type == DistortionType::Fisheye           ? std::numbers::pi / 100
                : type == DistortionType::Pincushion ? -0.01
                                                     : 0.01);
}

double SolveDistortionRadius(double coefficient, double radius)
{
    if (coefficient == 0)
        return radius;
    const double unit = std::sqrt(3 * std::abs(coefficient)), part = 1.5 * radius * unit;
    if (coefficient > 0)
        return 2 / unit * std::sinh(std::asinh(part) / 3);
    // Beyond the top of the curve only a far negative solution is left, which lies outside of any picture.
    return part <= 1 ? 2 / unit * std::sin(std::asin(part) / 3) : -2 / unit * std::cosh(std::acosh(part) / 3);
}

QPointF FisheyeSource(QPointF corrected, double coefficient, int width)
{
    const double slope = LengthOf(corrected) * coefficient / width;
    return slope == 0 ? corrected : corrected * (std::atan(slope) / slope);
}

void MapSourceToCorrected(const LensCorrection& correction, std::span<QPoint> points)
{
    const auto& [size, strength, type, scale, pLens] = correction;
    const double bend = DistortionCoefficient(type, strength), diagonal = std::hypot(size.width(), size.height());
    const QPoint centre(size.width() / 2, size.height() / 2);
    for (QPoint& point : points) {
        const QPointF away = point - centre;
        if (const double distance = LengthOf(away); distance > 0) {
            const double angle = distance * bend / size.width(), part = distance / diagonal, factor = scale * 0.01;
            // The fisheye's picture is scaled twice.
            const double stretch = type == DistortionType::Fisheye ? (angle == 0 ? 1 : std::tan(angle) / angle) * factor
                                                                   : 1 + bend * part * part;
            point = centre + (away * stretch * factor).toPoint();
        }
        point = ThroughLens(pLens, point);
    }
}

void MapCorrectedToSource(const LensCorrection& correction, std::span<QPoint> points)
{
    const auto& [size, strength, type, scale, pLens] = correction;
    const double bend = DistortionCoefficient(type, strength), diagonal = std::hypot(size.width(), size.height());
    const QPoint centre(size.width() / 2, size.height() / 2);
    const double factor = 100.0 / std::max(scale, 1);
    for (QPoint& point : points) {
        point = ThroughLens(pLens, point);
        const QPointF away = QPointF(point - centre) * factor;
        if (const double part = LengthOf(away) / diagonal; part > 0)
            point = centre
                + (type == DistortionType::Fisheye ? FisheyeSource(away * factor, bend, size.width())
                                                   : away * (SolveDistortionRadius(bend, part) / part))
                      .toPoint();
    }
}

} // namespace orv
