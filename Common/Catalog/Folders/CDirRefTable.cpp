#include "Common/Catalog/Folders/CDirRefTable.h"

#include "Common/Threads/Parallel.h"

#include <unordered_set>

CDirRefTable::CDirRefTable(Entries entries)
    : m_entries(std::move(entries))
{
    std::erase_if(m_entries, [](const auto& entry) { return entry.IsEmpty(); });
}

DirEntryRefCountPtr CDirRefTable::GetAt(int index) const
{
    return index >= 0 && index < GetCount() ? (*this)[index] : DirEntryRefCountPtr();
}

void CDirRefTable::Add(DirEntryRefCountPtr entry)
{
    if (entry)
        m_entries.push_back(std::move(entry));
}

void CDirRefTable::AppendTable(const CDirRefTable& other)
{
    m_entries.reserve(m_entries.size() + other.m_entries.size()); // also when it is this table
    for (size_t i = 0, count = other.m_entries.size(); i < count; ++i)
        m_entries.push_back(other.m_entries[i]);
}

void CDirRefTable::InsertAt(int index, DirEntryRefCountPtr entry)
{
    if (entry && index >= 0 && index <= GetCount())
        m_entries.insert(m_entries.begin() + index, std::move(entry));
}

void CDirRefTable::SetAt(int index, DirEntryRefCountPtr entry)
{
    if (entry && index >= 0 && index < GetCount())
        m_entries[static_cast<size_t>(index)] = std::move(entry);
}

void CDirRefTable::RemoveAt(int index)
{
    if (index >= 0 && index < GetCount())
        m_entries.erase(m_entries.begin() + index);
}

void CDirRefTable::RemoveEntries(const CDirRefTable& others)
{
    const std::unordered_set<DirEntryRefCountPtr> gone(others.begin(), others.end());
    if (!gone.empty())
        std::erase_if(m_entries, [&](const auto& entry) { return gone.contains(entry); });
}

void CDirRefTable::Move(int from, int to)
{
    if (std::min(from, to) < 0 || std::max(from, to) >= GetCount())
        return;
    const auto first = m_entries.begin();
    if (from < to)
        std::rotate(first + from, first + from + 1, first + to + 1);
    else
        std::rotate(first + to, first + from, first + from + 1);
}

int CDirRefTable::Find(const DirEntryRefCountPtr& entry) const
{
    const auto found = std::find(m_entries.begin(), m_entries.end(), entry);
    return entry && found != m_entries.end() ? static_cast<int>(found - m_entries.begin()) : -1;
}

void CDirRefTable::IntersectWith(const CDirRefTable& other)
{
    const std::unordered_set<DirEntryRefCountPtr> kept(other.begin(), other.end());
    std::erase_if(m_entries, [&](const auto& entry) { return !kept.contains(entry); });
}

CDirRefTable CDirRefTable::MergeNew(const CDirRefTable& other)
{
    std::unordered_set<DirEntryRefCountPtr> known(m_entries.begin(), m_entries.end());
    CDirRefTable added;
    for (const DirEntryRefCountPtr& entry : other)
        if (known.insert(entry).second)
            added.Add(entry);
    AppendTable(added);
    return added;
}

CDirRefTable CDirRefTable::Filter(const std::function<bool(const IDirEntry&)>& passes) const
{
    std::vector<char> kept(m_entries.size()); // not bool: neighbours are written at the same time
    (void)orv::ParallelRows(GetCount(), 50, [&](int first, int end) {
        for (int i = first; i < end; ++i)
            kept[static_cast<size_t>(i)] = passes(*(*this)[i]);
    });

    CDirRefTable filtered;
    filtered.m_entries.reserve(static_cast<size_t>(std::count(kept.begin(), kept.end(), 1)));
    for (size_t i = 0; i < kept.size(); ++i)
        if (kept[i])
            filtered.m_entries.push_back(m_entries[i]);
    return filtered;
}
