// CDBAssetTable: the cataloged files, one row each, with the sub-tables that hold more of their metadata.
//
// Its sources are sorted by topic: CDBAssetTable.cpp the tables and their columns, AssetRecords.cpp single assets,
// AssetLists.cpp lists, AssetDates.cpp the calendar, Exchange/MergeAssets.cpp those of another catalog.
#pragma once

#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/Catalog/Records/CollectionClass.h"
#include "Common/Catalog/Records/ThumbnailRecords.h"
#include "Common/Catalog/Tables/Assets/CDBFieldValueTable.h"

#include <functional>
#include <map>
#include <set>

class CDBAssetTable : public CDBFieldValueTable {
public:
    explicit CDBAssetTable(CDBConnectionCore& core);

    // Together with the sub-tables. CreateTable also lists the default fields in FieldSetField.
    CatalogResult CreateTable() override;
    CatalogResult OpenTable() override;
    CatalogResult CloseTable() override;
    CatalogResult StartOptimization(bool lock) override;
    void EndOptimization() override;
    CatalogResult PackTable(int pass = 0, CDBProgress* progress = nullptr) override;
    CatalogResult CompressMemo(int pass = 0, CDBProgress* progress = nullptr) override;
    CatalogResult ReindexTable(int pass = 0, CDBProgress* progress = nullptr) override;

    // Columns of further fields; the table must be held alone.
    CatalogResult AddFieldColumns(const std::vector<CDBFieldSetFieldRec>& fields);
    CatalogResult RemoveFieldColumns(const std::vector<CDBFieldSetFieldRec>& fields);
    [[nodiscard]] static bool IsFixedColumn(const CDBFieldSetFieldRec& field); // every asset table has it
    [[nodiscard]] CDBSubTableBase* GetSubTable(int64_t tableID) const;         // null: no such table
    [[nodiscard]] const auto& SubTables() const { return m_subTables; }        // by id

    // Single assets. Adding answers AlreadyExists when the folder has the name; `record` then gets the present id.
    CatalogResult AddRecord(CDBAssetRec& record);
    // The same in two steps: the rows of many, then what they have beside these, in few changes of the tables.
    CatalogResult AddRecordAlone(CDBAssetRec& record);
    CatalogResult CompleteAdded(const std::vector<CDBAssetRec*>& records);
    CatalogResult AddRecordDirect(CDBAssetRec& record); // with its id, without any look
    CatalogResult EditRecord(CDBAssetRec& record);      // RecordChanged when somebody wrote the row since it was read
    CatalogResult UpdateRecord(CDBAssetRec& record, bool replaceMetadata); // found by id, else by folder and name
    CatalogResult SetAssetFolder(int64_t assetID, int64_t folderID);
    CatalogResult MoveRecord(CDBAssetRec& record); // EditRecord, unless another asset has the folder and name
    CatalogResult DeleteAsset(int64_t assetID);    // with its texts' words, sub-tables and activities
    CatalogResult DeleteReplaced(int64_t assetID, int64_t byID); // its row alone; NotFound when the other one is gone
    CatalogResult SetFaceEmbedPending(const CDBIDVector& assetIDs, TriState value);
    CatalogResult ClearFaceEmbedPending();         // of all assets
    CatalogResult ResetFaceScanState();            // all will be searched for faces again
    CatalogResult ResetRipInfo(uint32_t& changed); // none counts as developed from its camera file any more

    CatalogResult GetAssetInfo(
        int64_t assetID, AssetField::Mask fields, const CDBIDVector& fieldIDs, CDBAssetRec& record);
    CatalogResult GetDeletedAsset(int64_t assetID, AssetField::Mask fields, CDBAssetRec& record); // until it is packed
    CatalogResult GetAssetFolderID(int64_t assetID, int64_t& folderID);
    CatalogResult GetShownFolderID(int64_t assetID, int64_t& folderID); // 0: no search shows it, as it has no file here
    CatalogResult FindAssetByFolderAndName(int64_t folderID, const QString& name, int64_t& assetID); // NotFound

    // The current row: of a visit, or the one that was selected.
    CatalogResult Select(int64_t assetID) { return SeekID(assetID); }
    [[nodiscard]] int64_t CurrentAssetID() { return CurrentID(); }
    [[nodiscard]] bool IsFolderItem() { return Get<int64_t>("FILE_TP_ID") == FolderItemType; }
    [[nodiscard]] bool IsOnline() const { return m_online->asInt() == 1 || m_remote->asInt() == 1; } // no file here

    void ReadAssetFields(CDBAssetRec& record, AssetField::Mask fields);
    CatalogResult ReadFieldValues(CDBFieldValueRecMap& values, const CDBIDVector& fieldIDs, int64_t assetID);
    [[nodiscard]] int64_t CurrentFolderID() { return m_folderID->asLong(); }
    [[nodiscard]] QString CurrentName() { return ReadText(*m_name); }
    [[nodiscard]] QString GetText(const CDBFieldSetFieldRec& field, int64_t assetID); // also from a sub-table

    // Lists of files name up to eleven fields by their place; 0 leaves one out. BadArgument for unsuitable ones.
    CatalogResult GetBrowseColumns(const CDBIDVector& fieldIDs, std::vector<std::string>& columns);
    CatalogResult GetBrowseInfo(int64_t assetID, const std::vector<std::string>& columns, CDBAssetBasicRec& record);
    [[nodiscard]] bool HasFieldValue(const CDBFieldSetFieldRec& field);

    // Lists. `visit` is called with the row as the current one and must not move the table; what isn't Success ends it.
    using Visitor = std::function<CatalogResult()>;
    CatalogResult VisitLive(const Visitor& visit) { return VisitAll("ID_ND_TAG", visit); }
    CatalogResult VisitByFolder(const Visitor& visit) { return VisitAll("F_ID_TAG", visit); }
    CatalogResult VisitFolder(int64_t folderID, const Visitor& visit);
    CatalogResult VisitFileType(int64_t fileTypeID, const Visitor& visit);
    CatalogResult VisitTagged(const Visitor& visit);
    CatalogResult VisitModifiedAt(FileTime time, const Visitor& visit);
    CatalogResult VisitBornAt(FileTime time, const Visitor& visit);
    CatalogResult VisitTakenAt(FileTime time, const Visitor& visit);
    CatalogResult VisitQueued(const Visitor& visit);
    CatalogResult VisitOfflineEdits(bool pending, const Visitor& visit);
    CatalogResult VisitNames(const QString& beginning, const Visitor& visit);
    // Only these assets in these folders, in the order of their ids. The filter may name columns of the sub-tables.
    CatalogResult VisitFilter(const std::string& filter, const std::set<int64_t>& subTableIDs, xbase::IdSet& assetIDs,
        xbase::IdSet& folderIDs, const Visitor& visit);
    CatalogResult GetAssetIDsForEmbedPending(CDBIDVector& catalogData, CDBIDVector& faces, CDBIDVector& both);
    CatalogResult GetRatingStatusList(const CDBIDVector& assetIDs, std::map<int32_t, int32_t>& status);
    CatalogResult GetAutoCategoryItems(const CDBFieldSetFieldRec& field, QStringList& values);
    [[nodiscard]] bool IsFileTypeUsed(int64_t fileTypeID) { return HasLiveRow("FTYPID_TAG", fileTypeID); }
    [[nodiscard]] bool HasAssetsInFolder(int64_t folderID) { return HasLiveRow("F_ID_TAG", folderID); }
    // With everything in and below the folders whose items are among them
    CatalogResult ExpandAssetSelection(const CDBIDVector& assetIDs, CDBIDVector& expanded);
    CatalogResult UpdateFileAndImageTypes(const CDBUpdateFileAndImageTypeRec& changes);

    // Dates: assets that lists would show, by an indexed date column.
    struct DateQuery {
        std::string dateColumn{};
        std::string flagColumn{}; // empty: none; else assets with this flag are left out
        bool flagValue = false;
        bool allTypes = true;
        CDBIDSet fileTypeIDs{}; // when not all
        bool withoutOrphans = false;
    };
    CatalogResult GetAssetsOnDate(const DateQuery& query, FileTime day, CDBIDVector& assetIDs);
    CatalogResult GetDateCount(
        const DateQuery& query, FileTime from, FileTime to, DateUnit unit, CDBDateCounts& counts);
    CatalogResult GetDateRange(const DateQuery& query, FileTime from, FileTime to, FileTime& first, FileTime& last);
    CatalogResult GetNextDate(const DateQuery& query, FileTime date, FileTime& next);
    CatalogResult GetPreviousDate(const DateQuery& query, FileTime date, FileTime& previous);

    // Of pictures that come from a catalog that doesn't say: their file type has the same name. 0: none.
    [[nodiscard]] int64_t GetImageTypeOf(int64_t fileTypeID) const;
    [[nodiscard]] int64_t GetImageTypeList() const; // of the values of IMAGE_TYPE
    [[nodiscard]] CDBIDVector TakeReScanList();     // what merges with MergeFlag::ReScan have noted since the last call

private:
    CatalogResult GetIndexInfo(xbase::Tag4info& tags) override;
    [[nodiscard]] bool HasItsColumns() override;
    void BindFields() override;
    CatalogResult OpenSubTables();
    xbase::Field4info GetFieldColumns() override;
    CatalogResult ChangeAll(const std::string& filter, const std::function<void()>& change, uint32_t& changed);
    void ReadBrowseFields(CDBAssetBasicRec& record, const std::vector<std::string>& columns);

    void WriteAssetFields(const CDBAssetRec& record, AssetField::Mask fields);
    CatalogResult StoreFieldValues(CDBAssetRec& record); // in the sub-tables and the table of several values
    CatalogResult StoreFirstFieldValues(const std::vector<CDBAssetRec*>& records); // the same for new assets
    [[nodiscard]] QStringList GetWords(const CDBFieldValueBase& value);
    void WriteOwnFieldValues(const CDBAssetRec& record); // in the current row
    CatalogResult StoreWords(const CDBAssetRec& record, AssetField::Mask fields, bool replace);
    CatalogResult WriteChanges(CDBAssetRec& record, AssetField::Mask fields);
    CatalogResult MarkScanned(CDBAssetRec& record);
    void NotifyDates(AssetField::Mask fields);
    CatalogResult RemoveScannedMetadata(int64_t assetID);

    [[nodiscard]] bool IsShown(const DateQuery& query, xbase::Field4& dateField);

    [[nodiscard]] std::vector<Reference> GetReferences() const override;
    CatalogResult AcceptMergeRecord(CDBTableBase& source, uint32_t flags) override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
    CatalogResult MergeAddRecord(CDBTableBase& source, int64_t& id) override;
    CatalogResult MergeUpdateRecord(CDBTableBase& source, int64_t id) override;
    CatalogResult ReadMerged(CDBTableBase& source, CDBAssetRec& record);
    CatalogResult NoteForReScan(const CDBAssetRec& record);

    uint32_t m_mergeFlags = 0;
    CDBIDVector m_reScanIDs;
    std::vector<xbase::Field4*> m_fields; // by the places of the fixed columns
    xbase::Field4* m_name = nullptr;
    xbase::Field4* m_folderID = nullptr;
    xbase::Field4* m_online = nullptr;
    xbase::Field4* m_remote = nullptr;
    std::map<int64_t, std::unique_ptr<CDBSubTableBase>> m_subTables;
};
