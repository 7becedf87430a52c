#include "tray/Hub/Idle/CWaylandIdleSource.h"

#include <ext-idle-notify-v1.h>
#include <idle.h>
#include <poll.h>
#include <wayland-client.h>

#include <cstring>

using namespace std::chrono_literals;

namespace {

constexpr auto Pause = 1s;

template<class Interface>
Interface* Bind(wl_registry* registry, uint32_t name, const wl_interface& interface)
{
    return static_cast<Interface*>(wl_registry_bind(registry, name, &interface, 1));
}

} // namespace

CWaylandIdleSource::CWaylandIdleSource()
    : m_display(wl_display_connect(nullptr))
{
    if (!m_display)
        return;
    static constexpr wl_registry_listener found{
        [](void* data, wl_registry* registry, uint32_t name, const char* interface, uint32_t) {
            auto* const self = static_cast<CWaylandIdleSource*>(data);
            if (strcmp(interface, wl_seat_interface.name) == 0 && !self->m_seat)
                self->m_seat = Bind<wl_seat>(registry, name, wl_seat_interface);
            else if (strcmp(interface, ext_idle_notifier_v1_interface.name) == 0)
                self->m_notifier = Bind<ext_idle_notifier_v1>(registry, name, ext_idle_notifier_v1_interface);
            else if (strcmp(interface, org_kde_kwin_idle_interface.name) == 0)
                self->m_plasma = Bind<org_kde_kwin_idle>(registry, name, org_kde_kwin_idle_interface);
        },
        [](void*, wl_registry*, uint32_t) {}};
    m_registry = wl_display_get_registry(m_display);
    wl_registry_add_listener(m_registry, &found, this);
    if (wl_display_roundtrip(m_display) >= 0 && m_seat)
        Subscribe();
}

CWaylandIdleSource::~CWaylandIdleSource()
{
    if (m_notification)
        ext_idle_notification_v1_destroy(m_notification);
    if (m_plasmaTimeout)
        org_kde_kwin_idle_timeout_release(m_plasmaTimeout);
    if (m_notifier)
        ext_idle_notifier_v1_destroy(m_notifier);
    if (m_plasma)
        org_kde_kwin_idle_destroy(m_plasma);
    if (m_seat)
        wl_seat_destroy(m_seat);
    if (m_registry)
        wl_registry_destroy(m_registry);
    if (m_display)
        wl_display_disconnect(m_display);
}

void CWaylandIdleSource::Subscribe()
{
    constexpr auto pause = static_cast<uint32_t>(std::chrono::milliseconds(Pause).count());
    static constexpr auto idled = [](void* data) {
        static_cast<CWaylandIdleSource*>(data)->m_lastInput = std::chrono::steady_clock::now() - Pause;
    };
    static constexpr auto resumed = [](void* data) { static_cast<CWaylandIdleSource*>(data)->m_lastInput.reset(); };
    if (m_notifier) {
        static constexpr ext_idle_notification_v1_listener news{
            [](void* data, ext_idle_notification_v1*) { idled(data); },
            [](void* data, ext_idle_notification_v1*) { resumed(data); }};
        m_notification = ext_idle_notifier_v1_get_idle_notification(m_notifier, pause, m_seat);
        ext_idle_notification_v1_add_listener(m_notification, &news, this);
    } else if (m_plasma) {
        static constexpr org_kde_kwin_idle_timeout_listener news{
            [](void* data, org_kde_kwin_idle_timeout*) { idled(data); },
            [](void* data, org_kde_kwin_idle_timeout*) { resumed(data); }};
        m_plasmaTimeout = org_kde_kwin_idle_get_idle_timeout(m_plasma, m_seat, pause);
        org_kde_kwin_idle_timeout_add_listener(m_plasmaTimeout, &news, this);
    }
}

// Without waiting for any. False when the compositor has gone.
bool CWaylandIdleSource::ReadNews()
{
    while (wl_display_prepare_read(m_display) != 0)
        if (wl_display_dispatch_pending(m_display) < 0)
            return false;
    wl_display_flush(m_display);
    pollfd file{wl_display_get_fd(m_display), POLLIN, 0};
    if (poll(&file, 1, 0) > 0)
        wl_display_read_events(m_display);
    else
        wl_display_cancel_read(m_display);
    return wl_display_dispatch_pending(m_display) >= 0 && wl_display_get_error(m_display) == 0;
}

std::optional<std::chrono::milliseconds> CWaylandIdleSource::GetIdleTime()
{
    if ((!m_notification && !m_plasmaTimeout) || !ReadNews())
        return {};
    if (!m_lastInput)
        return 0ms;
    return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - *m_lastInput);
}
