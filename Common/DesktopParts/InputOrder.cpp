#include "Common/DesktopParts/InputOrder.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QInputMethod>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QTimer>
#include <QWindow>

#include <xcb/xinput.h>

#include <algorithm>
#include <deque>
#include <limits>
#include <memory>

// Qt's tests type with it: as from the window system, so shortcuts work, too.
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow* window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
    const QString& text, bool isRepeated, ushort count);
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow* window, const QPointF& local, const QPointF& global,
    Qt::MouseButtons buttons, Qt::MouseButton button, QEvent::Type type, Qt::KeyboardModifiers modifiers, int time);

namespace orv {

namespace {

// Qt asks for the events of the mouse itself, too, and drops them. They come at once; the same ones of the pointer,
// with the same times, come when the window manager has let them through.
class CInputOrder
    : public QObject
    , private QAbstractNativeEventFilter {
public:
    CInputOrder(QObject* parent, int extension)
        : QObject(parent)
        , m_extension(extension)
    {
        qApp->installNativeEventFilter(this);
    }

private:
    using Time = quint64; // of the X server
    using Event = xcb_input_button_press_event_t;
    struct Click {
        Event event; // a press or a release
        enum State { HeldBack, Lost, Done } state = HeldBack;
    };
    struct Key {
        Time time;
        std::unique_ptr<QEvent> event; // or what an input method has made of several
    };

    bool nativeEventFilter(const QByteArray& /*type*/, void* message, qintptr* /*result*/) override
    {
        auto& event = *static_cast<Event*>(message);
        const int type = event.response_type & 0x7F;
        if (type == XCB_KEY_PRESS)
            OnKey(static_cast<const xcb_key_press_event_t*>(message)->time);
        else if (type == XCB_GE_GENERIC && event.extension == m_extension
            && (event.event_type == XCB_INPUT_BUTTON_PRESS || event.event_type == XCB_INPUT_BUTTON_RELEASE
                || event.event_type == XCB_INPUT_MOTION))
            event.deviceid == event.sourceid ? OnMouse(event) : OnPointer(event);
        return false;
    }

    void OnMouse(const Event& event)
    {
        constexpr int MostSeconds = 10; // a window manager that hangs doesn't take the keyboard, too
        constexpr uint32_t AltOrSuper = XCB_MOD_MASK_1 | XCB_MOD_MASK_4; // it keeps such clicks, to move windows
        if (event.event_type == XCB_INPUT_MOTION || (event.mods.effective & AltOrSuper))
            return;
        if (event.event_type == XCB_INPUT_BUTTON_RELEASE && m_clicks.empty())
            return; // only the one of a press that is held back waits, too

        qApp->installEventFilter(this); // again, so it comes before those of others
        m_clicks.push_back({event});
        Await(event.time, MostSeconds);
    }

    // Each second begins when the last one is over: a busy program doesn't hear that the click has come.
    void Await(Time click, int seconds)
    {
        if (seconds == 0) {
            Settle(GetFirstAfter(click), Click::Done);
            Arrive(click);
        } else if (!m_clicks.empty() && m_clicks.front().event.time <= click)
            QTimer::singleShot(1000, this, [this, click, seconds] { Await(click, seconds - 1); });
    }

    void OnPointer(Event& event)
    {
        const bool isPress = event.event_type == XCB_INPUT_BUTTON_PRESS;
        if (m_clicks.empty())
            return;
        // The server's word: the end of a press that moves the window goes to the window manager.
        const bool wasDown
            = event.buttons_len > 0 && (*xcb_input_button_press_button_mask(&event) & (1U << XCB_BUTTON_INDEX_1));
        const auto click = std::ranges::find_if(m_clicks, [&event](const Click& click) {
            return click.event.time == event.time && click.event.event_type == event.event_type;
        });
        if (click != m_clicks.end()) {
            click->state = Click::Done;
            const Event& made = click->event;
            event.mods = made.mods; // Ctrl and Shift may be up or down again by now
            if (made.root_x != event.root_x || made.root_y != event.root_y) {
                event.event = made.event;
                event.event_x = made.event_x;
                event.event_y = made.event_y;
                event.root_x = made.root_x;
                event.root_y = made.root_y;
            }
        }
        // What was made before this and hasn't come never will. The window manager has kept it; or, between a press and
        // its release, the X server has dropped it: while the mouse's button is down again, it takes no earlier click
        // for finished, and two clicks would become a drag from one to the other.
        const Time time = event.event_type == XCB_INPUT_MOTION ? event.time - 1 : event.time; // clicks come after it
        Settle(click != m_clicks.end() ? click : GetFirstAfter(time), wasDown && !isPress ? Click::Lost : Click::Done);
        QMetaObject::invokeMethod(
            this, [this, time] { Arrive(time); }, Qt::QueuedConnection); // behind the event itself
    }

    using Clicks = std::deque<Click>;
    [[nodiscard]] Clicks::iterator GetFirstAfter(Time time)
    {
        return std::ranges::find_if(m_clicks, [time](const Click& click) { return click.event.time > time; });
    }

    void Settle(Clicks::iterator before, Click::State state)
    {
        for (auto click = m_clicks.begin(); click != before; ++click)
            if (click->state == Click::HeldBack)
                click->state = state;
    }

    // In place of the event, which comes after them. False: there are none.
    bool BringLost(QWindow& window, const QMouseEvent& event)
    {
        if (m_isBringing)
            return false;
        const QScopedValueRollback bringing(m_isBringing, true);
        bool isLate = false;
        for (;;) {
            const auto lost = std::ranges::find_if(m_clicks, [&event](const Click& click) {
                return click.state == Click::Lost && click.event.time <= event.timestamp();
            });
            if (lost == m_clicks.end())
                break;
            lost->state = Click::Done;
            isLate = true;
            const Event made = lost->event;
            if (made.detail != XCB_BUTTON_INDEX_1)
                continue;
            constexpr qreal Fixed = 1 << 16;
            const QPointF place = QPointF(made.event_x, made.event_y) / Fixed / window.devicePixelRatio();
            const bool isPress = made.event_type == XCB_INPUT_BUTTON_PRESS;
            Qt::KeyboardModifiers modifiers;
            modifiers.setFlag(Qt::ShiftModifier, made.mods.effective & XCB_MOD_MASK_SHIFT);
            modifiers.setFlag(Qt::ControlModifier, made.mods.effective & XCB_MOD_MASK_CONTROL);
            qt_handleMouseEvent(&window, place, window.mapToGlobal(place), isPress ? Qt::LeftButton : Qt::NoButton,
                Qt::LeftButton, isPress ? QEvent::MouseButtonPress : QEvent::MouseButtonRelease, modifiers,
                int(made.time));
        }
        if (isLate && event.type() == QEvent::MouseButtonRelease)
            qt_handleMouseEvent(&window, event.position(), event.globalPosition(), event.buttons(), event.button(),
                event.type(), event.modifiers(), int(event.timestamp()));
        return isLate;
    }

    // Qt composes letters before it hands them on. The field that was clicked takes them; where the keyboard is, they
    // may not be wanted.
    void OnKey(Time time)
    {
        m_lastKey = time;
        if (GetNextClick() <= time)
            QGuiApplication::inputMethod()->update(Qt::ImEnabled);
    }

    void Arrive(Time upTo)
    {
        std::erase_if(
            m_clicks, [upTo](const Click& click) { return click.state == Click::Done && click.event.time <= upTo; });
        if (!m_keys.empty())
            QGuiApplication::inputMethod()->update(Qt::ImEnabled);
        Type(GetNextClick());
    }

    void Hold(Time time, const QEvent& event)
    {
        const auto place = std::ranges::upper_bound(m_keys, time, {}, &Key::time);
        m_keys.insert(place, Key{time, std::unique_ptr<QEvent>(event.clone())});
    }

    // Releases count, too: some open a menu, or decide what stays selected.
    [[nodiscard]] Time GetNextClick() const
    {
        return m_clicks.empty() ? std::numeric_limits<Time>::max() : m_clicks.front().event.time;
    }

    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        if (m_isTyping || (m_clicks.empty() && m_keys.empty()))
            return false;
        switch (event->type()) {
        case QEvent::MouseButtonPress:
            if (receiver->isWindowType())
                Type(static_cast<QMouseEvent*>(event)->timestamp());
            return false;
        case QEvent::MouseMove:
        case QEvent::MouseButtonRelease:
            return receiver->isWindowType()
                && BringLost(static_cast<QWindow&>(*receiver), static_cast<QMouseEvent&>(*event));
        case QEvent::ShortcutOverride: // comes before the key itself
        case QEvent::KeyPress:
        case QEvent::KeyRelease: {
            const Time time = static_cast<QKeyEvent*>(event)->timestamp();
            if (!receiver->isWindowType() || (m_keys.empty() && time < GetNextClick()))
                return false;
            if (event->type() == QEvent::ShortcutOverride)
                event->accept();
            else
                Hold(time, *event);
            return true;
        }
        case QEvent::InputMethod:
            if (m_lastKey < GetNextClick() || QGuiApplication::mouseButtons()) // a click ends what was begun before it
                return false;
            Hold(m_lastKey, *event);
            return true;
        case QEvent::InputMethodQuery: {
            auto& query = static_cast<QInputMethodQueryEvent&>(*event);
            if (query.queries() != Qt::ImEnabled || m_lastKey < GetNextClick())
                return false;
            query.setValue(Qt::ImEnabled, true);
            return true;
        }
        default:
            return false;
        }
    }

    void Type(Time before)
    {
        while (!m_keys.empty() && m_keys.front().time < before) {
            const std::unique_ptr<QEvent> event = std::move(m_keys.front().event);
            m_keys.pop_front();
            if (!m_keys.empty()) // a dialog that this one opens doesn't keep them for later
                QMetaObject::invokeMethod(
                    this, [this] { Type(GetNextClick()); }, Qt::QueuedConnection);
            const QScopedValueRollback typing(m_isTyping, true);
            if (event->type() == QEvent::InputMethod) {
                if (QObject* const field = QGuiApplication::focusObject())
                    QCoreApplication::sendEvent(field, event.get());
            } else if (QWindow* const window = QGuiApplication::focusWindow()) {
                const auto& key = static_cast<QKeyEvent&>(*event);
                qt_handleKeyEvent(window, key.type(), key.key(), key.modifiers(), key.text(), key.isAutoRepeat(),
                    static_cast<ushort>(key.count()));
            }
        }
    }

    const int m_extension;  // whose events these are
    Clicks m_clicks;        // presses and releases that are held back
    std::deque<Key> m_keys; // that wait for them
    Time m_lastKey = 0;
    bool m_isTyping = false;
    bool m_isBringing = false;
};

} // namespace

void KeepInputInOrder()
{
    const auto* const x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    const auto* const extension = x11 ? xcb_get_extension_data(x11->connection(), &xcb_input_id) : nullptr;
    if (extension && extension->present)
        new CInputOrder(qApp, extension->major_opcode);
}

} // namespace orv
