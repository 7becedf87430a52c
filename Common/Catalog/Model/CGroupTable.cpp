#include "Common/Catalog/Model/CGroupTable.h"

#include "Common/Metadata/Fields.h"
#include "Common/Threads/ReleaseLater.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QSet>

bool IsViewable(const IDirEntry& entry)
{
    return !entry.IsFolder() && (entry.IsImage() || entry.IsMedia());
}

CGroupTable::CGroupTable(int field, DateGrouping level, bool descending)
    : m_field(field)
    , m_level(level)
    , m_descending(descending)
{
}

CGroupTable::CGroupTable(const CGroupTable& other)
{
    *this = other;
}

CGroupTable& CGroupTable::operator=(const CGroupTable& other)
{
    if (this == &other)
        return *this;
    const std::scoped_lock lock(m_lock, other.m_lock);
    m_groups = other.m_groups;
    m_derived = other.m_derived;
    m_field = other.m_field;
    m_level = other.m_level;
    m_descending = other.m_descending;
    return *this;
}

CGroupTable::~CGroupTable()
{
    if (GetEntryCount() > CDirRefTable::MostReleasedAtOnce) // perhaps in many small groups
        orv::ReleaseLater(std::make_shared<std::vector<CGroup>>(std::move(m_groups)));
}

std::unique_lock<std::recursive_mutex> CGroupTable::LockToChange()
{
    std::unique_lock lock(m_lock);
    m_derived = {};
    return lock;
}

CGroup& CGroupTable::FindOrAddGroup(CGroup key)
{
    const auto place = std::lower_bound(
        m_groups.begin(), m_groups.end(), key, [](const CGroup& a, const CGroup& b) { return a.IsBefore(b); });
    for (auto group = place; group != m_groups.end() && !key.IsBefore(*group); ++group)
        if (group->IsSameGroup(key))
            return *group;
    return *m_groups.insert(place, std::move(key));
}

void CGroupTable::AddToGroups(const DirEntryRefCountPtr& entry)
{
    const auto add = [&](const QString& name, GroupRank rank, uint64_t value = 0) {
        FindOrAddGroup({name, rank, m_field, m_descending, value}).Entries().Add(entry);
    };
    if (!IsGrouped())
        return add({}, GroupRank::Everything);

    if (m_field == MDSF_DB_KEYWORDS) {
        const auto keywords = CMetadataGrouper::GetGroupValues(*entry);
        if (!keywords)
            return add(orv::Str(18246, "Folders"), GroupRank::Folders);
        if (keywords->isEmpty())
            return add(CMetadataGrouper::GetNoValueGroupName(m_field), GroupRank::NoValue);
        for (const QString& keyword : *keywords)
            add(keyword, GroupRank::Value);
        return;
    }

    const auto label = CMetadataGrouper::GetGroupLabel(*entry, m_field, m_level);
    if (!label)
        add(orv::Str(18246, "Folders"), GroupRank::Folders);
    else if (label->name.isEmpty())
        add(CMetadataGrouper::GetNoValueGroupName(m_field), GroupRank::NoValue);
    else
        add(label->name, GroupRank::Value, label->key);
}

void CGroupTable::AddEntry(const DirEntryRefCountPtr& entry)
{
    const auto lock = LockToChange();
    if (entry)
        AddToGroups(entry);
}

void CGroupTable::AddEntries(const CDirRefTable& entries)
{
    const auto lock = LockToChange();
    if (!IsGrouped()) {
        FindOrAddGroup({{}, GroupRank::Everything, m_field, m_descending, 0}).Entries().AppendTable(entries);
        return;
    }
    for (const DirEntryRefCountPtr& entry : entries)
        AddToGroups(entry);
}

void CGroupTable::AddEntriesToRestGroup(const CDirRefTable& entries)
{
    const auto lock = LockToChange();
    if (entries.IsEmpty())
        return;
    CGroup key = IsGrouped() ? CGroup(orv::Str(18294, "Other files"), GroupRank::NoValue, m_field, m_descending, 0)
                             : CGroup({}, GroupRank::Everything, m_field, m_descending, 0);
    FindOrAddGroup(std::move(key)).Entries().AppendTable(entries);
}

void CGroupTable::InsertEntryAt(int group, int index, const DirEntryRefCountPtr& entry)
{
    const auto lock = LockToChange();
    if (group >= 0 && group < GetGroupCount())
        m_groups[static_cast<size_t>(group)].Entries().InsertAt(index, entry);
    else
        AddEntry(entry);
}

void CGroupTable::RemoveEntries(const CDirRefTable& entries)
{
    const std::lock_guard lock(m_lock);
    QSet<const IDirEntry*> gone;
    for (const DirEntryRefCountPtr& entry : entries)
        gone.insert(entry.Get());
    const auto goes = [&](const DirEntryRefCountPtr& entry) { return gone.contains(entry.Get()); };
    const bool isAllViewable = m_derived.viewable && m_derived.viewable->GetCount() == GetEntryCount();
    m_derived = {};
    for (CGroup& group : m_groups)
        group.Entries().RemoveIf(goes);
    if (isAllViewable && !MayRepeatEntries())
        m_derived.viewable = GetAllEntries();
    std::erase_if(m_groups, [](const CGroup& group) { return group.GetEntries().IsEmpty(); });
}

void CGroupTable::RemoveEntryAt(int group, int index)
{
    const auto lock = LockToChange();
    if (group < 0 || group >= GetGroupCount())
        return;
    const auto place = m_groups.begin() + group;
    place->Entries().RemoveAt(index);
    if (place->GetEntries().IsEmpty())
        m_groups.erase(place);
}

bool CGroupTable::ReplaceEntry(const DirEntryRefCountPtr& entry, const DirEntryRefCountPtr& by)
{
    const auto lock = LockToChange();
    for (CGroup& group : m_groups)
        if (const int index = group.GetEntries().Find(entry); index >= 0) {
            group.Entries().SetAt(index, by);
            return true;
        }
    return false;
}

void CGroupTable::RemoveAll()
{
    const auto lock = LockToChange();
    m_groups.clear();
}

bool CGroupTable::MayRepeatEntries() const
{
    return m_field == MDSF_DB_KEYWORDS;
}

int CGroupTable::GetGroupCount() const
{
    const std::lock_guard lock(m_lock);
    return static_cast<int>(m_groups.size());
}

int CGroupTable::GetGroupEntryCount(int group, bool foldersToo) const
{
    const std::lock_guard lock(m_lock);
    return group >= 0 && group < GetGroupCount() ? m_groups[static_cast<size_t>(group)].GetFileCount(foldersToo) : 0;
}

int CGroupTable::GetEntryCount(bool foldersToo) const
{
    const std::lock_guard lock(m_lock);
    int count = 0;
    for (const CGroup& group : m_groups)
        count += group.GetFileCount(foldersToo);
    return count;
}

QString CGroupTable::GetGroupName(int group) const
{
    const std::lock_guard lock(m_lock);
    return group >= 0 && group < GetGroupCount() ? m_groups[static_cast<size_t>(group)].GetName() : QString();
}

GroupRank CGroupTable::GetGroupRank(int group) const
{
    const std::lock_guard lock(m_lock);
    return group >= 0 && group < GetGroupCount() ? m_groups[static_cast<size_t>(group)].GetRank()
                                                 : GroupRank::Everything;
}

DirEntryRefCountPtr CGroupTable::GetItem(int group, int index) const
{
    const std::lock_guard lock(m_lock);
    return group >= 0 && group < GetGroupCount() ? m_groups[static_cast<size_t>(group)].GetEntries().GetAt(index)
                                                 : DirEntryRefCountPtr();
}

bool CGroupTable::Contains(const DirEntryRefCountPtr& entry) const
{
    const std::lock_guard lock(m_lock);
    return std::any_of(
        m_groups.begin(), m_groups.end(), [&](const CGroup& group) { return group.GetEntries().Find(entry) >= 0; });
}

CDirRefTable CGroupTable::GetGroupEntries(int group) const
{
    const std::lock_guard lock(m_lock);
    return group >= 0 && group < GetGroupCount() ? m_groups[static_cast<size_t>(group)].GetEntries() : CDirRefTable();
}

CDirRefTable CGroupTable::GetPreviewEntries(int group) const
{
    CDirRefTable first;
    for (int i = 0; i < 4; ++i)
        first.Add(GetItem(group, i));
    return first;
}

CDirRefTable CGroupTable::GetAllEntries() const
{
    const std::lock_guard lock(m_lock);
    if (!m_derived.all) {
        m_derived.all.emplace();
        for (const CGroup& group : m_groups)
            m_derived.all->AppendTable(group.GetEntries());
    }
    return *m_derived.all;
}

CDirRefTable CGroupTable::GetUniqueEntries() const
{
    const std::lock_guard lock(m_lock);
    if (!MayRepeatEntries())
        return GetAllEntries();
    if (!m_derived.unique)
        m_derived.unique = CDirRefTable().MergeNew(GetAllEntries());
    return *m_derived.unique;
}

CDirRefTable CGroupTable::GetViewableEntries() const
{
    const std::lock_guard lock(m_lock);
    if (!m_derived.viewable)
        m_derived.viewable = GetUniqueEntries().Filter(IsViewable);
    return *m_derived.viewable;
}

int64_t CGroupTable::GetTotalSize() const
{
    int64_t size = 0;
    for (const DirEntryRefCountPtr& entry : GetAllEntries())
        size += entry->GetFileSize(LoadMode::Loaded).value_or(0);
    return size;
}

void CGroupTable::SetDescending(bool descending)
{
    const auto lock = LockToChange();
    m_descending = descending;
    for (CGroup& group : m_groups)
        group.SetDescending(descending);
    std::stable_sort(m_groups.begin(), m_groups.end(), [](const CGroup& a, const CGroup& b) { return a.IsBefore(b); });
}

bool CGroupTable::SortEntries(const ListingSort& sort, const std::stop_token& quit)
{
    const auto lock = LockToChange();
    return std::all_of(
        m_groups.begin(), m_groups.end(), [&](CGroup& group) { return group.Entries().SortEntries(sort, quit); });
}
