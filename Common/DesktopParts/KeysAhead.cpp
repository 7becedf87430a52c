#include "Common/DesktopParts/KeysAhead.h"

#include "Common/DesktopParts/InputOrder.h"

#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QTimer>
#include <QWindow>

#include <xcb/xcb.h>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <system_error>
#include <thread>

namespace orv {

namespace {

// Holds the keys back as the X server sends them. Once the window is there, it sends them again, one after the other,
// since each may open the next window. So Qt makes shortcuts and letters of them as of any others.
class CKeysAhead
    : public QObject
    , private QAbstractNativeEventFilter {
public:
    CKeysAhead(QObject* parent, xcb_connection_t* server)
        : QObject(parent)
        , m_server(server)
        , m_root(xcb_setup_roots_iterator(xcb_get_setup(server)).data->root)
    {
        m_patience.setSingleShot(true);
        m_patience.callOnTimeout(
            this,
            [this] {
                if (!m_patience.isActive()) // else the window has come just now
                    m_asking ? Forget() : End();
            },
            Qt::QueuedConnection);
        m_trip.setSingleShot(true); // else all keys would wait for a lost one for ever
        m_trip.callOnTimeout(
            this,
            [this] {
                if (m_isTyping && !m_window && !m_asking && !m_trip.isActive()) {
                    m_keys.clear();
                    m_isTyping = false;
                }
            },
            Qt::QueuedConnection);
        connect(qApp, &QCoreApplication::aboutToQuit, this, [this] { m_guard = {}; }); // the server goes before this
        qApp->installNativeEventFilter(this);
    }

    void Await()
    {
        m_asking = m_window ? nullptr : QApplication::activeWindow();
        if (!m_asking)
            return;
        qApp->installEventFilter(this);
        m_patience.start(MostHungMs);
    }

    void LetGo()
    {
        if (std::exchange(m_asking, nullptr))
            End();
    }

    void Drop()
    {
        if (m_asking)
            Forget();
    }

    void Begin(QWidget& window)
    {
        const bool isOurs = m_window || QGuiApplication::focusWindow(); // else somebody types into another program
        if (window.isActiveWindow() || !isOurs)
            return;
        try {
            m_guard = std::jthread([server = m_server](const std::stop_token& stop) {
                std::mutex mutex;
                std::unique_lock lock(mutex);
                std::condition_variable_any pause;
                pause.wait_for(lock, stop, std::chrono::milliseconds(MostHungMs), [] { return false; });
                if (!stop.stop_requested())
                    GiveBack(server);
            });
        } catch (const std::system_error&) { // the system has no thread left: a key may get lost
            return;
        }
        m_asking = nullptr;
        m_left = nullptr;
        m_window = &window;
        qApp->installEventFilter(this);
        // Else keys get lost between a window that is hidden and this one.
        const auto question
            = xcb_grab_keyboard(m_server, false, m_root, XCB_CURRENT_TIME, XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC);
        free(xcb_grab_keyboard_reply(m_server, question, nullptr));
        m_patience.start(MostMs);
    }

    void Follow(QWidget& dialog)
    {
        QWindow* const window = dialog.windowHandle();
        disconnect(window, &QWindow::visibleChanged, this, nullptr); // from when it was shown before
        connect(window, &QWindow::visibleChanged, this, [this, window, dialog = QPointer(&dialog)](bool isVisible) {
            if (isVisible || !dialog || !dialog->parentWidget()
                || !(m_window ? m_window == dialog : HasKeyboard(*dialog)))
                return;
            m_spent = m_typed.detail;
            QWidget& owner = *dialog->parentWidget()->window();
            if (owner.isVisible() && !owner.isMinimized() && owner.windowType() != Qt::Popup
                && !owner.windowFlags().testFlag(Qt::WindowDoesNotAcceptFocus)) {
                Begin(owner);
                m_left = window;
            }
        });
    }

private:
    using Key = xcb_key_press_event_t; // or a release
    static constexpr int MostMs = 1000, MostHungMs = 5000, PauseMs = 10;
    static constexpr uint8_t Sent = 0x80; // not by the keyboard

    bool nativeEventFilter(const QByteArray& /*type*/, void* message, qintptr* /*result*/) override
    {
        auto& event = *static_cast<Key*>(message);
        const int type = event.response_type & ~Sent;
        if (type != XCB_KEY_PRESS && type != XCB_KEY_RELEASE)
            return false;
        const bool isSent = event.response_type & Sent;
        const bool isSpent = !isSent && IsSpent(event);
        if (m_window || IsAwaiting() || (m_isTyping && !isSent)) {
            Hold(event);
            return true;
        }
        if (isSpent)
            return true;
        if (m_isTyping)
            QMetaObject::invokeMethod(this, &CKeysAhead::TypeNext, Qt::QueuedConnection); // behind this one
        if (const QWidget* const active = QApplication::activeWindow(); active && event.event == m_root)
            event.event = GetId(*active); // it came before the X server gave the keyboard back
        return false;
    }

    // What the window before has got already.
    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        const bool isThere = event->type() == QEvent::WindowActivate
            && (receiver == m_window || m_left); // behind a dialog, another window may come instead
        if (m_window && (isThere || (event->type() == QEvent::Hide && receiver == m_window)))
            QMetaObject::invokeMethod(
                this,
                [this, window = m_window] {
                    if (m_patience.isActive() && window == m_window) // else another one opens already
                        End();
                },
                Qt::QueuedConnection);                                  // behind what the window does then
        const bool isOffer = event->type() == QEvent::ShortcutOverride; // comes before the key itself
        const bool isPress = event->type() == QEvent::KeyPress;
        if (event->type() == QEvent::MouseButtonPress && m_asking) // they no longer wait for it
            Forget();
        if (!(isOffer || isPress || event->type() == QEvent::KeyRelease) || !receiver->isWindowType()
            || !(m_window ? IsElsewhere(receiver) : IsAwaiting()))
            return false;
        const auto& typed = static_cast<const QKeyEvent&>(*event);
        const auto& key = typed.nativeScanCode() == 0 && GetLateKey() ? *GetLateKey() : typed;
        if (!isOffer && !key.isAutoRepeat()) {
            Key made{};
            made.response_type = isPress ? XCB_KEY_PRESS : XCB_KEY_RELEASE;
            made.detail = xcb_keycode_t(key.nativeScanCode());
            made.time = xcb_timestamp_t(key.timestamp());
            made.root = m_root;
            made.state = uint16_t(key.nativeModifiers());
            made.same_screen = 1;
            Hold(made);
        }
        event->accept();
        return true;
    }

    // Else somebody types into another program already.
    [[nodiscard]] bool HasKeyboard(const QWidget& window) const
    {
        const std::unique_ptr<xcb_get_input_focus_reply_t, decltype(&free)> focus(
            xcb_get_input_focus_reply(m_server, xcb_get_input_focus(m_server), nullptr), &free);
        return focus && focus->focus == GetId(window);
    }

    // A window that has stayed on top, as in full screen, gets a new one from Qt when it is shown again. Its widget
    // isn't told, and keys that are sent to the old one are lost.
    static xcb_window_t GetId(const QWidget& widget) { return xcb_window_t(widget.windowHandle()->winId()); }

    // One that is held down repeats itself: a release and a press at one time.
    bool IsSpent(const Key& key)
    {
        const bool isPress = key.response_type == XCB_KEY_PRESS;
        const bool isRepeated = isPress && key.detail == m_typed.detail && key.time == m_typed.time;
        m_typed = key;
        if (isPress && !isRepeated)
            m_spent = 0;
        return isRepeated && key.detail == m_spent;
    }

    // The key that opened a dialog from a list comes to that only now, when the dialog closes.
    [[nodiscard]] bool IsElsewhere(const QObject* window) const
    {
        return m_left ? window == m_left : window != m_window->windowHandle();
    }

    bool IsAwaiting()
    {
        const QWidget* const active = QApplication::activeWindow();
        if (m_asking && active && active != m_asking) // a message came instead
            Forget();
        return m_asking;
    }

    void Forget()
    {
        m_asking = nullptr;
        m_keys.clear();
        End();
    }

    void Hold(const Key& key)
    {
        const auto place = std::ranges::upper_bound(m_keys, key.time, {}, &Key::time);
        const bool isPress = (key.response_type & ~Sent) == XCB_KEY_PRESS;
        // One that is held down repeats itself: a release and a press at one time. A new window isn't to get those.
        if (isPress && place != m_keys.begin() && (place - 1)->detail == key.detail && (place - 1)->time == key.time)
            m_keys.erase(place - 1);
        else
            m_keys.insert(place, key);
    }

    static void GiveBack(xcb_connection_t* server)
    {
        xcb_ungrab_keyboard(server, XCB_CURRENT_TIME);
        xcb_flush(server);
    }

    void End() // also when the window has gone already
    {
        m_patience.stop();
        m_guard = {};
        qApp->removeEventFilter(this);
        m_last = std::exchange(m_window, nullptr);
        GiveBack(m_server);
        m_isTyping = true;
        TypeNext();
    }

    void TypeNext()
    {
        m_trip.stop();
        if (m_window || m_asking) // the last key has opened it
            return;
        // Nobody meant to answer a question that wasn't there yet.
        const QWidget* const dialog = QApplication::activeModalWidget();
        if ((dialog && dialog != m_last) || m_pauses * PauseMs > MostMs)
            m_keys.clear();
        m_isTyping = !m_keys.empty();
        if (!m_isTyping) {
            m_pauses = 0;
            return;
        }
        const QWidget* const active = QApplication::activeWindow();
        if (!active || !active->isVisible()) { // a dialog was closed
            ++m_pauses;
            QTimer::singleShot(PauseMs, this, &CKeysAhead::TypeNext);
            return;
        }
        m_pauses = 0;
        Key key = m_keys.front();
        m_keys.pop_front();
        key.event = GetId(*active);
        xcb_send_event(m_server, false, key.event, 0, reinterpret_cast<const char*>(&key));
        xcb_flush(m_server);
        m_trip.start(MostHungMs);
    }

    xcb_connection_t* const m_server;
    const xcb_window_t m_root;
    const QWidget* m_asking = nullptr; // had the keyboard when a window was announced; only compared
    QPointer<QWidget> m_window;        // that opens
    QPointer<QWidget> m_last;          // that did
    const QObject* m_left = nullptr;   // a dialog that closes for it; only compared
    std::deque<Key> m_keys;            // that wait for it, or for those before them
    bool m_isTyping = false;           // these
    int m_pauses = 0;                  // since the last one
    Key m_typed{};                     // by the keyboard, last
    xcb_keycode_t m_spent = 0;         // has closed a dialog
    QTimer m_trip;                     // of the key that was sent last: the X server may lose it
    QTimer m_patience;                 // while a window opens, no other program gets a key
    std::jthread m_guard;              // gives the keyboard back when the window's thread hangs
};

CKeysAhead* GetKeys()
{
    const auto* const x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    xcb_connection_t* const server = x11 ? x11->connection() : nullptr; // none in tests
    if (!server)
        return nullptr;
    static const QPointer<CKeysAhead> keys = new CKeysAhead(qApp, server);
    return keys;
}

} // namespace

void LeadKeysTo(QWidget& window)
{
    if (CKeysAhead* const keys = GetKeys())
        keys->Begin(window);
}

void LeadKeysBackFrom(QWidget& dialog)
{
    if (CKeysAhead* const keys = GetKeys())
        keys->Follow(dialog);
}

void HoldKeysForDialog()
{
    if (CKeysAhead* const keys = GetKeys())
        keys->Await();
}

void LetKeysGo()
{
    if (CKeysAhead* const keys = GetKeys())
        keys->LetGo();
}

void ForgetHeldKeys()
{
    if (CKeysAhead* const keys = GetKeys())
        keys->Drop();
}

} // namespace orv
