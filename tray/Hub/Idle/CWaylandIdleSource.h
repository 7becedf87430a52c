// CWaylandIdleSource: has the compositor tell, over a connection of its own, when a second goes by without input.
#pragma once

#include "tray/Hub/Idle/IIdleSource.h"

struct ext_idle_notification_v1;
struct ext_idle_notifier_v1;
struct org_kde_kwin_idle;
struct org_kde_kwin_idle_timeout;
struct wl_display;
struct wl_registry;
struct wl_seat;

class CWaylandIdleSource : public IIdleSource {
public:
    CWaylandIdleSource();
    ~CWaylandIdleSource() override;

    std::optional<std::chrono::milliseconds> GetIdleTime() override;

private:
    void Subscribe();
    bool ReadNews();

    wl_display* m_display;
    wl_registry* m_registry = nullptr;
    wl_seat* m_seat = nullptr;
    ext_idle_notifier_v1* m_notifier = nullptr;
    org_kde_kwin_idle* m_plasma = nullptr; // on older desktops
    ext_idle_notification_v1* m_notification = nullptr;
    org_kde_kwin_idle_timeout* m_plasmaTimeout = nullptr;
    std::optional<std::chrono::steady_clock::time_point> m_lastInput; // nothing while there is some
};
