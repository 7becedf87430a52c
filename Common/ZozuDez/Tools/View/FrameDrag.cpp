#include "Common/ZozuDez/Tools/View/FrameDrag.h"

#include <algorithm>

namespace orv {

namespace {

// One direction of the frame: it grows from a fixed place, to one side or to both.
struct Stretch {
    double fixed = 0;
    int way = 0;
    int length = 0, most = 0;
    bool isDragged = false;

    [[nodiscard]] int Start() const { return qRound(fixed - (way < 0 ? length : way == 0 ? length / 2.0 : 0)); }
};

Stretch MakeStretch(int start, int length, bool movesLow, bool movesHigh, int to, int low, int high, bool keepsMiddle)
{
    if (!movesLow && !movesHigh) {
        const double middle = start + length / 2.0;
        return keepsMiddle ? Stretch{middle, 0, length, int(2 * std::min(middle - low, high - middle))}
                           : Stretch{double(start), 1, length, high - start};
    }
    const int fixed = std::clamp(movesLow ? start + length : start, low, high);
    const int way = fixed == high || (to < fixed && fixed > low) ? -1 : 1;
    const int most = way < 0 ? fixed - low : high - fixed;
    return {double(fixed), way, std::max(std::min((to - fixed) * way, most), 1), most, true};
}

} // namespace

DraggedFrame DragFrameHandle(const QRect& start, Qt::Edges handle, QPoint to, const FrameRules& rules)
{
    const QRect& limits = rules.limits;
    Stretch across = MakeStretch(start.x(), start.width(), handle & Qt::LeftEdge, handle & Qt::RightEdge, to.x(),
        limits.x(), limits.x() + limits.width(), rules.keepsMiddle);
    Stretch down = MakeStretch(start.y(), start.height(), handle & Qt::TopEdge, handle & Qt::BottomEdge, to.y(),
        limits.y(), limits.y() + limits.height(), rules.keepsMiddle);
    if (rules.aspect > 0) {
        const double byWidth = across.length, byHeight = down.length * rules.aspect;
        const double wanted = !down.isDragged ? byWidth
            : !across.isDragged               ? byHeight
            : rules.reachesPointer            ? std::max(byWidth, byHeight)
                                              : std::min(byWidth, byHeight);
        const double width = std::min({wanted, double(across.most), down.most * rules.aspect});
        across.length = std::max(qRound(width), 1);
        down.length = std::max(qRound(width / rules.aspect), 1);
    }
    Qt::Edges now;
    if (across.isDragged)
        now |= across.way < 0 ? Qt::LeftEdge : Qt::RightEdge;
    if (down.isDragged)
        now |= down.way < 0 ? Qt::TopEdge : Qt::BottomEdge;
    return {ShiftedInside({across.Start(), down.Start(), across.length, down.length}, limits), now};
}

QRect ShiftedInside(QRect rect, const QRect& limits)
{
    rect.setSize(rect.size().boundedTo(limits.size()));
    rect.moveTo(std::clamp(rect.x(), limits.x(), limits.x() + limits.width() - rect.width()),
        std::clamp(rect.y(), limits.y(), limits.y() + limits.height() - rect.height()));
    return rect;
}

} // namespace orv
