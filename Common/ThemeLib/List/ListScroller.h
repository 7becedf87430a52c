// ListScroller: moves a list's view: in a glide, by the wheel, and near its edges while something is dragged over it.
#pragma once

#include <QTimer>
#include <QVariantAnimation>

#include <optional>

class ListLayout;
class QAbstractScrollArea;
class QScrollBar;
class QWheelEvent;

class ListScroller {
public:
    ListScroller(QAbstractScrollArea& area, const ListLayout& layout);

    [[nodiscard]] QPoint Origin() const; // content coordinates of the viewport's top left corner
    [[nodiscard]] int Position() const;  // along the rows, when a running glide has ended
    [[nodiscard]] bool IsGliding() const { return m_glide.state() == QAbstractAnimation::Running; }

    void FitToContent(); // the ranges and steps of the scroll bars
    void ScrollTo(int position, bool smooth);
    void ScrollBy(QPoint distance); // at once
    void Fling(QPointF pixelsPerSecond);
    void Stop() { m_glide.stop(); }
    void Finish() { ScrollTo(Position(), false); }

    void ScrollIntoView(int row);
    void PlaceAt(int row, QPoint place, bool smooth);
    void ScrollToNextGroup(int direction);

    void TakeWheel(const QWheelEvent& event);
    void SetDragPointer(std::optional<QPoint> point);

private:
    [[nodiscard]] QScrollBar* MainBar() const; // along which the rows run
    [[nodiscard]] int Along(QPoint point) const;
    [[nodiscard]] int ViewLength() const;
    void Glide(int from, int to, int durationMs);

    QAbstractScrollArea& m_area;
    const ListLayout& m_layout;
    QVariantAnimation m_glide;
    QTimer m_dragScroll;
    int m_dragDepth = 0; // into the edge; negative at the beginning
};
