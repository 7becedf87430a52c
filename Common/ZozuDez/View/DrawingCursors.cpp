#include "Common/ZozuDez/View/DrawingCursors.h"

#include "Common/ZozuDez/View/ToolPainting.h"

#include <QPainter>
#include <QPainterPath>

namespace orv {

namespace {

constexpr double GradientHandleReach = 19, DirectionDistance = 50;
constexpr double ShortAxis = 50; // up to this length there is no room for the handles in its middle

void DrawCircle(QPainter& painter, QPointF centre, double diameter, Qt::PenStyle style)
{
    QPainterPath path;
    path.addEllipse(centre, diameter / 2, diameter / 2);
    DrawContrastPath(painter, path, diameter < 4000 ? style : Qt::SolidLine);
}

QPointF DirectionHandle(const QLineF& axis)
{
    return axis.center() + QLineF::fromPolar(DirectionDistance, axis.angle() + 90).p2();
}

} // namespace

QRectF BrushCursorBounds(const BrushCursor& brush, QPointF at, double scale)
{
    const double radius = (brush.size + brush.softEdge) * scale / 2 + 3;
    return {at - QPointF(radius, radius), at + QPointF(radius, radius)};
}

void DrawBrushCursor(QPainter& painter, const BrushCursor& brush, QPointF at, double scale, bool marksSource)
{
    DrawCircle(painter, at, brush.size * scale, Qt::SolidLine);
    if (brush.softEdge * scale >= 4)
        DrawCircle(painter, at, (brush.size + brush.softEdge) * scale, Qt::DashLine);
    if (marksSource && brush.toSource)
        DrawCircle(painter, at + *brush.toSource * scale, (brush.size + brush.softEdge) * scale, Qt::DotLine);
}

void DrawGradientCursor(QPainter& painter, const GradientCursor& gradient, const QTransform& toView, GradientHandle hot)
{
    const QLineF axis = toView.map(QLineF(gradient.start, gradient.end));
    const QLineF across = toView.map(QLineF(gradient.third, gradient.fourth));
    const auto drawHandle = [&](QPointF at, GradientHandle handle) { DrawLargeHandle(painter, at, hot == handle); };
    DrawContrastLine(painter, axis, Qt::DashLine);
    if (gradient.isRadial) {
        const QRectF box(-axis.length() / 2, -across.length() / 2, axis.length(), across.length());
        const double corner = std::min(box.width(), box.height()) * (100 - gradient.squareness) / 200;
        QPainterPath outline;
        if (gradient.squareness < 1)
            outline.addEllipse(box);
        else
            outline.addRoundedRect(box, corner, corner);
        DrawContrastPath(painter,
            QTransform::fromTranslate(axis.center().x(), axis.center().y()).rotate(-axis.angle()).map(outline));
        DrawContrastLine(painter, across, Qt::DashLine);
        drawHandle(across.p1(), GradientHandle::Third);
        drawHandle(across.p2(), GradientHandle::Fourth);
    } else {
        DrawPerpendicularGuide(painter, axis.p1(), axis.p2());
        DrawPerpendicularGuide(painter, axis.p2(), axis.p1());
    }
    drawHandle(axis.p1(), GradientHandle::Start);
    drawHandle(axis.p2(), GradientHandle::End);
    if (axis.length() > ShortAxis) {
        DrawMoveHandle(painter, axis.center(), hot == GradientHandle::Centre);
        DrawRotationHandle(painter, axis.center(), DirectionHandle(axis), hot == GradientHandle::Direction);
    }
}

GradientHandle HitTestGradientHandles(const GradientCursor& gradient, const QTransform& toView, QPointF at)
{
    const QLineF axis = toView.map(QLineF(gradient.start, gradient.end));
    const struct {
        GradientHandle handle;
        QPointF place;
        bool isThere;
    } handles[] = {{GradientHandle::Start, axis.p1(), true}, {GradientHandle::End, axis.p2(), true},
        {GradientHandle::Centre, axis.center(), true},
        {GradientHandle::Third, toView.map(gradient.third), gradient.isRadial},
        {GradientHandle::Fourth, toView.map(gradient.fourth), gradient.isRadial},
        {GradientHandle::Direction, DirectionHandle(axis), axis.length() > ShortAxis}};
    for (const auto& [handle, place, isThere] : handles)
        if (isThere && QLineF(place, at).length() < GradientHandleReach)
            return handle;
    return GradientHandle::None;
}

} // namespace orv
