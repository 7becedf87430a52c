#include "Common/Catalog/Records/CQueryResultQueue.h"

static constexpr size_t s_capacity = 2;

bool CQueryResultQueue::Post(std::any payload, int status, int percent)
{
    std::unique_lock guard(m_lock);
    m_changed.wait(guard, [this] { return !m_open || m_results.size() < s_capacity; });
    if (!m_open)
        return false;
    m_results.push_back({std::move(payload), status, percent});
    m_changed.notify_all();
    return true;
}

bool CQueryResultQueue::Read(CQueryResult& result)
{
    std::unique_lock guard(m_lock);
    m_changed.wait(guard, [this] { return !m_open || !m_results.empty(); });
    if (!m_open)
        return false;
    result = std::move(m_results.front());
    m_results.pop_front();
    m_changed.notify_all();
    return true;
}

bool CQueryResultQueue::Close()
{
    std::deque<CQueryResult> dropped; // freed without the lock: payloads may be large
    const std::lock_guard guard(m_lock);
    m_results.swap(dropped);
    m_changed.notify_all();
    return std::exchange(m_open, false);
}

bool CQueryResultQueue::IsOpen() const
{
    const std::lock_guard guard(m_lock);
    return m_open;
}
