#include "Common/DesktopParts/InputOrder.h"

#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QInputMethod>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QTimer>
#include <QWindow>

#include <xcb/xinput.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <deque>
#include <limits>
#include <memory>
#include <set>

// Qt's tests type with it: as from the window system, so shortcuts work, too.
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow* window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
    const QString& text, bool isRepeated, ushort count);
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow* window, const QPointF& local, const QPointF& global,
    Qt::MouseButtons buttons, Qt::MouseButton button, QEvent::Type type, Qt::KeyboardModifiers modifiers, int time);

namespace orv {

namespace {

const QKeyEvent* s_lateKey = nullptr;

// Qt asks for the events of the mouse itself, too, and drops them. They come at once; the same ones of the pointer,
// with the same times, come when the window manager has let them through, or never.
class CInputOrder
    : public QObject
    , private QAbstractNativeEventFilter {
public:
    CInputOrder(QObject* parent, xcb_connection_t* server, int extension)
        : QObject(parent)
        , m_server(server)
        , m_extension(extension)
        , m_window(xcb_generate_id(server))
    {
        xcb_create_window(m_server, 0, m_window, xcb_setup_roots_iterator(xcb_get_setup(m_server)).data->root, 0, 0, 1,
            1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);
        m_pause.setSingleShot(true);
        m_pause.callOnTimeout(this, &CInputOrder::Ask);
        m_after.setSingleShot(true);
        m_after.setInterval(std::chrono::seconds(2));
        m_after.callOnTimeout(this, [this] { m_clicked.clear(); });
        connect(
            qApp, &QGuiApplication::focusWindowChanged, this,
            [this] {
                if (m_after.isActive())
                    KeepKeyboard();
            },
            Qt::QueuedConnection);
        qApp->installNativeEventFilter(this);
        qApp->installEventFilter(this);
    }

private:
    using Time = quint64;                         // of the X server
    using Click = xcb_input_button_press_event_t; // or a release
    static constexpr int ShortPause = 20;         // ms
    struct Key {
        Time time;
        std::unique_ptr<QEvent> event; // or what an input method has made of several
    };

    bool nativeEventFilter(const QByteArray& /*type*/, void* message, qintptr* /*result*/) override
    {
        auto& event = *static_cast<Click*>(message);
        const auto& key = *static_cast<const xcb_key_press_event_t*>(message); // or a release
        const auto& mark = *static_cast<const xcb_client_message_event_t*>(message);
        const int type = event.response_type & 0x7F;
        if (type == XCB_KEY_RELEASE)
            m_released = key;
        else if (type == XCB_KEY_PRESS)
            OnKey(key);
        else if (type == XCB_CLIENT_MESSAGE && mark.window == m_window)
            OnAnswer({mark.data.data32[0]}, mark.data.data32[1]);
        else if (type == XCB_GE_GENERIC && event.extension == m_extension
            && (event.event_type == XCB_INPUT_BUTTON_PRESS || event.event_type == XCB_INPUT_BUTTON_RELEASE))
            event.deviceid == event.sourceid ? OnMouse(event) : OnPointer(event);
        return false;
    }

    void OnMouse(Click click)
    {
        if (click.event_type == XCB_INPUT_BUTTON_RELEASE && m_clicks.empty())
            return; // only the one of a press that is held back waits, too
        if (!FindWindow(click))
            return; // another program's
        // People turn the wheel over other windows than the one they type in.
        if (!IsWheel(click)) {
            if (m_after.isActive()) {
                m_after.stop();
                m_clicked.clear();
            }
            m_clicked.insert(click.event);
            m_chosen = click.event;
        }

        qApp->installEventFilter(this); // again, so it comes before those of others
        m_clicks.push_back(click);
        m_questions = 500; // 10 s: a window manager that hangs doesn't take the keyboard, too
        if (!m_pause.isActive() || m_pause.interval() > ShortPause)
            m_pause.start(ShortPause);
    }

    // The X server names the window where the pointer was when the window manager began to hold clicks back.
    bool FindWindow(Click& click)
    {
        constexpr int Fraction = 16; // bits
        if (click.event_type == XCB_INPUT_BUTTON_PRESS) {
            m_before = QGuiApplication::focusWindow();
            m_pressed = XCB_NONE;
            const QWindowList windows = QGuiApplication::allWindows();
            for (xcb_window_t next = click.root; next != XCB_NONE;) {
                const std::unique_ptr<xcb_translate_coordinates_reply_t, decltype(&free)> inside(
                    xcb_translate_coordinates_reply(m_server,
                        xcb_translate_coordinates(m_server, click.root, next,
                            static_cast<int16_t>(click.root_x >> Fraction),
                            static_cast<int16_t>(click.root_y >> Fraction)),
                        nullptr),
                    &free);
                if (!inside)
                    break;
                if (std::ranges::any_of(windows,
                        [next](const QWindow* window) { return window->handle() && window->winId() == next; })) {
                    m_pressed = next;
                    m_origin = {(click.root_x >> Fraction) - inside->dst_x, (click.root_y >> Fraction) - inside->dst_y};
                }
                next = inside->child;
            }
        }
        click.event = m_pressed;
        click.event_x = click.root_x - (m_origin.x() << Fraction);
        click.event_y = click.root_y - (m_origin.y() << Fraction);
        return m_pressed != XCB_NONE;
    }

    // A window manager that holds clicks back has the pointer, and so has another program's open menu. A window that
    // isn't shown can't take it, but is told whether others have it.
    void Ask()
    {
        if (m_clicks.empty() && !m_replayed) {
            GiveKeyboard();
            return;
        }
        constexpr xcb_input_device_id_t Pointer = 2; // the X server's first
        const auto question = xcb_input_xi_grab_device(m_server, m_window, XCB_CURRENT_TIME, XCB_NONE, Pointer,
            XCB_INPUT_GRAB_MODE_22_ASYNC, XCB_INPUT_GRAB_MODE_22_ASYNC, false, 0, nullptr);
        xcb_client_message_event_t mark{}; // comes behind the answer, and so behind all clicks that came before that
        mark.response_type = XCB_CLIENT_MESSAGE;
        mark.format = 32;
        mark.window = m_window;
        mark.data.data32[0] = question.sequence;
        mark.data.data32[1] = m_clicks.empty() ? 0 : m_clicks.back().time;
        xcb_send_event(m_server, false, m_window, 0, reinterpret_cast<const char*>(&mark));
        xcb_flush(m_server);
    }

    void OnAnswer(xcb_input_xi_grab_device_cookie_t question, Time lastClick)
    {
        const std::unique_ptr<xcb_input_xi_grab_device_reply_t, decltype(&free)> answer(
            xcb_input_xi_grab_device_reply(m_server, question, nullptr), &free);
        if (answer && answer->status == XCB_GRAB_STATUS_ALREADY_GRABBED) {
            if (--m_questions == 0)
                TypeNext();
            m_pause.start(m_questions > 0 ? ShortPause : 50 * ShortPause);
        } else
            QMetaObject::invokeMethod(
                this, [this, lastClick] { Settle(lastClick); }, Qt::QueuedConnection); // behind the clicks that came
    }

    // What hasn't come by now never will.
    void Settle(Time lastClick)
    {
        if (!m_clicks.empty() && m_clicks.back().time != lastClick) { // more came meanwhile
            m_pause.start(ShortPause);
            return;
        }
        if (FindDropped(lastClick + 1)) {
            m_pause.start(ShortPause);
            Replay(lastClick);
            return;
        }
        m_clicks.clear();
        m_replayed = 0;
        GiveKeyboard();
        TypeNext();
    }

    void OnPointer(Click& event)
    {
        const auto made = std::ranges::find_if(m_clicks,
            [&event](const Click& click) { return click.time == event.time && click.event_type == event.event_type; });
        if (made == m_clicks.end())
            return;
        if (!IsWheel(event))
            m_clicked.insert(event.event);
        event.mods = made->mods;   // Ctrl and Shift may be up or down again by now
        event.event = made->event; // not the menu that an earlier one closes
        event.event_x = made->event_x;
        event.event_y = made->event_y;
        event.root_x = made->root_x;
        event.root_y = made->root_y;
    }

    // A press has come, and the X server has dropped its release and the press behind that: while a button is down
    // again, it takes no earlier click of this button for finished, and two clicks would become a drag from one to the
    // other. Answers when the last such press was made, or 0. Another program that keeps clicks keeps the first press,
    // too.
    [[nodiscard]] Time FindDropped(Time before) const
    {
        Qt::MouseButtons down, up;
        Time last = 0;
        for (const Click& click : m_clicks) {
            const Qt::MouseButton button = GetButton(click);
            if (click.event_type == XCB_INPUT_BUTTON_PRESS) {
                down |= button;
                if (up & button)
                    last = click.time;
            } else if (click.time < before && !(down & button))
                up |= button;
        }
        return last;
    }

    static bool IsWheel(const Click& click) { return click.detail >= 4 && click.detail <= 7; } // up, down, left, right

    static Qt::MouseButton GetButton(const Click& click)
    {
        constexpr std::array Buttons{
            Qt::NoButton, Qt::LeftButton, Qt::MiddleButton, Qt::RightButton}; // the rest: wheels
        return click.detail < Buttons.size() ? Buttons[click.detail] : Qt::NoButton;
    }

    // Up to this time, the mouse's own clicks take the place of those that come, or don't.
    void Replay(Time upTo)
    {
        m_replayed = upTo;
        while (!m_clicks.empty() && m_clicks.front().time <= m_replayed) {
            const Click click = m_clicks.front();
            m_clicks.pop_front();
            if (!m_clicks.empty()) // a dialog that this one opens doesn't keep them for later
                QMetaObject::invokeMethod(
                    this, [this] { Replay(m_replayed); }, Qt::QueuedConnection);
            Make(click);
        }
    }

    void Make(const Click& click)
    {
        const QWindowList windows = QGuiApplication::allWindows();
        const auto found = std::ranges::find_if(
            windows, [&click](const QWindow* window) { return window->handle() && window->winId() == click.event; });
        const Qt::MouseButton button = GetButton(click);
        if (found == windows.end() || button == Qt::NoButton)
            return;
        QWindow& window = **found;
        constexpr qreal Fixed = 1 << 16;
        const QPointF place = QPointF(click.event_x, click.event_y) / Fixed / window.devicePixelRatio();
        const bool isPress = click.event_type == XCB_INPUT_BUTTON_PRESS;
        Qt::KeyboardModifiers modifiers;
        modifiers.setFlag(Qt::ShiftModifier, click.mods.effective & XCB_MOD_MASK_SHIFT);
        modifiers.setFlag(Qt::ControlModifier, click.mods.effective & XCB_MOD_MASK_CONTROL);
        m_isMade = true;
        qt_handleMouseEvent(&window, place, window.mapToGlobal(place), isPress ? button : Qt::NoButton, button,
            isPress ? QEvent::MouseButtonPress : QEvent::MouseButtonRelease, modifiers, int(click.time));
        m_isMade = false; // no window wanted it
    }

    // False: another one comes in its place.
    bool Arrive(const QWindow& window, const QMouseEvent& event)
    {
        const Time time = static_cast<uint32_t>(event.timestamp()); // one that was made has a sign
        const bool isMove = event.type() == QEvent::MouseMove;
        if (m_isMade)
            m_isMade = isMove; // one comes before a click elsewhere
        else {
            const Time dropped = FindDropped(time);
            if (time <= m_replayed || (dropped == time && isMove)) // the press may come yet
                return false;
            if (dropped && dropped != time) {
                m_pause.start(ShortPause);
                Replay(std::max(dropped, isMove ? time - 1 : time));
                return false;
            }
            m_clicks.erase(m_clicks.begin(), std::ranges::lower_bound(m_clicks, time, {}, &Click::time));
            if (!isMove && !m_clicks.empty() && m_clicks.front().time == time)
                m_clicks.pop_front();                                                      // itself
            QMetaObject::invokeMethod(this, &CInputOrder::TypeNext, Qt::QueuedConnection); // behind this one
        }
        if (event.type() == QEvent::MouseButtonPress) {
            Type(time);
            Activate(window);
        }
        return true;
    }

    // After clicks in several windows, the window manager may give the keyboard only to the last one.
    void Activate(const QWindow& clicked) const
    {
        if (&clicked == GetActive() || (m_keys.empty() && GetActive() == QGuiApplication::focusWindow()))
            return;
        if (QWidget* const widget = FindWidget(clicked.winId()))
            QApplication::setActiveWindow(widget);
    }

    // The window manager may not have heard of the last click, or take it for one in another window. That one then has
    // the keyboard when all is over, also when the window manager lets go of the clicks first and gives the keyboard to
    // an earlier one's window a little later.
    void GiveKeyboard()
    {
        m_after.start();
        TellWhoHasKeyboard();
        KeepKeyboard();
    }

    // Qt takes its own request for the keyboard for the answer. When the window manager gives it to nobody, the window
    // that still has it isn't told so any more, and a click there would bring no keys.
    void TellWhoHasKeyboard() const
    {
        const QWindow* const focused = QGuiApplication::focusWindow();
        if (!focused || focused != m_before || focused->type() == Qt::Popup || focused->winId() == m_chosen)
            return;
        if (QApplication::activePopupWidget()) // Qt would give the keyboard back to the wrong window behind it
            return;
        const auto hasKeyboard = [this] {
            const std::unique_ptr<xcb_get_input_focus_reply_t, decltype(&free)> answer(
                xcb_get_input_focus_reply(m_server, xcb_get_input_focus(m_server), nullptr), &free);
            return answer && answer->focus == m_chosen;
        };
        if (!hasKeyboard()) // it has gone elsewhere: no program has to wait for that
            return;
        xcb_grab_server(m_server); // else the keyboard might move before this is told
        if (hasKeyboard()) {
            struct {
                xcb_focus_in_event_t event{};
                std::array<char, 20> rest{}; // all events are equally long
            } told;
            told.event.response_type = XCB_FOCUS_IN;
            told.event.event = m_chosen;
            xcb_send_event(m_server, false, m_chosen, XCB_EVENT_MASK_NO_EVENT, reinterpret_cast<const char*>(&told));
        }
        xcb_ungrab_server(m_server);
        xcb_flush(m_server);
    }

    void KeepKeyboard() const
    {
        const QWindow* const focused = QGuiApplication::focusWindow();
        if (!focused || focused->winId() == m_chosen || !m_clicked.contains(xcb_window_t(focused->winId())))
            return;
        if (QWidget* const widget = FindWidget(m_chosen))
            widget->activateWindow();
    }

    // Null: it doesn't take the keyboard.
    static QWidget* FindWidget(WId window)
    {
        const QWidgetList widgets = QApplication::topLevelWidgets();
        const auto found = std::ranges::find_if(widgets, [window](const QWidget* widget) {
            const Qt::WindowType type = widget->windowType();
            return widget->isVisible() && widget->windowHandle()->winId() == window // the widget's may be an old one
                && !widget->windowFlags().testFlag(Qt::WindowDoesNotAcceptFocus)
                && (type == Qt::Window || type == Qt::Dialog || type == Qt::Tool);
        });
        return found == widgets.end() ? nullptr : *found;
    }

    // The X server may tell that a list has the keyboard when that has closed already. Then it is whose list that was.
    static QWindow* GetActive()
    {
        const QWidget* active = QApplication::activeWindow();
        if (active && active->windowType() == Qt::Popup && !active->isVisible())
            if (const QWidget* const owner = active->focusProxy() ? active->focusProxy() : active->parentWidget())
                active = owner->window();
        return active ? active->windowHandle() : QGuiApplication::focusWindow();
    }

    // Qt composes letters before it hands them on. The field that was clicked takes them; where the keyboard is, they
    // may not be wanted.
    void OnKey(const xcb_key_press_event_t& key)
    {
        m_lastKey = key.time;
        if (GetNextClick() <= m_lastKey)
            QGuiApplication::inputMethod()->update(Qt::ImEnabled);

        constexpr size_t Most = 100; // that are on their way through Qt
        if (key.time == m_released.time && key.detail == m_released.detail)
            m_repeats.push_back(m_lastKey);
        if (m_repeats.size() > Most)
            m_repeats.pop_front();
    }

    // A key that is held down repeats itself: a release and a press at one time. If Qt sees the one before the other
    // has come, it calls that a new press: Enter would open a picture, leave it and open it again.
    [[nodiscard]] bool IsTakenForNew(const QKeyEvent& key) const
    {
        return !key.isAutoRepeat() && std::ranges::find(m_repeats, key.timestamp()) != m_repeats.end();
    }

    void Repeat(QWindow& window, const QKeyEvent& key)
    {
        QKeyEvent repeated(key.type(), key.key(), key.modifiers(), key.nativeScanCode(), key.nativeVirtualKey(),
            key.nativeModifiers(), key.text(), true, static_cast<ushort>(key.count()));
        repeated.setTimestamp(key.timestamp());
        if (!m_keys.empty() || key.timestamp() >= GetNextClick())
            return Hold(key.timestamp(), repeated);
        const QScopedValueRollback late(s_lateKey, &std::as_const(repeated));
        qt_handleKeyEvent(
            &window, key.type(), key.key(), key.modifiers(), key.text(), true, static_cast<ushort>(key.count()));
    }

    void TypeNext()
    {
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
        return m_clicks.empty() || m_questions <= 0 ? std::numeric_limits<Time>::max() : m_clicks.front().time;
    }

    // A menu has the keyboard until the X server hears that it has closed.
    static bool IsClosedMenu(const QObject& receiver)
    {
        const auto* const window = receiver.isWindowType() ? static_cast<const QWindow*>(&receiver) : nullptr;
        return window && window->type() == Qt::Popup && !window->isVisible() && window != GetActive();
    }

    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        const bool isPress = event->type() == QEvent::KeyPress;
        const bool isOffer = event->type() == QEvent::ShortcutOverride; // comes before the key itself
        if ((isPress || isOffer) && receiver->isWindowType() && IsTakenForNew(static_cast<QKeyEvent&>(*event))) {
            event->accept(); // else it would be a command
            if (isPress)
                Repeat(static_cast<QWindow&>(*receiver), static_cast<QKeyEvent&>(*event));
            return true;
        }
        if ((isOffer || isPress) && receiver->isWindowType()) {
            const bool wasForMenu = std::exchange(m_isForMenu, QApplication::activePopupWidget() != nullptr);
            if (isPress && wasForMenu && !m_isForMenu) { // lists close when a key is offered: that one was theirs
                event->accept();
                return true;
            }
        }
        if ((isOffer || isPress || event->type() == QEvent::KeyRelease) && IsClosedMenu(*receiver)) {
            event->accept();
            if (!isOffer) {
                Hold(static_cast<QKeyEvent*>(event)->timestamp(), *event);
                TypeNext();
            }
            return true;
        }
        if (m_isTyping || (m_clicks.empty() && m_keys.empty() && !m_replayed))
            return false;
        switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseMove:
        case QEvent::MouseButtonRelease:
            return receiver->isWindowType()
                && !Arrive(static_cast<QWindow&>(*receiver), static_cast<QMouseEvent&>(*event));
        case QEvent::FocusAboutToChange: // to the window of the next click, which comes behind this
            if (receiver->isWindowType())
                Type(GetNextClick());
            return false;
        case QEvent::ShortcutOverride:
        case QEvent::KeyPress:
        case QEvent::KeyRelease: {
            const Time time = static_cast<QKeyEvent*>(event)->timestamp();
            if (!receiver->isWindowType() || (m_keys.empty() && time < GetNextClick()))
                return false;
            if (isOffer)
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
                QMetaObject::invokeMethod(this, &CInputOrder::TypeNext, Qt::QueuedConnection);
            const QScopedValueRollback typing(m_isTyping, true);
            if (event->type() == QEvent::InputMethod) {
                if (QObject* const field = GetActive() ? GetActive()->focusObject() : nullptr)
                    QCoreApplication::sendEvent(field, event.get());
            } else if (QWindow* const window = GetActive()) {
                const auto& key = static_cast<QKeyEvent&>(*event);
                const QScopedValueRollback late(s_lateKey, &key);
                qt_handleKeyEvent(window, key.type(), key.key(), key.QInputEvent::modifiers(), key.text(),
                    key.isAutoRepeat(), static_cast<ushort>(key.count()));
            }
        }
    }

    xcb_connection_t* const m_server;
    const int m_extension; // whose events these are
    const xcb_window_t m_window;
    std::deque<Click> m_clicks;        // presses and releases that are held back
    std::deque<Key> m_keys;            // that wait for them
    QTimer m_pause;                    // before the next question
    int m_questions = 0;               // that are left
    xcb_window_t m_pressed = XCB_NONE; // where the last press was, which gets the release, too
    xcb_window_t m_chosen = XCB_NONE;  // where the last click was, which gets the keyboard
    const QWindow* m_before = nullptr; // had the keyboard at the last press, or has gone
    std::set<xcb_window_t> m_clicked;  // of late, also by the window manager's word
    QTimer m_after;                    // all clicks have come, but the keyboard may still move
    QPoint m_origin;
    Time m_lastKey = 0;
    xcb_key_release_event_t m_released{}; // last
    std::deque<Time> m_repeats;           // of keys that are held down
    Time m_replayed = 0;                  // up to then, clicks that come are others' doubles
    bool m_isMade = false;                // the next event
    bool m_isTyping = false;
    bool m_isForMenu = false; // the key that was offered last
};

} // namespace

const QKeyEvent* GetLateKey()
{
    return s_lateKey;
}

void KeepInputInOrder()
{
    const auto* const x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    const auto* const extension = x11 ? xcb_get_extension_data(x11->connection(), &xcb_input_id) : nullptr;
    if (extension && extension->present)
        new CInputOrder(qApp, x11->connection(), extension->major_opcode);
}

} // namespace orv
