// CDirRefTable: a listing. Folders, queries, selections and drag data are all tables of entry handles.
//
// A value without a lock: one thread at a time, or its owner's lock. Handles taken out of it are good anywhere.
// Copies share their handles until one is changed, and a large table is let go on another thread: a window may hand a
// million entries on, or drop them, as if they were one.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

#include <functional>
#include <memory>
#include <stop_token>
#include <vector>

struct ListingSort {
    int field = 4; // metadata field: 4 is the name, 7 to 14 come from the file, the others from the catalog
    bool descending = false;
    bool foldersFirst = true;
    bool archivesFirst = false; // behind the folders, before all other files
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
    static constexpr int MostReleasedAtOnce = 5000;

    CDirRefTable() = default;
    explicit CDirRefTable(Entries entries);

    [[nodiscard]] int GetCount() const { return static_cast<int>(Read().size()); }
    [[nodiscard]] bool IsEmpty() const { return Read().empty(); }
    [[nodiscard]] DirEntryRefCountPtr GetAt(int index) const; // empty outside the table
    [[nodiscard]] const DirEntryRefCountPtr& operator[](int index) const { return Read()[static_cast<size_t>(index)]; }
    [[nodiscard]] Entries::const_iterator begin() const { return Read().begin(); }
    [[nodiscard]] Entries::const_iterator end() const { return Read().end(); }

    void Reserve(int count) { Edit().reserve(static_cast<size_t>(count)); }
    void Add(DirEntryRefCountPtr entry); // empty handles are left out
    void AppendTable(const CDirRefTable& other);
    void InsertAt(int index, DirEntryRefCountPtr entry);
    void SetAt(int index, DirEntryRefCountPtr entry);
    void RemoveAt(int index); // nothing outside the table
    void RemoveEntries(const CDirRefTable& others);
    void RemoveIf(const std::function<bool(const DirEntryRefCountPtr&)>& goes); // may ask twice
    void Move(int from, int to);                                                // `to` is its index afterwards
    void RemoveAll() { m_pShared.reset(); }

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
    struct Shared {
        ~Shared();
        Entries entries;
    };
    [[nodiscard]] const Entries& Read() const { return m_pShared ? m_pShared->entries : s_none; }
    Entries& Edit(); // its own from now on

    static inline constinit const Entries s_none;
    std::shared_ptr<Shared> m_pShared;
};
