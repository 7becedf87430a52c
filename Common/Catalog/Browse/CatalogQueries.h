// Asks the catalog for pictures and turns its records into entries.
#pragma once

#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Catalog/Records/CatalogResult.h"

class CDatabaseAccess;
struct CDBAssetRec;

// The entries come in pieces while the search goes on; false stops it. Done, Cancelled, or why it failed.
using TakeFound = std::function<bool(const CDirRefTable& found)>;
CatalogResult RunCatalogQuery(
    CDataManager& dataManager, const CatalogQuery& query, const ViewDataRequest& view, const TakeFound& take);
// How many there would be, for a query without a text and with one collection at most. Nothing when that isn't known.
[[nodiscard]] std::optional<int> CountCatalogQuery(CDataManager& dataManager, const CatalogQuery& query);
// Of files whose names fit the query's text, those that belong to its results beside what the catalog has `found`.
// A file that the catalog knows may have an unwanted word in its caption.
[[nodiscard]] CDirRefTable KeepWhatCatalogAllows(
    CDataManager& dataManager, const CatalogQuery& query, CDirRefTable named, const CDirRefTable& found);

// Where a person has put the pictures of a category or collection, by their ids. Nothing when it can't be read.
[[nodiscard]] std::optional<std::unordered_map<int64_t, int>> ReadPlaces(
    const CDatabaseAccess& database, ListingSort::Manual of, int64_t id);

// Turns records into entries. One for each request: it remembers the folders that it met.
class CRecordEntries {
public:
    explicit CRecordEntries(CDataManager& dataManager)
        : m_dataManager(dataManager)
    {
    }
    // Pictures on volumes that aren't mounted lie below the offline container.
    DirEntryRefCountPtr GetEntry(const CDBAssetRec& record);

private:
    DirEntryRefCountPtr GetFolder(const CDBAssetRec& record);

    CDataManager& m_dataManager;
    std::unordered_map<int64_t, DirEntryRefCountPtr> m_folders; // by their ids
};
