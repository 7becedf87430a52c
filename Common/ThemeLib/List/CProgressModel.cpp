#include "Common/ThemeLib/List/CProgressModel.h"

#include <tuple>

void CProgressModel::PostHint(ListHint hint)
{
    const auto startOf = [](const ListHint& any) { return any.items.empty() ? any.first : any.items.front(); };
    const std::lock_guard guard(m_lock);
    if (m_last && std::tie(hint.first, hint.last, hint.items) == std::tie(m_last->first, m_last->last, m_last->items))
        return;
    hint.isBackward = m_last && startOf(hint) >= 0 && startOf(hint) < startOf(*m_last);
    m_last = std::move(hint);
    m_isPending = true;
    m_isTakenValid = false;
    m_wake.notify_one();
}

void CProgressModel::Reset()
{
    const std::lock_guard guard(m_lock);
    m_last.reset();
    m_isPending = m_isTakenValid = m_isClosed = false;
}

void CProgressModel::Close()
{
    const std::lock_guard guard(m_lock);
    m_isClosed = true;
    m_wake.notify_all();
}

std::optional<ListHint> CProgressModel::WaitForHint()
{
    std::unique_lock guard(m_lock);
    m_wake.wait(guard, [this] { return m_isPending || m_isClosed; });
    m_isPending = false;
    m_isTakenValid = true;
    return m_isClosed ? std::nullopt : m_last;
}

bool CProgressModel::IsOutdated() const
{
    const std::lock_guard guard(m_lock);
    return !m_isTakenValid || m_isClosed;
}
