#include "Common/Catalog/Interfaces/CDBThumbnailInterface.h"

#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Thumbnails/CDBDateInfoTable.h"
#include "Common/Catalog/Tables/Thumbnails/ThumbnailTables.h"

#include <algorithm>

using enum CatalogResult;

// --- Single thumbnails

template<class Use>
CatalogResult CDBThumbnailInterface::Write(int64_t definitionID, Use&& use)
{
    CATALOG_TRY(CheckWritable());
    CDBThumbTable* table = Tables().GetThumbTable(definitionID);
    return table ? use(*table) : BadArgument;
}

CatalogResult CDBThumbnailInterface::GetThumbDefnList(CollectionClass<CDBThumbDefnRec>& definitions)
{
    return Tables().Get<CDBThumbDefnTable>().GetRecordList(definitions);
}

CatalogResult CDBThumbnailInterface::GetThumbnailInfo(int64_t definitionID, int64_t assetID, CDBThumbnailRec& thumbnail)
{
    CDBThumbTable* table = Tables().GetThumbTable(definitionID);
    return table ? table->GetImage(assetID, thumbnail) : BadArgument;
}

CatalogResult CDBThumbnailInterface::GetThumbnailInfoOfFile(
    int64_t definitionID, int64_t folderID, const QString& name, CDBThumbnailRec& thumbnail)
{
    int64_t assetID = 0;
    CATALOG_TRY(Tables().Get<CDBAssetTable>().FindAssetByFolderAndName(folderID, name, assetID));
    return GetThumbnailInfo(definitionID, assetID, thumbnail);
}

CatalogResult CDBThumbnailInterface::GetThumbnailBatch(int64_t definitionID, std::vector<CDBThumbnailRec>& thumbnails)
{
    for (CDBThumbnailRec& thumbnail : thumbnails) {
        const CatalogResult found = GetThumbnailInfo(definitionID, thumbnail.ASSET_ID, thumbnail);
        if (found == NotFound)
            thumbnail.THUMBNAIL.clear();
        else
            CATALOG_TRY(found);
    }
    return Success;
}

CatalogResult CDBThumbnailInterface::DoesThumbnailExist(int64_t definitionID, int64_t assetID, bool& exists)
{
    CDBThumbTable* table = Tables().GetThumbTable(definitionID);
    exists = table && table->HasImage(assetID);
    return table ? Success : BadArgument;
}

CatalogResult CDBThumbnailInterface::AddThumbnail(CDBThumbnailRec& thumbnail)
{
    return Write(thumbnail.THM_DEF_ID, [&](CDBThumbTable& table) { return table.AddRecord(thumbnail); });
}

CatalogResult CDBThumbnailInterface::AppendThumbnail(CDBThumbnailRec& thumbnail)
{
    return Write(thumbnail.THM_DEF_ID, [&](CDBThumbTable& table) { return table.AddRecordUnchecked(thumbnail); });
}

CatalogResult CDBThumbnailInterface::EditThumbnail(CDBThumbnailRec& thumbnail)
{
    return Write(thumbnail.THM_DEF_ID, [&](CDBThumbTable& table) { return table.EditRecord(thumbnail); });
}

CatalogResult CDBThumbnailInterface::SetThumbnailInfo(CDBThumbnailRec& thumbnail)
{
    return Write(thumbnail.THM_DEF_ID, [&](CDBThumbTable& table) {
        if (!table.HasImage(thumbnail.ASSET_ID)) {
            if (const CatalogResult added = table.AddRecord(thumbnail); added != AlreadyExists)
                return added;
        }
        return table.UpdateRecord(thumbnail);
    });
}

CatalogResult CDBThumbnailInterface::SetThumbnailBatch(int64_t definitionID, std::vector<CDBThumbnailRec>& thumbnails)
{
    return Write(definitionID, [&](CDBThumbTable& table) { return table.SetImages(thumbnails); });
}

CatalogResult CDBThumbnailInterface::DeleteThumbnail(int64_t definitionID, int64_t thumbnailID)
{
    return Write(definitionID, [&](CDBThumbTable& table) { return table.DeleteRecordByID(thumbnailID); });
}

// --- Over all definitions

CatalogResult CDBThumbnailInterface::GetThumbnailCount(bool withDeleted, uint32_t& count)
{
    count = 0;
    for (const auto& [id, table] : Tables().ThumbTables()) {
        uint32_t rows = 0;
        CATALOG_TRY(table->GetRecordCount(withDeleted, rows));
        count += rows;
    }
    return Success;
}

CatalogResult CDBThumbnailInterface::GetThumbnailSizes(std::vector<CDBThumbnailSize>& sizes)
{
    for (const auto& [id, table] : Tables().ThumbTables()) {
        for (CDBThumbnailSize& size : sizes)
            CATALOG_TRY(table->GetSize(size.assetID, size.bytes));
    }
    return Success;
}

CatalogResult CDBThumbnailInterface::GetTotalThumbnailSize(const CDBIDVector& assetIDs, double& bytes)
{
    bytes = 0;
    for (const auto& [id, table] : Tables().ThumbTables()) {
        for (const int64_t assetID : CDBIDSet(assetIDs.begin(), assetIDs.end()))
            CATALOG_TRY(table->GetSize(assetID, bytes));
    }
    return Success;
}

CatalogResult CDBThumbnailInterface::GetFolderIDs(int64_t folderID, bool withSubfolders, CDBIDVector& folderIDs)
{
    if (withSubfolders)
        return Tables().Get<CDBFolderTable>().GetSubtreeFolderIDs(folderID, folderIDs);
    folderIDs.Add(folderID);
    return Success;
}

CatalogResult CDBThumbnailInterface::DeleteThumbnailsInFolder(int64_t folderID, bool withSubfolders)
{
    CATALOG_TRY(CheckWritable());
    auto& assets = Tables().Get<CDBAssetTable>();
    CDBIDVector folderIDs, assetIDs;
    CATALOG_TRY(GetFolderIDs(folderID, withSubfolders, folderIDs));
    for (const int64_t id : folderIDs) {
        CATALOG_TRY(assets.VisitFolder(id, [&] {
            assetIDs.Add(assets.CurrentAssetID());
            return Success;
        }));
    }
    for (const auto& [id, table] : Tables().ThumbTables()) {
        for (const int64_t assetID : assetIDs)
            CATALOG_TRY(IgnoreNotFound(table->DeleteImages(assetID)));
    }
    return Success;
}

// Folders that lie in the folder are its items; they don't count.
CatalogResult CDBThumbnailInterface::HasFolderThumbnails(int64_t folderID, bool& has)
{
    auto& assets = Tables().Get<CDBAssetTable>();
    const auto& tables = Tables().ThumbTables();
    has = false;
    const CatalogResult walked = assets.VisitFolder(folderID, [&] {
        has = !assets.IsFolderItem() && std::ranges::any_of(tables, [&](const auto& table) {
            return table.second->HasImage(assets.CurrentAssetID());
        });
        return has ? AlreadyExists : Success; // one is enough
    });
    return has ? Success : walked;
}

CatalogResult CDBThumbnailInterface::DoAnyThumbnailsExistInFolder(int64_t folderID, bool withSubfolders, bool& exist)
{
    exist = false;
    CDBIDVector folderIDs;
    CATALOG_TRY(GetFolderIDs(folderID, withSubfolders, folderIDs));
    for (const int64_t id : folderIDs) {
        CATALOG_TRY(HasFolderThumbnails(id, exist));
        if (exist)
            break;
    }
    return Success;
}

CatalogResult CDBThumbnailInterface::GetFoldersContainingThumbnails(CDBIDSet& folderIDs)
{
    CDBIDVector all;
    CATALOG_TRY(Tables().Get<CDBFolderTable>().GetIDs(all));
    for (const int64_t id : all) {
        bool has = false;
        CATALOG_TRY(HasFolderThumbnails(id, has));
        if (has)
            folderIDs.insert(id);
    }
    return Success;
}

// --- Days

CatalogResult CDBThumbnailInterface::AddDateInfo(CDBDateInfoRec& day)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBDateInfoTable>().AddRecord(day);
}

CatalogResult CDBThumbnailInterface::EditDateInfo(CDBDateInfoRec& day)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBDateInfoTable>().EditRecord(day);
}

CatalogResult CDBThumbnailInterface::DeleteDateInfo(int64_t dateInfoID)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBDateInfoTable>().DeleteRecordByID(dateInfoID);
}

CatalogResult CDBThumbnailInterface::DeleteDateInfoByDate(FileTime day)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBDateInfoTable>().DeleteRecordByDate(day);
}

CatalogResult CDBThumbnailInterface::UpdateDateInfoByDate(CDBDateInfoRec& day, bool addMissing)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBDateInfoTable>().UpdateRecordByDate(day, addMissing);
}

CatalogResult CDBThumbnailInterface::UpdateDateInfoRecs(std::vector<CDBDateInfoRec>& days, bool addMissing)
{
    for (CDBDateInfoRec& day : days)
        CATALOG_TRY(UpdateDateInfoByDate(day, addMissing));
    return Success;
}

CatalogResult CDBThumbnailInterface::GetDateInfoByID(
    int64_t dateInfoID, const CDBDateInfoOptions& options, CDBDateInfoRec& day)
{
    CATALOG_TRY(Tables().Get<CDBDateInfoTable>().GetRecord(dateInfoID, day));
    return options.loadImage ? FillCalendarThumbnail(options, day) : Success;
}

CatalogResult CDBThumbnailInterface::GetDateInfoByDate(
    FileTime date, const CDBDateInfoOptions& options, CDBDateInfoRec& day)
{
    CATALOG_TRY(Tables().Get<CDBDateInfoTable>().GetRecordByDate(date, day));
    return options.loadImage ? FillCalendarThumbnail(options, day) : Success;
}

CatalogResult CDBThumbnailInterface::GetDateInfoList(
    const CDBDateInfoOptions& options, CollectionClass<CDBDateInfoRec>& days)
{
    CATALOG_TRY(Tables().Get<CDBDateInfoTable>().GetRecordList(days));
    for (CDBDateInfoRec& day : days) {
        if (options.loadImage)
            CATALOG_TRY(FillCalendarThumbnail(options, day));
    }
    return Success;
}

CatalogResult CDBThumbnailInterface::GetDateInfoListByDate(
    const CDBDateInfoOptions& options, CDBDateInfoRecMapByDate& days)
{
    CATALOG_TRY(Tables().Get<CDBDateInfoTable>().GetRecordListByDate(days));
    for (CDBDateInfoRec& day : days) {
        if (options.loadImage)
            CATALOG_TRY(FillCalendarThumbnail(options, day));
    }
    return Success;
}

// The asset's thumbnail of the first definition, else of the second.
CatalogResult CDBThumbnailInterface::TakeThumbnail(int64_t assetID, bool withImage, CDBDateInfoRec& day)
{
    for (const int64_t definitionID : {1, 2}) {
        if (!withImage) {
            CATALOG_TRY(DoesThumbnailExist(definitionID, assetID, day.hasThumbnail));
        } else {
            CDBThumbnailRec thumbnail;
            const CatalogResult found = GetThumbnailInfo(definitionID, assetID, thumbnail);
            CATALOG_TRY(IgnoreNotFound(found));
            day.hasThumbnail = Succeeded(found);
            day.width = thumbnail.WIDTH;
            day.height = thumbnail.HEIGHT;
            day.thumbnail = thumbnail.THUMBNAIL;
        }
        day.fromFirstDefinition = day.hasThumbnail && definitionID == 1;
        if (day.hasThumbnail)
            break;
    }
    return Success;
}

CatalogResult CDBThumbnailInterface::FillCalendarThumbnail(const CDBDateInfoOptions& options, CDBDateInfoRec& day)
{
    day.hasThumbnail = false;
    day.thumbnailAssetID = 0;
    if (day.ASSET_ID != 0)
        CATALOG_TRY(TakeThumbnail(day.ASSET_ID, true, day));
    if (day.hasThumbnail || !options.searchDay)
        return Success;

    CDBIDVector assetIDs;
    CATALOG_TRY(CDBQueryInterface(m_core).GetAssetsOnDate(options.filter, day.DATEINFDTE, assetIDs));
    for (const int64_t assetID : assetIDs) {
        CATALOG_TRY(TakeThumbnail(assetID, options.loadImage, day));
        if (day.hasThumbnail) {
            day.thumbnailAssetID = assetID;
            break;
        }
    }
    return Success;
}
