// CDirRefTable: a listing. Folders, queries, selections and drag data are all tables of entry handles.
//
// A value without a lock: one thread at a time, or its owner's lock. Handles taken out of it are good anywhere.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

#include <functional>
#include <stop_token>
#include <vector>

struct ListingSort {
    int field = 4; // metadata field: 4 is the name, 7 to 14 come from the file, the others from the catalog
    bool descending = false;
    bool foldersFirst = true;
    enum class Manual {
        None,
        Folder,
        Category,
        Collection
    } manual
        = Manual::None; // places that a person chose come first
};

class CDirRefTable {
public:
    using Entries = std::vector<DirEntryRefCountPtr>;

    CDirRefTable() = default;
    explicit CDirRefTable(Entries entries);

    [[nodiscard]] int GetCount() const { return static_cast<int>(m_entries.size()); }
    [[nodiscard]] bool IsEmpty() const { return m_entries.empty(); }
    [[nodiscard]] DirEntryRefCountPtr GetAt(int index) const; // empty outside the table
    [[nodiscard]] const DirEntryRefCountPtr& operator[](int index) const
    {
        return m_entries[static_cast<size_t>(index)];
    }
    [[nodiscard]] Entries::const_iterator begin() const { return m_entries.begin(); }
    [[nodiscard]] Entries::const_iterator end() const { return m_entries.end(); }

    void Reserve(int count) { m_entries.reserve(static_cast<size_t>(count)); }
    void Add(DirEntryRefCountPtr entry); // empty handles are left out
    void AppendTable(const CDirRefTable& other);
    void InsertAt(int index, DirEntryRefCountPtr entry);
    void SetAt(int index, DirEntryRefCountPtr entry);
    void RemoveAt(int index); // nothing outside the table
    void RemoveEntries(const CDirRefTable& others);
    void Move(int from, int to); // `to` is its index afterwards
    void RemoveAll() { m_entries.clear(); }

    [[nodiscard]] int Find(const DirEntryRefCountPtr& entry) const; // -1 when it isn't here
    void IntersectWith(const CDirRefTable& other);
    CDirRefTable MergeNew(const CDirRefTable& other); // appends what is missing here and answers it

    // The entries that pass, in the same order. Of a large table many are tested at the same time, on any thread.
    [[nodiscard]] CDirRefTable Filter(const std::function<bool(const IDirEntry&)>& passes) const;

    // Stable. Fields of the catalog must be loaded (LoadRecords); a field that isn't counts as empty.
    // False when the token asked to stop: the order is then the old one.
    bool SortEntries(const ListingSort& sort, const std::stop_token& quit = {});
    void SortByPath();

    // Fills the catalog records of all entries with few requests. The mask is that of CDBAssetRec.
    bool LoadRecords(CDataManager& dataManager, uint64_t fields, const std::vector<int64_t>& fieldIds = {});

private:
    Entries m_entries;
};
