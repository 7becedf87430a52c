// DirEntryRefCountPtr: the counted handle of a directory entry. The last one destroys the entry.
//
// Copies only count, without a lock: sorting 100,000 entries copies handles millions of times. The last
// release takes the entry lock, since a search may just be handing the entry out again.
#pragma once

#include "Common/Catalog/Folders/IDirEntry.h"

#include <mutex>
#include <utility>

class DirEntryRefCountPtr {
public:
    DirEntryRefCountPtr() = default;
    DirEntryRefCountPtr(std::nullptr_t) { }
    explicit DirEntryRefCountPtr(IDirEntry* entry)
        : m_pEntry(entry)
    {
        if (m_pEntry)
            m_pEntry->m_handles.fetch_add(1, std::memory_order_relaxed);
    }
    DirEntryRefCountPtr(const DirEntryRefCountPtr& other)
        : DirEntryRefCountPtr(other.m_pEntry)
    {
    }
    DirEntryRefCountPtr(DirEntryRefCountPtr&& other) noexcept
        : m_pEntry(std::exchange(other.m_pEntry, nullptr))
    {
    }
    DirEntryRefCountPtr& operator=(DirEntryRefCountPtr other) noexcept
    {
        std::swap(m_pEntry, other.m_pEntry);
        return *this;
    }
    ~DirEntryRefCountPtr() { Release(); }

    void Reset(IDirEntry* entry = nullptr) { *this = DirEntryRefCountPtr(entry); }
    void Release();

    [[nodiscard]] IDirEntry* Get() const { return m_pEntry; }
    [[nodiscard]] bool IsEmpty() const { return !m_pEntry; }
    explicit operator bool() const { return m_pEntry; }
    IDirEntry* operator->() const { return m_pEntry; }
    IDirEntry& operator*() const { return *m_pEntry; }

    friend bool operator==(const DirEntryRefCountPtr& a, const DirEntryRefCountPtr& b)
    {
        return a.m_pEntry == b.m_pEntry;
    }
    friend bool operator==(const DirEntryRefCountPtr& a, const IDirEntry* b) { return a.m_pEntry == b; }

    // Guards every place where entries are looked up. Held shortly and never while a disk or the catalog is asked.
    static std::mutex& EntryLock();

private:
    IDirEntry* m_pEntry = nullptr;
};

template<>
struct std::hash<DirEntryRefCountPtr> {
    size_t operator()(const DirEntryRefCountPtr& entry) const noexcept { return std::hash<const void*>()(entry.Get()); }
};
