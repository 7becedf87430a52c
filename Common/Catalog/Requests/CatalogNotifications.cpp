#include "Common/Catalog/Requests/CatalogNotifications.h"

#include <chrono>
#include <map>
#include <mutex>

using namespace std::chrono_literals;

namespace {

struct Pending {
    uint32_t changes = 0;
    uint32_t lastChanges = 0;
    std::chrono::steady_clock::time_point lastTime{};

    [[nodiscard]] bool IsDue(std::chrono::steady_clock::time_point now) const
    {
        return changes != 0 && (changes != lastChanges || now - lastTime >= 500ms);
    }
};

std::mutex s_lock;                    // guards the two below
std::map<QString, Pending> s_pending; // by catalog
CNotificationHandlers* s_handlers = nullptr;

} // namespace

void SetNotificationHandlers(CNotificationHandlers* handlers)
{
    SetCatalogChangeHandler([](const QString& folder, uint32_t changes) {
        const std::lock_guard lock(s_lock);
        s_pending[folder].changes |= changes;
    });
    const std::lock_guard lock(s_lock);
    s_handlers = handlers;
}

void DispatchPendingNotifications()
{
    std::vector<std::pair<QString, uint32_t>> due;
    CNotificationHandlers* handlers = nullptr;
    {
        const std::lock_guard lock(s_lock);
        handlers = s_handlers;
        if (!handlers)
            return;
        const auto now = std::chrono::steady_clock::now();
        for (auto& [folder, pending] : s_pending)
            if (pending.IsDue(now)) {
                due.emplace_back(folder, pending.changes);
                pending = {.changes = 0, .lastChanges = pending.changes, .lastTime = now};
            }
    }
    for (const auto& [folder, changes] : due)
        handlers->HandleNotification(folder, changes);
}
