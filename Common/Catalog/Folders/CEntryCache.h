// CEntryCache: finds the one entry of an item by its folder and name.
//
// The entries are its nodes, so it costs one pointer for each. Everything happens under
// DirEntryRefCountPtr::EntryLock.
#pragma once

#include "Common/Catalog/Folders/CDirEntry.h"

class CEntryCache {
public:
    static CEntryCache& Get();

    [[nodiscard]] CDirEntry* Find(const IDirEntry* parent, const QString& name) const;
    void Insert(CDirEntry& entry);
    void Remove(CDirEntry& entry); // nothing when it isn't here
    [[nodiscard]] std::vector<DirEntryRefCountPtr> FindBelow(const IDirEntry* folder) const; // at any depth
    [[nodiscard]] size_t GetCount() const { return m_count; }

private:
    [[nodiscard]] static size_t Hash(const IDirEntry* parent, const QString& name);
    void Grow();

    std::vector<CDirEntry*> m_buckets = std::vector<CDirEntry*>(1024); // a power of two
    size_t m_count = 0;
};
