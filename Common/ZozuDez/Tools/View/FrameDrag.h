// Where an upright frame goes when one of its handles is dragged.
#pragma once

#include <QRect>

namespace orv {

struct FrameRules {
    QRect limits;               // it stays inside
    double aspect = 0;          // width by height; 0: free
    bool reachesPointer = true; // a corner with an aspect: else it stays within the pointer
    bool keepsMiddle = true;    // an edge with an aspect: else the left or the top side stays
};

struct DraggedFrame {
    QRect rect;       // at least one pixel
    Qt::Edges handle; // another one after it has crossed the opposite side
};

[[nodiscard]] DraggedFrame DragFrameHandle(const QRect& start, Qt::Edges handle, QPoint to, const FrameRules& rules);

[[nodiscard]] QRect ShiftedInside(QRect rect, const QRect& limits); // what is too large is cut

} // namespace orv
