#include "Common/DesktopParts/InputOrder.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QInputMethod>
#include <QKeyEvent>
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
    using Click = xcb_input_button_press_event_t;
    struct Key {
        Time time;
        std::unique_ptr<QEvent> event; // or what an input method has made of several
    };

    bool nativeEventFilter(const QByteArray& /*type*/, void* message, qintptr* /*result*/) override
    {
        auto& event = *static_cast<Click*>(message);
        const int type = event.response_type & 0x7F;
        if (type == XCB_KEY_PRESS)
            OnKey(static_cast<const xcb_key_press_event_t*>(message)->time);
        else if (type == XCB_GE_GENERIC && event.extension == m_extension
            && (event.event_type == XCB_INPUT_BUTTON_PRESS || event.event_type == XCB_INPUT_BUTTON_RELEASE
                || event.event_type == XCB_INPUT_MOTION))
            event.deviceid == event.sourceid ? OnMouse(event) : OnPointer(event);
        return false;
    }

    void OnMouse(const Click& event)
    {
        constexpr int MostSeconds = 10; // a window manager that hangs doesn't take the keyboard, too
        constexpr uint32_t AltOrSuper = XCB_MOD_MASK_1 | XCB_MOD_MASK_4; // it keeps such clicks, to move windows
        if (event.event_type == XCB_INPUT_MOTION || (event.mods.effective & AltOrSuper))
            return;
        if (event.event_type == XCB_INPUT_BUTTON_RELEASE && m_clicks.empty())
            return; // only the one of a press that is held back waits, too

        qApp->installEventFilter(this); // again, so it comes before those of others
        m_clicks.push_back(event);
        Await(event.time, MostSeconds);
    }

    // Each second begins when the last one is over: a busy program doesn't hear that the click has come.
    void Await(Time click, int seconds)
    {
        if (seconds == 0)
            Arrive(click);
        else if (!m_clicks.empty() && m_clicks.front().time <= click)
            QTimer::singleShot(1000, this, [this, click, seconds] { Await(click, seconds - 1); });
    }

    void OnPointer(Click& event)
    {
        if (m_clicks.empty())
            return;
        const auto click = std::ranges::find_if(m_clicks,
            [&event](const Click& click) { return click.time == event.time && click.event_type == event.event_type; });
        if (click != m_clicks.end()) {
            event.mods = click->mods; // Ctrl and Shift may be up or down again by now
            if (click->root_x != event.root_x || click->root_y != event.root_y) {
                event.event = click->event;
                event.event_x = click->event_x;
                event.event_y = click->event_y;
                event.root_x = click->root_x;
                event.root_y = click->root_y;
            }
        }
        const Time time = event.event_type == XCB_INPUT_MOTION ? event.time - 1 : event.time; // clicks come after it
        QMetaObject::invokeMethod(
            this, [this, time] { Arrive(time); }, Qt::QueuedConnection); // behind the event itself
    }

    // Qt composes letters before it hands them on. The field that was clicked takes them; where the keyboard is, they
    // may not be wanted.
    void OnKey(Time time)
    {
        m_lastKey = time;
        if (GetNextClick() <= time)
            QGuiApplication::inputMethod()->update(Qt::ImEnabled);
    }

    // These clicks have come, or never will.
    void Arrive(Time upTo)
    {
        std::erase_if(m_clicks, [upTo](const Click& click) { return click.time <= upTo; });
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
        return m_clicks.empty() ? std::numeric_limits<Time>::max() : m_clicks.front().time;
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

    const int m_extension;      // whose events these are
    std::deque<Click> m_clicks; // presses and releases that are held back
    std::deque<Key> m_keys;     // that wait for them
    Time m_lastKey = 0;
    bool m_isTyping = false;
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
