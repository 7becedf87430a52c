// RegKeyMonitor: calls its owner whenever something at or below a registry key changes, in whatever program.
//
// A burst of changes may give one call: read from the key what is needed. A key that doesn't exist yet may be
// watched too.
#pragma once

#include "Common/Platform/RegistryStore.h"

#include <functional>
#include <memory>
#include <thread>

namespace orv {

class RegKeyMonitor {
public:
    using Callback = std::function<void()>; // on the monitor's thread; must not stop its own monitor

    RegKeyMonitor() = default;
    ~RegKeyMonitor() { Stop(); }
    RegKeyMonitor(const RegKeyMonitor&) = delete;
    RegKeyMonitor& operator=(const RegKeyMonitor&) = delete;

    bool Start(const CRegistryKey& key, Callback callback); // changes from now on
    void Stop();                                            // waits for a call in progress

private:
    std::unique_ptr<CRegistryWatch> m_watch;
    std::thread m_thread;
};

} // namespace orv
