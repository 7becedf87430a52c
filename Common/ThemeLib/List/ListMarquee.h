// ListMarquee: the rectangle that is pulled over a list's items to select them. Outside the view, it scrolls.
//
// With Shift it adds to the selection, with Ctrl it switches what it touches.
#pragma once

#include "Common/ThemeLib/List/RowSelection.h"

#include <QRect>
#include <QTimer>

class ListLayout;
class ListScroller;
class ListSelection;
class QPainter;
class QWidget;

class ListMarquee {
public:
    ListMarquee(QWidget& viewport, const ListLayout& layout, ListSelection& selection, ListScroller& scroller);

    [[nodiscard]] bool IsActive() const { return m_isActive; }
    void Begin(QPoint pointer, Qt::KeyboardModifiers modifiers);
    void Track(QPoint pointer);
    void FollowScroll() { Track(m_pointer); }
    void End();
    void Cancel(); // the rows have changed
    void Draw(QPainter& painter) const;

private:
    QWidget& m_viewport;
    const ListLayout& m_layout;
    ListSelection& m_selection;
    ListScroller& m_scroller;

    bool m_isActive = false, m_toggles = false;
    QPoint m_pointer; // in the viewport
    QPoint m_start;   // these two: content coordinates
    QRect m_rect;
    RowSelection m_before;
    QTimer m_autoScroll;
};
