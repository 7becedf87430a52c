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
        bool isAllWritten = false;
        while (watch->Wait(isAllWritten ? std::chrono::milliseconds::max() : 2s) != CRegistryWatch::Event::Stopped) {
            isAllWritten = WriteHeldUpSettings(0ms); // else it tries again: an idle program has no next write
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
