#include "Common/ThemeLib/List/ListTouch.h"

#include "Common/ThemeLib/List/ListScroller.h"

#include <QStyleHints>
#include <QTouchEvent>
#include <QWidget>

namespace {

constexpr int s_slack = 16;      // pixels that a finger may slip in a tap
constexpr quint64 s_restMs = 80; // one that has rested so long before it lifts throws nothing

} // namespace

ListTouch::ListTouch(QWidget& viewport, ListScroller& scroller, std::function<void(int)> zoom)
    : m_viewport(viewport)
    , m_scroller(scroller)
    , m_zoom(std::move(zoom))
{
    viewport.setAttribute(Qt::WA_AcceptTouchEvents);
    m_rest.setSingleShot(true);
    QObject::connect(&m_rest, &QTimer::timeout, [this] {
        m_gesture = Gesture::Done;
        Click(Qt::RightButton, false);
        QCoreApplication::postEvent(
            &m_viewport, new QContextMenuEvent(QContextMenuEvent::Mouse, m_start, m_viewport.mapToGlobal(m_start)));
    });
}

bool ListTouch::Take(QEvent& event)
{
    switch (event.type()) {
    case QEvent::TouchBegin:
        if (static_cast<QTouchEvent&>(event).deviceType() != QInputDevice::DeviceType::TouchScreen)
            return false;
        Begin(static_cast<QTouchEvent&>(event));
        [[fallthrough]];
    case QEvent::TouchUpdate:
        Move(static_cast<QTouchEvent&>(event));
        break;
    case QEvent::TouchCancel:
        m_gesture = Gesture::Done;
        [[fallthrough]];
    case QEvent::TouchEnd:
        End(static_cast<QTouchEvent&>(event));
        break;
    case QEvent::NativeGesture: // a pinch on a touch pad
        if (static_cast<QNativeGestureEvent&>(event).gestureType() != Qt::ZoomNativeGesture)
            return false;
        Pinch(1 + static_cast<QNativeGestureEvent&>(event).value());
        break;
    default:
        return false;
    }
    event.accept();
    return true;
}

// A finger that stops a glide chooses nothing.
void ListTouch::Begin(const QTouchEvent& event)
{
    m_gesture = m_scroller.IsGliding() ? Gesture::Pan : Gesture::Tap;
    m_scroller.Stop();
    m_start = m_last = event.points().first().position().toPoint();
    m_movedAtMs = event.timestamp();
    m_pixelsPerSecond = {};
    m_spread = 0;
    if (m_gesture == Gesture::Tap)
        m_rest.start(QGuiApplication::styleHints()->mousePressAndHoldInterval());
}

void ListTouch::Move(const QTouchEvent& event)
{
    const QList<QEventPoint>& fingers = event.points();
    const QPoint place = fingers.first().position().toPoint();
    if (fingers.size() > 1) {
        m_gesture = Gesture::Done;
        const double spread = QLineF(fingers[0].position(), fingers[1].position()).length();
        if (const double before = std::exchange(m_spread, spread); before > 0)
            Pinch(spread / before);
    } else if (m_gesture == Gesture::Tap && (place - m_start).manhattanLength() > s_slack) {
        m_gesture = Gesture::Pan;
    }
    if (m_gesture != Gesture::Tap)
        m_rest.stop();
    if (m_gesture != Gesture::Pan)
        return;
    const QPoint distance = std::exchange(m_last, place) - place;
    if (const quint64 elapsedMs = event.timestamp() - std::exchange(m_movedAtMs, event.timestamp()); elapsedMs > 0)
        m_pixelsPerSecond = (m_pixelsPerSecond + QPointF(distance) * 1000 / double(elapsedMs)) / 2;
    m_scroller.ScrollBy(distance);
}

void ListTouch::End(const QTouchEvent& event)
{
    m_rest.stop();
    if (m_gesture == Gesture::Pan && event.timestamp() - m_movedAtMs < s_restMs)
        m_scroller.Fling(m_pixelsPerSecond);
    if (m_gesture != Gesture::Tap)
        return;
    const bool isDouble = m_tappedAtMs && (m_start - m_lastTap).manhattanLength() <= 2 * s_slack
        && event.timestamp() - *m_tappedAtMs < quint64(QGuiApplication::styleHints()->mouseDoubleClickInterval());
    m_tappedAtMs = isDouble ? std::nullopt : std::optional(event.timestamp());
    m_lastTap = m_start;
    Click(Qt::LeftButton, isDouble);
}

void ListTouch::Pinch(double factor)
{
    m_zoomSteps += (factor - 1) * 4;
    if (const int steps = static_cast<int>(m_zoomSteps); steps != 0) {
        m_zoomSteps -= steps;
        m_zoom(steps);
    }
}

// Posted: what a click sets off may open a dialog, or close the list.
void ListTouch::Click(Qt::MouseButton button, bool isDouble)
{
    for (const auto type :
        {isDouble ? QEvent::MouseButtonDblClick : QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
        QCoreApplication::postEvent(&m_viewport,
            new QMouseEvent(type, m_start, m_viewport.mapToGlobal(m_start), button,
                type == QEvent::MouseButtonRelease ? Qt::NoButton : button, QGuiApplication::keyboardModifiers()));
}
