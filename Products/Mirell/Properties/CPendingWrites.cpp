#include "Products/Mirell/Properties/CPendingWrites.h"

#include <algorithm>

void CPendingWrites::Add(const CDirRefTable& entries)
{
    const std::lock_guard guard(m_lock);
    for (const DirEntryRefCountPtr& entry : entries)
        ++m_counts[entry.Get()];
}

void CPendingWrites::Remove(const CDirRefTable& entries)
{
    {
        const std::lock_guard guard(m_lock);
        for (const DirEntryRefCountPtr& entry : entries)
            if (const auto found = m_counts.find(entry.Get()); found != m_counts.end() && --found->second == 0)
                m_counts.erase(found);
    }
    m_removed.notify_all();
}

void CPendingWrites::WaitFor(const CDirRefTable& entries, const std::stop_token& stop)
{
    std::unique_lock lock(m_lock);
    m_removed.wait(lock, stop, [&] {
        return m_counts.empty() || std::none_of(entries.begin(), entries.end(), [this](const auto& entry) {
            return m_counts.contains(entry.Get());
        });
    });
}
