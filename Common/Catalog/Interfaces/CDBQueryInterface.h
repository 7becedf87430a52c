// CDBQueryInterface: questions about assets: lists, searches, dates and statistics.
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/CDBFolderRec.h"
#include "Common/Catalog/Records/CDBSearchCriteria.h"
#include "Common/Catalog/Records/ThumbnailRecords.h"

#include <atomic>
#include <map>
#include <set>
#include <unordered_map>

class CQueryResultQueue;
class CSearchResults;

struct CDBBasicFileStatistics {
    FileTime lastBackup{};
    uint32_t total = 0;
    uint32_t organized = 0; // rated, tagged, described or sorted into something
    uint32_t orphanFolders = 0;
    uint32_t orphanFiles = 0;
    uint32_t withThumbnail = 0;
    uint32_t localFolders = 0;
    uint32_t remoteFolders = 0;
    uint32_t removableFolders = 0;
    std::unordered_map<int64_t, uint32_t> byFileType;
    std::unordered_map<int64_t, uint32_t> byImageType;
    std::map<std::pair<int64_t, int32_t>, uint32_t> byDepth;          // image type, bits per pixel
    std::map<std::tuple<int64_t, int32_t, int32_t>, uint32_t> bySize; // image type, width, height
    std::map<QString, uint32_t> byCamera;
    std::map<int32_t, uint32_t> bySpeed;
};

class CDBQueryInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;

    CatalogResult GetAssetID(int64_t folderID, const QString& name, int64_t& assetID);
    CatalogResult GetAssetIDList(std::vector<CDBAssetIDRequest>& files, bool addMissing);
    CatalogResult GetAssetListByFolder(int64_t folderID, bool withFolders, CollectionClass<CDBAssetRec>& assets);

    // A search. The second form posts std::shared_ptr<CollectionClass<CDBAssetRec>> with up to 100 records each.
    CatalogResult GetAssetList(const CDBSearchCriteria& criteria, CollectionClass<CDBAssetRec>& assets);
    CatalogResult QueueAssetList(const CDBSearchCriteria& criteria, CQueryResultQueue& queue);
    CatalogResult GetAssetCount(const CDBSearchCriteria& criteria, int32_t& count); // without reading their records

    struct BrowseOptions {
        bool categoryLinks = false;
        bool keywordLinks = false;
        bool collectionLinks = false;
        bool addMissing = false;
    };
    // The records of a folder's files for a list. Of the metadata fields, the first eleven fill the browse members by
    // their place; the others only tell whether the asset has any value (HasFieldValues).
    CatalogResult GetBrowseInfo(std::vector<CDBAssetIDRequest>& files, const CDBIDVector& fieldIDs,
        const BrowseOptions& options, std::vector<CDBAssetBasicRec>& records);

    CatalogResult GetTaggedAssets(
        const CDBIDVector& fieldIDs, AssetField::Mask fields, CollectionClass<CDBAssetRec>& assets);
    CatalogResult GetQueuedAssets(AssetField::Mask fields, std::vector<CDBAssetRec>& assets);
    CatalogResult GetMarkedAssets(int64_t folderID, bool withSubfolders, CollectionClass<CDBAssetRec>& assets);
    CatalogResult GetImageCount(uint32_t& count);
    CatalogResult GetReScanVector(CDBIDVector& assetIDs); // merged in over this connection; each is handed out once

    // For each asset whether it is in one of these. `flags` are those of a search.
    CatalogResult AreAssetsInCategories(
        const CDBIDVector& assetIDs, const CDBIDVector& categoryIDs, uint32_t flags, std::vector<bool>& answers);
    CatalogResult AreAssetsInKeywords(
        const CDBIDVector& assetIDs, const CDBIDVector& keywordIDs, uint32_t flags, std::vector<bool>& answers);
    CatalogResult AreAssetsInPersons(
        const CDBIDVector& assetIDs, const CDBIDVector& personIDs, uint32_t flags, std::vector<bool>& answers);

    struct WordQuery {
        QString text; // words joined by blanks or + (and), | (or), - (and not)
        bool fileNames = false;
        bool categoryNames = false;
        bool folderNames = false;
        bool personNames = false;
        uint32_t personLinks = 0;              // SearchFlag::ConfirmedLinks and SuggestedLinks
        std::shared_ptr<CDBIDSet> onlyThese{}; // null: the whole catalog
        CDBIDVector fieldIDs{};
        AssetField::Mask fields = AssetField::ForList;
    };
    // The same question to a name alone, for files that the catalog doesn't know.
    [[nodiscard]] static bool FitsWords(const QString& name, const QString& words);
    CatalogResult FullTextSearch(const WordQuery& query, CollectionClass<CDBAssetRec>& assets);
    CatalogResult QueueFullTextSearch(const WordQuery& query, CQueryResultQueue& queue);

    CatalogResult GetAutoCategoryItems(
        int64_t fieldID, QStringList& values); // each value that the field takes; fractions as "28/10"
    CatalogResult GetFolderListContainingAssetTypes(
        const CDBIDSet& assetTypeIDs, bool withoutOrphans, CollectionClass<CDBFolderRec>& folders);
    CatalogResult GetPhotoDiscVersion(const QString& folder, int32_t& version);

    // Dates. An empty `from` or `to` is open.
    CatalogResult GetDateCount(const CDBDateFilter& filter, FileTime from, FileTime to, DateUnit unit,
        bool withoutOrphans, CDBDateCounts& counts);
    CatalogResult GetDateRange(
        const CDBDateFilter& filter, FileTime from, FileTime to, FileTime& first, FileTime& last);
    CatalogResult GetNextDate(const CDBDateFilter& filter, FileTime date, FileTime& next);
    CatalogResult GetPreviousDate(const CDBDateFilter& filter, FileTime date, FileTime& previous);
    CatalogResult GetAssetsOnDate(const CDBDateFilter& filter, FileTime day, CDBIDVector& assetIDs);

    // `cancel` may be set by another thread; the answer is Cancelled then.
    CatalogResult GetBasicFileStatistics(
        bool withoutOrphans, const std::shared_ptr<std::atomic<bool>>& cancel, CDBBasicFileStatistics& statistics);

private:
    CatalogResult FindOrAdd(CDBAssetIDRequest& file, bool addMissing);
    CatalogResult TestAssets(
        const CDBIDVector& assetIDs, const CDBSearchCriteria& criteria, std::vector<bool>& answers);
    CatalogResult FindWord(const QString& word, const WordQuery& query, CDBIDVector& matches);
    CatalogResult FindWords(const WordQuery& query, CDBIDVector& found);
    CatalogResult DeliverAssets(const CDBIDVector& assetIDs, CSearchResults& results);
};
