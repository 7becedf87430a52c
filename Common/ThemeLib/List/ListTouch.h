// ListTouch: fingers on a list. One pans it and lets it glide on, two pinch its items larger and smaller. A tap is a
// click, and a finger that rests opens the menu.
#pragma once

#include <QPointF>
#include <QTimer>

class ListScroller;
class QTouchEvent;
class QWidget;

class ListTouch {
public:
    ListTouch(QWidget& viewport, ListScroller& scroller, std::function<void(int steps)> zoom);

    bool Take(QEvent& event); // an event of the viewport; false: not one of fingers

private:
    void Begin(const QTouchEvent& event);
    void Move(const QTouchEvent& event);
    void End(const QTouchEvent& event);
    void Pinch(double factor);
    void Click(Qt::MouseButton button, bool isDouble);

    QWidget& m_viewport;
    ListScroller& m_scroller;
    std::function<void(int)> m_zoom;

    enum class Gesture { Tap, Pan, Done }; // done: a pinch, or the menu is open
    Gesture m_gesture = Gesture::Done;
    QPoint m_start, m_last, m_lastTap;
    quint64 m_movedAtMs = 0;
    std::optional<quint64> m_tappedAtMs;
    QPointF m_pixelsPerSecond;
    double m_spread = 0;    // between two fingers
    double m_zoomSteps = 0; // what is left of a step
    QTimer m_rest;
};
