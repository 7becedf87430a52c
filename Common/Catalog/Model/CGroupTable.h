// CGroupTable: a listing in groups, as the file list shows it.
//
// Several threads may use it: the browse fills it while the window reads. Groups that lose their last entry go.
#pragma once

#include "Common/Catalog/Model/CGroup.h"
#include "Common/Catalog/Model/CMetadataGrouper.h"

#include <mutex>
#include <optional>

[[nodiscard]] bool IsViewable(const IDirEntry& entry); // a picture, film or sound

class CGroupTable {
public:
    explicit CGroupTable(
        int field = -1, DateGrouping level = DateGrouping::None, bool descending = false); // -1: one group
    CGroupTable(const CGroupTable& other);
    CGroupTable& operator=(const CGroupTable& other);
    ~CGroupTable();

    void AddEntry(const DirEntryRefCountPtr& entry);
    void AddEntries(const CDirRefTable& entries);
    void AddEntriesToRestGroup(const CDirRefTable& entries); // without asking for their values
    void InsertEntryAt(int group, int index, const DirEntryRefCountPtr& entry);
    void RemoveEntries(const CDirRefTable& entries);
    void RemoveEntryAt(int group, int index);
    bool ReplaceEntry(const DirEntryRefCountPtr& entry, const DirEntryRefCountPtr& by);
    void RemoveAll();

    [[nodiscard]] bool IsGrouped() const { return m_field != -1; }
    [[nodiscard]] bool MayRepeatEntries() const; // in several groups
    [[nodiscard]] int GetGroupCount() const;
    [[nodiscard]] int GetGroupEntryCount(int group, bool foldersToo = true) const;
    [[nodiscard]] int GetEntryCount(bool foldersToo = true) const; // an entry with three keywords counts three times
    [[nodiscard]] QString GetGroupName(int group) const;
    [[nodiscard]] GroupRank GetGroupRank(int group) const;
    [[nodiscard]] DirEntryRefCountPtr GetItem(int group, int index) const;
    [[nodiscard]] bool Contains(const DirEntryRefCountPtr& entry) const;
    [[nodiscard]] CDirRefTable GetGroupEntries(int group) const;
    [[nodiscard]] CDirRefTable GetPreviewEntries(int group) const; // at most 4
    // These are kept until the table changes: the worker that has filled it asks first, and the window needn't wait.
    [[nodiscard]] CDirRefTable GetAllEntries() const;
    [[nodiscard]] CDirRefTable GetUniqueEntries() const;
    [[nodiscard]] CDirRefTable GetViewableEntries() const; // each once
    [[nodiscard]] int64_t GetTotalSize() const;            // of the sizes that are known

    void SetDescending(bool descending);
    bool SortEntries(const ListingSort& sort, const std::stop_token& quit = {});

private:
    [[nodiscard]] std::unique_lock<std::recursive_mutex> LockToChange();
    CGroup& FindOrAddGroup(CGroup key);
    void AddToGroups(const DirEntryRefCountPtr& entry);

    mutable std::recursive_mutex m_lock; // guards the rest
    std::vector<CGroup> m_groups;        // in order
    struct Derived {
        std::optional<CDirRefTable> all, unique, viewable;
    };
    mutable Derived m_derived;
    int m_field;
    DateGrouping m_level;
    bool m_descending;
};
