// CViewSelection: the frame that a person draws on a picture, and the eight handles that change it.
#pragma once

#include <QRect>

class QPainter;

namespace orv {

class CViewSelection {
public:
    [[nodiscard]] const QRect& GetRect() const { return m_rect; } // in picture pixels; empty: none
    void Clear() { m_rect = {}; }

    // A drag moves these sides; the others stay. Points are those of the picture, and what is beyond it is cut off.
    void BeginNew(QPointF point);
    void BeginChange(Qt::Edges handle);
    void DragTo(QPointF point, QSize picture);

    // `frame`: the selection in the window. None: there is no handle at this place.
    [[nodiscard]] static Qt::Edges HitHandle(const QRectF& frame, QPointF position);
    [[nodiscard]] static Qt::CursorShape PointerFor(Qt::Edges handle);
    static void Paint(QPainter& painter, const QRectF& frame, const QRectF& picture);

private:
    QRect m_rect;
    QPointF m_anchor, m_corner; // the corner that stays, and the one across from it
    bool m_movesAcross = false, m_movesDown = false;
};

} // namespace orv
