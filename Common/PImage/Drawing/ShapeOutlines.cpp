#include "Common/PImage/Drawing/ShapeOutlines.h"

#include "Common/PImage/Drawing/ShapeInstructions.h"

#include <QLineF>
#include <QTransform>

namespace orv {

namespace {

using Kind = CShapeInstructions::Kind;

QPainterPath Stroked(const QPainterPath& path, double width, Qt::PenCapStyle cap = Qt::FlatCap, int lineStyle = 0)
{
    QPainterPathStroker stroker;
    stroker.setWidth(width);
    stroker.setCapStyle(cap);
    stroker.setJoinStyle(Qt::MiterJoin);
    stroker.setMiterLimit(5); // in widths
    stroker.setCurveThreshold(0.01);
    // Millions of dashes would take for ever, and look solid.
    if (const int dashes = lineStyle & 15; dashes >= 1 && dashes <= 4 && path.length() < 50'000 * width)
        stroker.setDashPattern(Qt::PenStyle(Qt::SolidLine + dashes));
    return width > 0 ? stroker.createStroke(path) : QPainterPath();
}

ShapeOutlines Boxed(const CShapeInstructions& shape, const QRectF& box, int width)
{
    const auto grown = [&](double by) {
        const QRectF rect = box.adjusted(-by, -by, by, by);
        const QSizeF corner = box.size() * std::clamp(shape.CornerRounding, 0, 50) / 100;
        QPainterPath path;
        if (rect.isEmpty())
            return path;
        if (shape.GetKind() == Kind::Ellipse)
            path.addEllipse(rect);
        else if (corner.isEmpty())
            path.addRect(rect);
        else
            path.addRoundedRect(rect, corner.width() + by, corner.height() + by);
        return path;
    };
    const int half = (width + 1) / 2; // whole pixels on both sides: the edges are sharp
    if (shape.GetKind() == Kind::Ellipse && !box.isEmpty()) {
        const QPainterPath rim = Stroked(grown(0), 2 * half);
        return shape.Fill ? ShapeOutlines{{rim, grown(0)}, grown(-half)} : ShapeOutlines{{rim}, {}};
    }
    QPainterPath outer = grown(half);
    if (shape.Fill)
        return {{outer}, grown(-half)};
    outer.addPath(grown(-half));
    return {{outer}, {}};
}

// The head whose point is the end of the line.
QPainterPath ArrowHead(const QLineF& line, double length, double halfBreadth)
{
    QPainterPath head;
    head.addPolygon(QPolygonF({{0, 0}, {-length, halfBreadth}, {-length, -halfBreadth}}));
    return QTransform::fromTranslate(line.x2(), line.y2()).rotate(-line.angle()).map(head);
}

ShapeOutlines Straight(const CShapeInstructions& shape, const QLineF& line, double width)
{
    ShapeOutlines outlines;
    if (line.length() == 0)
        return outlines;
    const double head = 2 * int(width) + 10, shortening = (head - 1) / line.length(); // shaft and head overlap: no seam
    double from = 0, to = 1;
    if (shape.Arrows & CShapeInstructions::ArrowAtStart) {
        outlines.covered.push_back(ArrowHead({line.p2(), line.p1()}, head, head - width / 2));
        from += shortening;
    }
    if (shape.Arrows & CShapeInstructions::ArrowAtEnd) {
        outlines.covered.push_back(ArrowHead(line, head, head - width / 2));
        to -= shortening;
    }
    QPainterPath shaft(line.pointAt(from));
    shaft.lineTo(line.pointAt(to));
    if (from < to)
        outlines.covered.push_back(Stroked(shaft, width, Qt::FlatCap, shape.LineStyle));
    return outlines;
}

} // namespace

QRectF ShapeOutlines::GetBounds() const
{
    QRectF bounds;
    for (const QPainterPath& path : covered)
        bounds |= path.controlPointRect();
    return bounds;
}

ShapeOutlines MakeShapeOutlines(const CShapeInstructions& shape, QSize picture)
{
    QPolygonF points = shape.GetPixelPoints(picture).toPolygonF();
    const double width = shape.GetPenWidth(picture);
    if (points.size() < (shape.GetKind() == Kind::Curve ? 4 : 2))
        return {};
    if (shape.GetKind() == Kind::Rectangle || shape.GetKind() == Kind::Ellipse)
        return Boxed(shape, QRectF(points[0], points[1]).normalized(), int(width));
    if (int(width) % 2 == 1) // through the middles of pixels, or a level line would be soft
        points.translate(0.5, 0.5);
    if (shape.GetKind() == Kind::Line)
        return Straight(shape, {points[0], points[1]}, width);

    QPainterPath path;
    if (shape.GetKind() == Kind::Curve) {
        path.moveTo(points[0]);
        path.cubicTo(points[1], points[2], points[3]);
        return {{Stroked(path, width, Qt::RoundCap, shape.LineStyle)}, {}};
    }
    path.setFillRule(Qt::WindingFill);
    path.addPolygon(points);
    path.closeSubpath();
    return shape.Fill ? ShapeOutlines{{Stroked(path, width), path}, path} : ShapeOutlines{{Stroked(path, width)}, {}};
}

} // namespace orv
