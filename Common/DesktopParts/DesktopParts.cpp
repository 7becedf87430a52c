#include "Common/DesktopParts/DesktopParts.h"

#include <QClipboard>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDBusVariant>
#include <QDeadlineTimer>
#include <QGuiApplication>
#include <QSocketNotifier>
#include <QTimer>

#include <xcb/xfixes.h>

#include <array>
#include <memory>
#include <thread>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace orv {

namespace {

const QString s_notifier = u"org.kde.StatusNotifierWatcher"_s;

template<class Reply>
std::unique_ptr<Reply, decltype(&free)> Own(Reply* reply)
{
    return {reply, free};
}

xcb_atom_t FindAtom(xcb_connection_t* server, std::string_view name)
{
    const auto atom = Own(xcb_intern_atom_reply(
        server, xcb_intern_atom(server, 0, static_cast<uint16_t>(name.size()), name.data()), nullptr));
    return atom ? atom->atom : xcb_atom_t(XCB_ATOM_NONE);
}

// Calls once icons are shown, by either of the two ways that there are.
class CTrayWait : public QObject {
public:
    CTrayWait(QObject* context, std::function<void()> then)
        : QObject(context)
        , m_then(std::move(then))
        , m_tray("_NET_SYSTEM_TRAY")
    {
        connect(&m_tray, &CDesktopJobWatch::Changed, this, &CTrayWait::Look);
        m_isThere.setSingleShot(true);
        connect(&m_isThere, &QTimer::timeout, this, &CTrayWait::Finish);
        QDBusConnection bus = QDBusConnection::sessionBus();
        bus.connect(
            {}, u"/StatusNotifierWatcher"_s, s_notifier, u"StatusNotifierHostRegistered"_s, &m_isThere, SLOT(start()));
        QDBusMessage question = QDBusMessage::createMethodCall(
            s_notifier, u"/StatusNotifierWatcher"_s, u"org.freedesktop.DBus.Properties"_s, u"Get"_s);
        question << s_notifier << u"IsStatusNotifierHostRegistered"_s;
        question.setAutoStartService(false);
        auto* const answer = new QDBusPendingCallWatcher(bus.asyncCall(question), this);
        connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
            const QDBusPendingReply<QDBusVariant> reply = *answer;
            if (reply.isValid() && reply.value().variant().toBool())
                m_isThere.start();
        });
        Look();
    }

private:
    void Look()
    {
        if (m_tray.IsDone())
            m_isThere.start();
    }
    void Finish()
    {
        deleteLater();
        std::exchange(m_then, [] {})();
    }

    std::function<void()> m_then;
    CDesktopJobWatch m_tray;
    QTimer m_isThere; // runs out at once
};

} // namespace

CDesktopJobWatch::CDesktopJobWatch(const char* selection)
{
    int screen = 0;
    m_connection = xcb_connect(nullptr, &screen);
    if (xcb_connection_has_error(m_connection))
        return;
    const std::string name = std::string(selection) + "_S" + std::to_string(screen);
    const auto atom = Own(xcb_intern_atom_reply(
        m_connection, xcb_intern_atom(m_connection, 0, static_cast<uint16_t>(name.size()), name.data()), nullptr));
    const auto version
        = Own(xcb_xfixes_query_version_reply(m_connection, xcb_xfixes_query_version(m_connection, 1, 0), nullptr));
    if (!atom || !version)
        return;
    m_selection = atom->atom;
    xcb_xfixes_select_selection_input(m_connection, xcb_setup_roots_iterator(xcb_get_setup(m_connection)).data->root,
        m_selection,
        XCB_XFIXES_SELECTION_EVENT_MASK_SET_SELECTION_OWNER | XCB_XFIXES_SELECTION_EVENT_MASK_SELECTION_WINDOW_DESTROY
            | XCB_XFIXES_SELECTION_EVENT_MASK_SELECTION_CLIENT_CLOSE);
    auto* const news = new QSocketNotifier(xcb_get_file_descriptor(m_connection), QSocketNotifier::Read, this);
    connect(news, &QSocketNotifier::activated, this, [this, news] {
        if (xcb_connection_has_error(m_connection)) // the screen has gone, and the program goes soon
            news->setEnabled(false);
        else
            Look();
    });
    Look();
}

CDesktopJobWatch::~CDesktopJobWatch()
{
    xcb_disconnect(m_connection);
}

void CDesktopJobWatch::Look()
{
    const auto owner
        = Own(xcb_get_selection_owner_reply(m_connection, xcb_get_selection_owner(m_connection, m_selection), nullptr));
    while (Own(xcb_poll_for_event(m_connection))) { } // each is older than the answer
    if (owner && std::exchange(m_owner, owner->owner) != owner->owner)
        Q_EMIT Changed();
}

void KeepOffTaskBar(WId window)
{
    const auto* const x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    if (!x11)
        return;
    xcb_connection_t* const server = x11->connection();
    const std::array states{
        FindAtom(server, "_NET_WM_STATE_SKIP_TASKBAR"), FindAtom(server, "_NET_WM_STATE_SKIP_PAGER")};
    xcb_change_property(server, XCB_PROP_MODE_APPEND, static_cast<xcb_window_t>(window),
        FindAtom(server, "_NET_WM_STATE"), XCB_ATOM_ATOM, 32, states.size(), states.data());
}

void HandClipboardOver()
{
    if (!qApp->nativeInterface<QNativeInterface::QX11Application>() || !QGuiApplication::clipboard()->ownsClipboard())
        return;
    const std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> own(
        xcb_connect(nullptr, nullptr), xcb_disconnect);
    xcb_connection_t* const server = own.get();
    const xcb_atom_t keeper = FindAtom(server, "CLIPBOARD_MANAGER");
    const auto owner = Own(xcb_get_selection_owner_reply(server, xcb_get_selection_owner(server, keeper), nullptr));
    if (!owner || owner->owner == XCB_NONE)
        return;
    const xcb_window_t window = xcb_generate_id(server);
    xcb_create_window(server, 0, window, xcb_setup_roots_iterator(xcb_get_setup(server)).data->root, 0, 0, 1, 1, 0,
        XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);
    xcb_convert_selection(
        server, window, keeper, FindAtom(server, "SAVE_TARGETS"), FindAtom(server, "SAVED_TARGETS"), XCB_CURRENT_TIME);
    xcb_flush(server);
    for (const QDeadlineTimer latest(3s); !latest.hasExpired(); std::this_thread::sleep_for(5ms)) {
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents); // Qt hands out what is asked for
        if (const auto event = Own(xcb_poll_for_event(server));
            event && (event->response_type & 0x7F) == XCB_SELECTION_NOTIFY)
            return;
    }
}

void WhenTrayIsThere(QObject* context, const std::function<void()>& then)
{
    new CTrayWait(context, then);
}

} // namespace orv
