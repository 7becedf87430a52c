#include "Common/Utils/RegKeyMonitor.h"

#include "Common/Platform/HeldUpSettings.h"

using namespace std::chrono_literals;

namespace orv {

bool RegKeyMonitor::Start(const CRegistryKey& key, Callback callback)
{
    if (key.IsNull() || !callback)
        return false;
    Stop();
    m_watch = std::make_unique<CRegistryWatch>(); // watches already while the stamp is read
    m_thread = std::thread([watch = m_watch.get(), key = CRegistryKey(key.Root(), key.Path()),
                               callback = std::move(callback), seen = key.Stamp()]() mutable {
        bool waits = true;
        while (watch->Wait(waits ? 2s : std::chrono::milliseconds::max()) != CRegistryWatch::Event::Stopped) {
            // Tries again: an idle program has no next write. In a run that can't keep settings, there is no use in it.
            waits = !WriteHeldUpSettings(0ms) && AreSettingsKept();
            const uint64_t stamp = key.Stamp();
            if (stamp == std::exchange(seen, stamp))
                continue;
            callback();
        }
    });
    return true;
}

void RegKeyMonitor::Stop()
{
    if (!m_thread.joinable())
        return;
    m_watch->Stop();
    m_thread.join();
    m_watch.reset();
}

} // namespace orv
