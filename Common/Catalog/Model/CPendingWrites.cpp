#include "Common/Catalog/Model/CPendingWrites.h"

#include <algorithm>

CPendingWrites& CPendingWrites::Get()
{
    static auto* const s_writes
        = new CPendingWrites; // a worker that hangs on a dead network drive may outlive the rest
    return *s_writes;
}

void CPendingWrites::Add(const CDirRefTable& entries, int order)
{
    const std::lock_guard guard(m_lock);
    for (const DirEntryRefCountPtr& entry : entries)
        m_orders[entry.Get()].push_back(order);
}

void CPendingWrites::Remove(const CDirRefTable& entries, int order)
{
    {
        const std::lock_guard guard(m_lock);
        for (const DirEntryRefCountPtr& entry : entries)
            if (const auto found = m_orders.find(entry.Get()); found != m_orders.end()) {
                std::vector<int>& orders = found->second;
                if (const auto one = std::ranges::find(orders, order); one != orders.end())
                    orders.erase(one);
                if (orders.empty())
                    m_orders.erase(found);
            }
    }
    m_removed.notify_all();
}

void CPendingWrites::WaitForOlder(const DirEntryRefCountPtr& entry, int order, const std::function<bool()>& isCancelled)
{
    std::unique_lock lock(m_lock);
    m_removed.wait(lock, [&] {
        const auto found = m_orders.find(entry.Get());
        return found == m_orders.end() || std::ranges::min(found->second) >= order || isCancelled();
    });
}

bool CPendingWrites::Has(const DirEntryRefCountPtr& entry)
{
    const std::lock_guard guard(m_lock);
    return m_orders.contains(entry.Get())
        || (entry->IsFolder() && std::ranges::any_of(m_orders, [&](const auto& pending) {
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
        while (first < entries.GetCount() && !m_orders.contains(entries[first].Get()))
            ++first;
        return first == entries.GetCount();
    });
}
