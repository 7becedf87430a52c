// CCurveManipulator: a smooth curve through knots, for a text to follow.
//
// A press on the curve adds a knot. A drag beside it moves the whole; with Ctrl it scales, with Alt it turns.
#pragma once

#include "Common/ZozuDez/Tools/Place/IViewManipulator.h"

#include <QPolygonF>

namespace orv {

class CCurveManipulator final : public IViewManipulator {
public:
    CCurveManipulator(const CEditDIBView& view, const QPolygonF& bezierPoints);

    [[nodiscard]] QPolygonF GetBezierPoints() const { return MakeSmoothCurve(m_knots); }
    bool RemoveKnotAt(QPointF viewPoint); // two stay

    // The first knot, then two control points and a knot for each piece. Slope and bend never jump.
    [[nodiscard]] static QPolygonF MakeSmoothCurve(const QPolygonF& knots);

    bool BeginDrag(const ToolMouse& mouse, bool isOnContent) override;
    void DragTo(const ToolMouse& mouse) override;
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse, bool isOnContent) const override;
    void Draw(QPainter& painter) const override;

private:
    struct Nearest {
        qsizetype piece = 0;
        QPointF point;
        double distance = 1e9; // in the view
    };

    [[nodiscard]] qsizetype HitKnot(QPointF viewPoint) const; // -1: none
    [[nodiscard]] Nearest FindNearest(QPointF viewPoint) const;

    QPolygonF m_knots;
    qsizetype m_dragged = -1; // the whole
};

} // namespace orv
