#include "Common/ZozuDez/Undo/CUndoRedoCacheManager.h"

#include <set>

namespace orv {

CUndoRedoCacheManager::CUndoRedoCacheManager(QString folder, size_t budgetInBytes)
    : m_folder(std::move(folder))
    , m_budget(budgetInBytes)
{
}

CUndoRedoCacheManager::~CUndoRedoCacheManager() = default;

void CUndoRedoCacheManager::Start(const void* history, const CacheDIBs& nearestFirst)
{
    Forget(history);
    if (nearestFirst.empty() || m_folder.isEmpty())
        return;
    const std::lock_guard guard(m_lock);
    m_histories.emplace_front(history, Buffers(nearestFirst.begin(), nearestFirst.end()));
    m_hasNews = true;
    if (!m_worker.joinable())
        m_worker = std::jthread([this](const std::stop_token& stop) { Work(stop); });
    m_changed.notify_all();
}

void CUndoRedoCacheManager::Forget(const void* history)
{
    const std::lock_guard guard(m_lock);
    std::erase_if(m_histories, [&](const auto& entry) { return entry.first == history; });
}

void CUndoRedoCacheManager::WaitUntilSettled()
{
    std::unique_lock guard(m_lock);
    m_changed.wait(guard, [this] { return !m_hasNews && !m_isWorking; });
}

void CUndoRedoCacheManager::Work(const std::stop_token& stop)
{
    std::unique_lock guard(m_lock);
    while (m_changed.wait(guard, stop, [this] { return m_hasNews.load(); }) && !stop.stop_requested()) {
        Buffers buffers;
        for (const auto& [history, own] : m_histories)
            buffers.insert(buffers.end(), own.begin(), own.end());
        m_hasNews = false;
        m_isWorking = true;
        guard.unlock();
        Arrange(buffers, stop);
        guard.lock();
        m_isWorking = false;
        m_changed.notify_all();
    }
}

void CUndoRedoCacheManager::Arrange(const Buffers& buffers, const std::stop_token& stop)
{
    Buffers near, far;
    std::set<const CUndoRedoCacheDIB*> seen;
    size_t bytes = 0;
    for (const auto& weak : buffers)
        if (const CacheDIBPtr buffer = weak.lock(); buffer && seen.insert(buffer.get()).second) {
            const bool fits = bytes + buffer->GetByteSize() < m_budget;
            bytes += fits ? buffer->GetByteSize() : 0;
            (fits ? near : far).push_back(weak);
        }

    // Room first, from the far end. News don't interrupt that: a quick series of steps would outrun the budget.
    for (auto weak = far.rbegin(); weak != far.rend() && !stop.stop_requested(); ++weak)
        if (const CacheDIBPtr buffer = weak->lock())
            buffer->WriteToDisk(m_folder);
    for (const auto& weak : near)
        if (const CacheDIBPtr buffer = weak.lock(); buffer && !m_hasNews && !stop.stop_requested())
            (void)buffer->Get(); // a failure is told when the step is asked for
}

} // namespace orv
