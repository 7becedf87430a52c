// What tools paint over the picture, so that all look alike, and where it is hit. All in the view's units.
#pragma once

#include <QColor>
#include <QCursor>
#include <QPolygonF>

class QPainter;
class QPainterPath;

namespace orv {

// Seen on any picture: light on dark.
void DrawContrastPath(QPainter& painter, const QPainterPath& path, Qt::PenStyle style = Qt::SolidLine);
void DrawContrastLine(QPainter& painter, const QLineF& line, Qt::PenStyle style = Qt::SolidLine);
void DrawAntsPath(QPainter& painter, const QPainterPath& path); // a selection in the making

void DrawFrame(QPainter& painter, const QPolygonF& outline); // in the accent
enum class HandleShape { Square, Round };
void DrawHandle(QPainter& painter, QPointF at, bool isHot = false, HandleShape shape = HandleShape::Square);
void DrawLargeHandle(QPainter& painter, QPointF at, bool isHot, bool isStuck = false); // on a line across the picture
void DrawMoveHandle(QPainter& painter, QPointF at, bool isHot);                        // four arrows
void DrawRotationHandle(QPainter& painter, QPointF centre, QPointF at, bool isHot);    // on its stalk
void DrawPerpendicularGuide(QPainter& painter, QPointF through, QPointF towards, Qt::PenStyle style = Qt::DashLine);
[[nodiscard]] QPolygonF MoveHandleShape(QPointF at);
constexpr double RotationHandleRadius = 10;

// The eight handles of an upright frame are named by the edges that they move.
constexpr double HandleReach = 6;
[[nodiscard]] QPointF GetHandlePoint(const QRectF& frame, Qt::Edges handle);
void DrawFrameHandles(QPainter& painter, const QRectF& frame);
[[nodiscard]] Qt::Edges HitTestFrameHandles(const QRectF& frame, QPointF at);
[[nodiscard]] Qt::CursorShape GetHandleCursor(Qt::Edges handle, double frameDegrees = 0); // none: the one for moving

// An icon of the set as a pointer, white with a dark rim. The hot spot counts in the icon's 16 x 16.
[[nodiscard]] QCursor IconCursor(const QString& icon, QPoint hotSpot = {8, 8}, const QColor& badge = {});

} // namespace orv
