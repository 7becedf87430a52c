// The cursors that the view paints itself: a brush's circle, and a gradient with its handles.
#pragma once

#include <QPointF>
#include <QRectF>

#include <optional>

class QPainter;
class QTransform;

namespace orv {

// All lengths and places are pixels of the picture.
struct BrushCursor {
    double size = 200;   // diameter of the hard core
    double softEdge = 0; // what the soft edge adds to that diameter
    // For cloning and healing: from the brush to its source, which is marked while a button is down.
    std::optional<QPointF> toSource;
    bool previewsSource = false; // while none is, the brush shows what it would copy

    bool operator==(const BrushCursor&) const = default;
};

struct GradientCursor {
    QPointF start, end;
    QPointF third, fourth; // of a radial one: the ends of its other axis
    bool isRadial = false;
    int squareness = 0; // 0 an ellipse, 100 a rectangle

    bool operator==(const GradientCursor&) const = default;
};

enum class GradientHandle { None = 0, Start = 1, End = 2, Centre = 3, Direction = 4, Third = 5, Fourth = 6 };

// `scale`: the view's units for one pixel of the picture; `at` and the answers are places of the view.
void DrawBrushCursor(QPainter& painter, const BrushCursor& brush, QPointF at, double scale, bool marksSource);
[[nodiscard]] QRectF BrushCursorBounds(const BrushCursor& brush, QPointF at, double scale); // without its source

void DrawGradientCursor(
    QPainter& painter, const GradientCursor& gradient, const QTransform& toView, GradientHandle hot);
[[nodiscard]] GradientHandle HitTestGradientHandles(
    const GradientCursor& gradient, const QTransform& toView, QPointF at);

} // namespace orv
