// CFilteredDirRefTable: a listing that knows which criteria all its entries meet, and tests only what it doesn't know.
//
//     CFilteredDirRefTable pictures(FilterImage | FilterKnownFormat, FilterBy::Extension);
//     pictures.AddTable(listing);
//     pictures.Refine(FilterWritable | FilterSinglePage, FilterBy::Extension);
//
// A value like CDirRefTable. Testing may open files: not on the window's thread, unless it goes by extensions.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

enum FilterCriterion : uint32_t {
    FilterImage = 1,
    FilterNoMedia = 2,
    FilterWritable = 4,
    FilterKnownFormat = 8,
    FilterNotLayered = 16,
    FilterNotInArchive = 32,
    FilterSinglePage = 64,
    FilterReadableLayers = 128, // a layered document only when it can be opened
    FilterNoDocument = 256,
};

// Extension: files that no scan has read aren't opened.
enum class FilterBy { Contents, Extension };

class CFilteredDirRefTable {
public:
    // Has the last word on each entry that is tested. Comes on several threads at once.
    using Callback = std::function<bool(const IDirEntry& entry, bool passes)>;

    explicit CFilteredDirRefTable(uint32_t mask = 0, FilterBy by = FilterBy::Contents, Callback callback = {});

    [[nodiscard]] const CDirRefTable& GetTable() const { return m_table; }
    [[nodiscard]] uint32_t GetMask() const { return m_mask; }
    void SetTable(CDirRefTable table) { m_table = std::move(table); } // whose entries are trusted to meet the mask

    // What is taken untested makes the table forget the criteria that it isn't known to meet.
    enum class Test { Yes, No };
    bool AddEntry(const DirEntryRefCountPtr& entry, Test test = Test::Yes); // false: it didn't pass
    bool InsertAt(int index, const DirEntryRefCountPtr& entry, Test test = Test::Yes);
    void AddTable(const CDirRefTable& table, Test test = Test::Yes);
    void Merge(const CFilteredDirRefTable& other, Test test = Test::Yes);

    // These answer how many didn't pass.
    int FilterInto(CDirRefTable& destination, uint32_t mask, FilterBy by) const;
    int Refine(uint32_t mask, FilterBy by);

    void RemoveAt(int index) { m_table.RemoveAt(index); }
    void RemoveAll() { m_table.RemoveAll(); }
    bool SortEntries(const ListingSort& sort) { return m_table.SortEntries(sort); }

    [[nodiscard]] static bool MatchesMask(
        const IDirEntry& entry, uint32_t mask, FilterBy by, const Callback& callback = {});
    [[nodiscard]] static uint32_t NewCriteriaBits(uint32_t oldMask, FilterBy oldBy, uint32_t mask, FilterBy by);

private:
    [[nodiscard]] CDirRefTable FilterTable(const CDirRefTable& source, uint32_t mask, FilterBy by) const;

    CDirRefTable m_table;
    uint32_t m_mask;
    FilterBy m_by;
    Callback m_callback;
};
