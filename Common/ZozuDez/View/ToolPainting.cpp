#include "Common/ZozuDez/View/ToolPainting.h"

#include "Common/ThemeLib/Look.h"

#include <QGuiApplication>
#include <QPainter>
#include <QPainterPath>
#include <QPixmapCache>

#include <numbers>

namespace orv {

namespace {

constexpr QColor Light(240, 240, 240, 230), Dark(20, 20, 20, 150), Stuck(190, 20, 20);
constexpr Qt::Edges Handles[] = {Qt::TopEdge | Qt::LeftEdge, Qt::TopEdge | Qt::RightEdge, Qt::BottomEdge | Qt::LeftEdge,
    Qt::BottomEdge | Qt::RightEdge, Qt::TopEdge, Qt::LeftEdge, Qt::RightEdge, Qt::BottomEdge};

QPointF DirectionOf(Qt::Edges handle)
{
    return QPointF(handle.testFlag(Qt::RightEdge) - handle.testFlag(Qt::LeftEdge),
        handle.testFlag(Qt::BottomEdge) - handle.testFlag(Qt::TopEdge));
}

QPainterPath PathOf(const QPolygonF& outline)
{
    QPainterPath path;
    path.addPolygon(outline);
    path.closeSubpath();
    return path;
}

} // namespace

void DrawContrastPath(QPainter& painter, const QPainterPath& path, Qt::PenStyle style)
{
    painter.strokePath(path, QPen(Dark, 3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.strokePath(path, QPen(Light, 1, style));
}

void DrawContrastLine(QPainter& painter, const QLineF& line, Qt::PenStyle style)
{
    QPainterPath path(line.p1());
    path.lineTo(line.p2());
    DrawContrastPath(painter, path, style);
}

void DrawAntsPath(QPainter& painter, const QPainterPath& path)
{
    QPen dashes(Qt::white, 0);
    dashes.setDashPattern({4, 4});
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing, false);
    painter.strokePath(path, QPen(Qt::black, 0));
    painter.strokePath(path, dashes);
    painter.restore();
}

void DrawFrame(QPainter& painter, const QPolygonF& outline)
{
    painter.strokePath(PathOf(outline), QPen(QColor(0, 0, 0, 50), 3));
    painter.strokePath(PathOf(outline), QPen(Look::Accent(), 1.2));
}

void DrawHandle(QPainter& painter, QPointF at, bool isHot, HandleShape shape)
{
    const QRectF box(at.toPoint() - QPointF(3.5, 3.5), QSizeF(7, 7));
    QPainterPath path;
    if (shape == HandleShape::Round)
        path.addEllipse(at, 4.5, 4.5);
    else
        path.addRect(box);
    painter.fillPath(path, isHot ? Look::Accent() : QColor(Qt::white));
    painter.strokePath(path, QPen(isHot ? QColor(Qt::white) : Look::Accent(), 1));
}

void DrawLargeHandle(QPainter& painter, QPointF at, bool isHot, bool isStuck)
{
    QPainterPath box;
    box.addRoundedRect(QRectF(at - QPointF(7, 7), QSizeF(14, 14)), 2, 2);
    painter.fillPath(box, isStuck ? Stuck : isHot ? Look::Accent() : QColor(Qt::white));
    painter.strokePath(box, QPen(Dark, 1));
}

QPolygonF MoveHandleShape(QPointF at)
{
    const QPolygonF arm{{4, -4}, {16, -4}, {16, -9}, {24, 0}, {16, 9}, {16, 4}};
    QPolygonF shape;
    for (const int degrees : {0, 90, 180, 270})
        shape << QTransform().rotate(degrees).map(arm);
    return shape.translated(at);
}

void DrawMoveHandle(QPainter& painter, QPointF at, bool isHot)
{
    const QPainterPath path = PathOf(MoveHandleShape(at));
    if (isHot)
        painter.fillPath(path, Look::Accent());
    DrawContrastPath(painter, path);
}

void DrawRotationHandle(QPainter& painter, QPointF centre, QPointF at, bool isHot)
{
    QPainterPath knob;
    knob.addEllipse(at, RotationHandleRadius, RotationHandleRadius);
    if (isHot)
        painter.fillPath(knob, Look::Accent());
    DrawContrastPath(painter, knob);
    const QLineF stalk(centre, at);
    if (const double length = stalk.length(); length > 24 + RotationHandleRadius) // from the tip of the arrows
        DrawContrastLine(painter, {stalk.pointAt(24 / length), stalk.pointAt(1 - RotationHandleRadius / length)});
}

void DrawPerpendicularGuide(QPainter& painter, QPointF through, QPointF towards, Qt::PenStyle style)
{
    const QLineF half = QLineF::fromPolar(500, QLineF(through, towards).angle() + 90);
    DrawContrastLine(painter, {through - half.p2(), through + half.p2()}, style);
}

QPointF GetHandlePoint(const QRectF& frame, Qt::Edges handle)
{
    const QPointF way = DirectionOf(handle);
    return frame.center() + QPointF(way.x() * frame.width(), way.y() * frame.height()) / 2;
}

void DrawFrameHandles(QPainter& painter, const QRectF& frame)
{
    for (const Qt::Edges handle : Handles)
        DrawHandle(painter, GetHandlePoint(frame, handle));
}

Qt::Edges HitTestFrameHandles(const QRectF& frame, QPointF at)
{
    for (const Qt::Edges handle : Handles) {
        const QPointF away = at - GetHandlePoint(frame, handle);
        if (std::abs(away.x()) <= HandleReach && std::abs(away.y()) <= HandleReach)
            return handle;
    }
    return {};
}

Qt::CursorShape GetHandleCursor(Qt::Edges handle, double frameDegrees)
{
    if (!handle)
        return Qt::SizeAllCursor;
    constexpr Qt::CursorShape ByEighth[]
        = {Qt::SizeHorCursor, Qt::SizeFDiagCursor, Qt::SizeVerCursor, Qt::SizeBDiagCursor};
    const QPointF way = DirectionOf(handle);
    return ByEighth[qRound((std::atan2(way.y(), way.x()) * 180 / std::numbers::pi + frameDegrees) / 45) & 3];
}

QCursor IconCursor(const QString& icon, QPoint hotSpot, const QColor& badge)
{
    constexpr int Side = 32, Size = 20, Rim = 2;
    const double unit = qGuiApp->devicePixelRatio();
    // Kept as pixmaps, which the cache lets go with the application.
    const QString key
        = QStringLiteral("cursor %1 %2 %3").arg(icon, badge.name(QColor::HexArgb)).arg(unit + badge.isValid() * 100);
    QPixmap pixmap;
    if (!QPixmapCache::find(key, &pixmap)) {
        pixmap = QPixmap((QSizeF(Side, Side) * unit).toSize());
        pixmap.setDevicePixelRatio(unit);
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        for (int i = 0; i < 9; ++i)
            TintedIcon(icon, Qt::black).paint(&painter, Rim + i % 3 - 1, Rim + i / 3 - 1, Size, Size);
        TintedIcon(icon, Qt::white).paint(&painter, Rim, Rim, Size, Size);
        if (badge.isValid()) {
            painter.setRenderHint(QPainter::Antialiasing);
            painter.setPen(badge.lightness() < 200 ? Qt::white : Qt::black);
            painter.setBrush(badge);
            painter.drawEllipse(QPointF(Side - 9, Side - 9), 5, 5);
        }
        painter.end();
        QPixmapCache::insert(key, pixmap);
    }
    return QCursor(pixmap, Rim + hotSpot.x() * Size / 16, Rim + hotSpot.y() * Size / 16);
}

} // namespace orv
