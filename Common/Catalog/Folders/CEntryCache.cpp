#include "Common/Catalog/Folders/CEntryCache.h"

CEntryCache& CEntryCache::Get()
{
    static auto* const cache = new CEntryCache; // the last entries may go after the statics
    return *cache;
}

size_t CEntryCache::Hash(const IDirEntry* parent, const QString& name)
{
    return qHash(name, reinterpret_cast<size_t>(parent) >> 4);
}

CDirEntry* CEntryCache::Find(const IDirEntry* parent, const QString& name) const
{
    CDirEntry* entry = m_buckets[Hash(parent, name) & (m_buckets.size() - 1)];
    while (entry && !(entry->m_parent == parent && entry->m_name == name))
        entry = entry->m_pNextInCache;
    return entry;
}

std::vector<DirEntryRefCountPtr> CEntryCache::FindBelow(const IDirEntry* folder) const
{
    const auto parentOf = [](const IDirEntry* entry) { return static_cast<const CDirEntry*>(entry)->m_parent.Get(); };
    std::vector<DirEntryRefCountPtr> found;
    for (CDirEntry* entry : m_buckets)
        for (; entry; entry = entry->m_pNextInCache) {
            const IDirEntry* above = parentOf(entry);
            while (above && above != folder)
                above = parentOf(above);
            if (above)
                found.emplace_back(entry);
        }
    return found;
}

void CEntryCache::Insert(CDirEntry& entry)
{
    if (m_count >= m_buckets.size())
        Grow();
    CDirEntry*& bucket = m_buckets[Hash(entry.m_parent.Get(), entry.m_name) & (m_buckets.size() - 1)];
    entry.m_pNextInCache = bucket;
    entry.m_isInCache = true;
    bucket = &entry;
    ++m_count;
}

void CEntryCache::Remove(CDirEntry& entry)
{
    if (!entry.m_isInCache)
        return;
    CDirEntry** place = &m_buckets[Hash(entry.m_parent.Get(), entry.m_name) & (m_buckets.size() - 1)];
    while (*place != &entry)
        place = &(*place)->m_pNextInCache;
    *place = entry.m_pNextInCache;
    entry.m_isInCache = false;
    --m_count;
}

void CEntryCache::Grow()
{
    std::vector<CDirEntry*> entries(m_buckets.size() * 2);
    entries.swap(m_buckets);
    for (CDirEntry* entry : entries)
        while (entry) {
            CDirEntry* const next = entry->m_pNextInCache;
            CDirEntry*& bucket = m_buckets[Hash(entry->m_parent.Get(), entry->m_name) & (m_buckets.size() - 1)];
            entry->m_pNextInCache = bucket;
            bucket = entry;
            entry = next;
        }
}
