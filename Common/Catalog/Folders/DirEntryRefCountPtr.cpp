#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

std::mutex& DirEntryRefCountPtr::EntryLock()
{
    static auto* const lock = new std::mutex; // entries in static objects outlive every other static
    return *lock;
}

void DirEntryRefCountPtr::Release()
{
    IDirEntry* const entry = std::exchange(m_pEntry, nullptr);
    if (!entry)
        return;

    uint32_t handles = entry->m_handles.load(std::memory_order_relaxed);
    while (handles > 1)
        if (entry->m_handles.compare_exchange_weak(handles, handles - 1, std::memory_order_acq_rel))
            return;

    {
        const std::lock_guard lock(EntryLock());
        if (entry->m_handles.fetch_sub(1, std::memory_order_acq_rel) != 1)
            return; // a search handed it out while we came here
        entry->LeaveCaches();
    }
    delete entry; // without the lock: its parent's last handle may go with it
}

DirEntryRefCountPtr IEntryIdentity::GetParent() const
{
    return {};
}

bool IEntryIdentity::IsSameEntry(const DirEntryRefCountPtr& other) const
{
    return other && other->GetUniqueID() == GetUniqueID();
}

DirEntryRefCountPtr IEntryIdentity::GetLinkTarget(bool) const
{
    return {};
}

DirEntryRefCountPtr IEntryFolder::CreateFolder(const QString&, QString*)
{
    return {};
}
