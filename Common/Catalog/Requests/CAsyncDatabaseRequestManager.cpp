#include "Common/Catalog/Requests/CAsyncDatabaseRequestManager.h"

CAsyncDatabaseRequestManager::CAsyncDatabaseRequestManager()
{
    for (int i = 0; i < 2; ++i) // a long request leaves room for short ones
        m_workers.emplace_back([this](const std::stop_token& quit) { Work(quit); });
}

void CAsyncDatabaseRequestManager::Post(std::function<void()> request)
{
    const std::lock_guard lock(m_lock);
    m_waiting.push_back(std::move(request));
    m_posted.notify_one();
}

void CAsyncDatabaseRequestManager::Work(const std::stop_token& quit)
{
    std::unique_lock lock(m_lock);
    while (m_posted.wait(lock, quit, [this] { return !m_waiting.empty(); })) {
        std::function<void()> request = std::move(m_waiting.front());
        m_waiting.pop_front();
        lock.unlock();
        std::exchange(request, {})();
        lock.lock();
    }
}
