#include "Common/Catalog/Model/CPendingWrites.h"

#include <algorithm>

CPendingWrites& CPendingWrites::Get()
{
    static auto* const s_writes
        = new CPendingWrites; // a worker that hangs on a dead network drive may outlive the rest
    return *s_writes;
}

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

bool CPendingWrites::Has(const DirEntryRefCountPtr& entry)
{
    const std::lock_guard guard(m_lock);
    return m_counts.contains(entry.Get())
        || (entry->IsFolder() && std::ranges::any_of(m_counts, [&](const auto& pending) {
               DirEntryRefCountPtr above = pending.first->GetParent();
               while (above && above != entry)
                   above = above->GetParent();
               return above == entry;
           }));
}

void CPendingWrites::WaitFor(const CDirRefTable& entries, const std::stop_token& stop)
{
    std::unique_lock lock(m_lock);
    int first = 0; // that may still wait
    m_removed.wait(lock, stop, [&] {
        while (first < entries.GetCount() && !m_counts.contains(entries[first].Get()))
            ++first;
        return first == entries.GetCount();
    });
}
