#include "Common/Catalog/Folders/CDirRefTable.h"

#include "Common/Threads/Parallel.h"
#include "Common/Threads/ReleaseLater.h"

#include <QSet>

namespace {

// Entries lie all over the memory, and counting a handle would wait for each one.
void CopyHandles(const CDirRefTable::Entries& from, CDirRefTable::Entries& to)
{
    constexpr size_t ahead = 16;
    for (size_t i = 0; i < from.size(); ++i) {
        if (i + ahead < from.size())
            __builtin_prefetch(from[i + ahead].Get(), 1);
        to.push_back(from[i]);
    }
}

QSet<const IDirEntry*> ToSet(const CDirRefTable& entries)
{
    QSet<const IDirEntry*> set;
    set.reserve(entries.GetCount());
    for (const DirEntryRefCountPtr& entry : entries)
        set.insert(entry.Get());
    return set;
}

auto IsAmong(const CDirRefTable& entries)
{
    return [set = ToSet(entries)](const DirEntryRefCountPtr& entry) { return set.contains(entry.Get()); };
}

} // namespace

CDirRefTable::Shared::~Shared()
{
    if (entries.size() > MostReleasedAtOnce)
        orv::ReleaseLater(std::make_shared<Entries>(std::move(entries)));
}

CDirRefTable::CDirRefTable(Entries entries)
{
    std::erase_if(entries, [](const auto& entry) { return entry.IsEmpty(); });
    Edit() = std::move(entries);
}

CDirRefTable::Entries& CDirRefTable::Edit()
{
    if (m_pShared.use_count() == 1) {
        std::atomic_thread_fence(std::memory_order_acquire); // another thread may have read them until just now
        return m_pShared->entries;
    }
    auto own = std::make_shared<Shared>();
    own->entries.reserve(Read().size());
    CopyHandles(Read(), own->entries);
    m_pShared = std::move(own);
    return m_pShared->entries;
}

DirEntryRefCountPtr CDirRefTable::GetAt(int index) const
{
    return index >= 0 && index < GetCount() ? (*this)[index] : DirEntryRefCountPtr();
}

void CDirRefTable::Add(DirEntryRefCountPtr entry)
{
    if (entry)
        Edit().push_back(std::move(entry));
}

void CDirRefTable::AppendTable(const CDirRefTable& other)
{
    const CDirRefTable added = other; // it may be this table
    if (Read().capacity() == 0)
        *this = added;
    else if (!added.IsEmpty())
        CopyHandles(added.Read(), Edit());
}

void CDirRefTable::InsertAt(int index, DirEntryRefCountPtr entry)
{
    if (!entry || index < 0 || index > GetCount())
        return;
    Entries& entries = Edit();
    entries.insert(entries.begin() + index, std::move(entry));
}

void CDirRefTable::SetAt(int index, DirEntryRefCountPtr entry)
{
    if (entry && index >= 0 && index < GetCount())
        Edit()[static_cast<size_t>(index)] = std::move(entry);
}

void CDirRefTable::RemoveAt(int index)
{
    if (index < 0 || index >= GetCount())
        return;
    Entries& entries = Edit();
    entries.erase(entries.begin() + index);
}

void CDirRefTable::RemoveIf(const std::function<bool(const DirEntryRefCountPtr&)>& goes)
{
    if (std::any_of(begin(), end(), goes))
        std::erase_if(Edit(), goes);
}

void CDirRefTable::RemoveEntries(const CDirRefTable& others)
{
    if (others.GetCount() > GetCount()) { // the set is made of the smaller one
        CDirRefTable common = *this;
        common.IntersectWith(others);
        RemoveIf(IsAmong(common));
    } else if (!others.IsEmpty()) {
        RemoveIf(IsAmong(others));
    }
}

void CDirRefTable::Move(int from, int to)
{
    if (std::min(from, to) < 0 || std::max(from, to) >= GetCount())
        return;
    const auto first = Edit().begin();
    if (from < to)
        std::rotate(first + from, first + from + 1, first + to + 1);
    else
        std::rotate(first + to, first + from, first + from + 1);
}

int CDirRefTable::Find(const DirEntryRefCountPtr& entry) const
{
    const auto found = std::find(begin(), end(), entry);
    return entry && found != end() ? static_cast<int>(found - begin()) : -1;
}

void CDirRefTable::IntersectWith(const CDirRefTable& other)
{
    QSet<const IDirEntry*> missing = ToSet(*this); // mostly the smaller one
    for (auto entry = other.begin(); entry != other.end() && !missing.isEmpty(); ++entry)
        missing.remove(entry->Get());
    RemoveIf([&](const auto& entry) { return missing.contains(entry.Get()); });
}

CDirRefTable CDirRefTable::MergeNew(const CDirRefTable& other)
{
    // What comes in the order of this table needn't be looked up: mostly one is the other with a few more.
    QSet<const IDirEntry*> missing;
    auto next = begin();
    for (const DirEntryRefCountPtr& entry : other)
        if (next != end() && *next == entry)
            ++next;
        else
            missing.insert(entry.Get());
    for (auto entry = begin(); entry != end() && !missing.isEmpty(); ++entry)
        missing.remove(entry->Get());

    CDirRefTable added;
    for (auto entry = other.begin(); entry != other.end() && !missing.isEmpty(); ++entry)
        if (missing.remove(entry->Get()))
            added.Add(*entry);
    AppendTable(added);
    return added;
}

CDirRefTable CDirRefTable::Filter(const std::function<bool(const IDirEntry&)>& passes) const
{
    std::vector<char> kept(Read().size()); // not bool: neighbours are written at the same time
    (void)orv::ParallelRows(GetCount(), 50, [&](int first, int end) {
        for (int i = first; i < end; ++i)
            kept[static_cast<size_t>(i)] = passes(*(*this)[i]);
    });

    const int count = static_cast<int>(std::count(kept.begin(), kept.end(), 1));
    if (count == GetCount())
        return *this;
    Entries filtered;
    filtered.reserve(static_cast<size_t>(count));
    for (size_t i = 0; i < kept.size(); ++i)
        if (kept[i])
            filtered.push_back(Read()[i]);
    return CDirRefTable(std::move(filtered));
}
