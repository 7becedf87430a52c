#include "Common/Catalog/Tables/Upkeep/BackupTables.h"

#include "Common/Catalog/Tables/CDBTableManager.h"

#include <algorithm>

using enum CatalogResult;

CDBBackupRootTable::CDBBackupRootTable(CDBConnectionCore& core)
    : CDBTableBase(core,
        {.name = "BackupRoot",
            .idField = "BKR_ID",
            .fields = {{"BKR_NAME", 'M'}, {"BKR_LOC", 'M'}, {"BKR_TYPE", 'I'}, {"BKR_FLDR", 'M'}}})
{
}

CatalogResult CDBBackupRootTable::AddBackupRoot(CBackupInfo& info)
{
    const Unlocker unlocker(*this);
    CATALOG_TRY(AppendRow([&] {
        Set("BKR_NAME", info.name);
        Set("BKR_TYPE", info.rootFlags);
        Set("BKR_FLDR", info.rootFolderPath);
        Set("BKR_LOC", info.backupPath.left(info.backupPath.lastIndexOf(u'\\') + 1));
    }));
    info.rootID = CurrentID();
    return FlushTable();
}

CatalogResult CDBBackupRootTable::SetLocation(int64_t rootID, const QString& backupPath)
{
    CATALOG_TRY(SeekID(rootID));
    const QString location = backupPath.left(backupPath.lastIndexOf(u'\\') + 1);
    if (Get<QString>("BKR_LOC") == location)
        return Success;
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockRow());
    Set("BKR_LOC", location);
    return WriteRow();
}

CatalogResult CDBBackupRootTable::GetBackupRoot(CBackupInfo& info)
{
    CATALOG_TRY(SeekID(info.rootID));
    info.name = Get<QString>("BKR_NAME");
    info.rootFlags = Get<int32_t>("BKR_TYPE");
    info.rootFolderPath = Get<QString>("BKR_FLDR");
    info.backupPath = Get<QString>("BKR_LOC");
    return Success;
}

CDBBackupUnitTable::CDBBackupUnitTable(CDBConnectionCore& core)
    : CDBTableBase(core,
        {.name = "BackupUnit",
            .idField = "BKU_ID",
            .fields = {{"BKR_ID", 'B'}, {"BKU_LOC", 'M'}, {"BKU_DATE", '7'}, {"BKU_TYPE", 'I'}, {"BKU_LBL", 'M'},
                {"BKU_SRL", 'I'}, {"BKU_SPAN", 'B'}},
            .tags = {{"ROOT_TAG", "BKR_ID", NotDeleted}, {"DATE_TAG", "BKU_DATE", NotDeleted}}})
{
}

CatalogResult CDBBackupUnitTable::AddBackupUnit(int64_t unitID, CBackupInfo& info)
{
    const QString fileName = info.backupPath.mid(info.backupPath.lastIndexOf(u'\\') + 1);
    if (fileName.size() < 2)
        return BadLocation;
    if (unitID > 0) {
        CATALOG_TRY(SeekID(unitID));
        info.rootID = Get<int64_t>("BKR_ID");
        CATALOG_TRY(Tables().Get<CDBBackupRootTable>().SetLocation(info.rootID, info.backupPath));
    } else {
        CATALOG_TRY(Tables().Get<CDBBackupRootTable>().AddBackupRoot(info));
    }
    info.date = GetCurrentFileTime();

    const Unlocker unlocker(*this);
    CATALOG_TRY(AppendRow([&] {
        Set("BKR_ID", info.rootID);
        Set("BKU_SPAN", info.spanID);
        Set("BKU_SRL", info.serialNumber);
        Set("BKU_LBL", info.label);
        Set("BKU_LOC", fileName);
        Set("BKU_DATE", info.date);
    }));
    info.unitID = CurrentID();
    return FlushTable();
}

CatalogResult CDBBackupUnitTable::GetBackupUnitIDs(int64_t rootID, CDBIDVector& unitIDs)
{
    if (rootID < 1)
        return SystemError;
    return VisitRows("ROOT_TAG", rootID, [&] { unitIDs.Add(CurrentID()); });
}

CatalogResult CDBBackupUnitTable::GetLastBackupDate(FileTime& date)
{
    date = FileTime::None;
    Data().tagSelect(Tag("DATE_TAG"));
    const int status = Data().bottom();
    if (status == xbase::Done)
        date = Get<FileTime>("BKU_DATE");
    return Map(status);
}

CatalogResult CDBBackupUnitTable::GetLastBackupDate(const CBackupInfo& info, FileTime& date)
{
    date = FileTime::None;
    if (info.rootID < 1 && Data().recCount() > 0)
        return NotFound;
    return VisitRows("ROOT_TAG", info.rootID, [&] {
        if (CurrentID() != info.unitID)
            date = std::max(date, Get<FileTime>("BKU_DATE"));
    });
}

CatalogResult CDBBackupUnitTable::GetBackupInfo(int64_t unitID, CBackupInfo& info)
{
    CATALOG_TRY(SeekID(unitID));
    info.unitID = unitID;
    info.rootID = Get<int64_t>("BKR_ID");
    info.spanID = Get<int64_t>("BKU_SPAN");
    info.serialNumber = Get<int32_t>("BKU_SRL");
    info.label = Get<QString>("BKU_LBL");
    info.date = Get<FileTime>("BKU_DATE");
    CATALOG_TRY(Tables().Get<CDBBackupRootTable>().GetBackupRoot(info));
    info.backupPath += Get<QString>("BKU_LOC");
    return Success;
}

CDBJoinBackupAssetTable::CDBJoinBackupAssetTable(CDBConnectionCore& core)
    : CDBTableBase(core,
        {.name = "JoinBackupAsset",
            .idField = "ID",
            .fields = {{"BKU_ID", 'B'}, {"ASSET_ID", 'B'}, {"BKJ_LOC", 'M'}},
            .tags = {{"BK_ID_TAG", "BKU_ID", NotDeleted}, {"ASS_ID_TAG", "ASSET_ID", NotDeleted}}})
{
}

CatalogResult CDBJoinBackupAssetTable::AddBackupJoins(int64_t unitID, const std::vector<CBackupAsset>& assets)
{
    const Unlocker unlocker(*this);
    for (const CBackupAsset& asset : assets) {
        if (asset.id <= 0)
            continue;
        CATALOG_TRY(AppendRow([&] {
            Set("BKU_ID", unitID);
            Set("ASSET_ID", asset.id);
            Set("BKJ_LOC", asset.destinationPath);
        }));
    }
    return Success;
}

CatalogResult CDBJoinBackupAssetTable::GetRestoreAssets(
    const CDBIDVector& unitIDs, std::vector<CBackupAsset>& assets, std::map<int64_t, int64_t>& unitOfAsset)
{
    std::vector<int64_t> newestFirst(unitIDs.begin(), unitIDs.end());
    std::sort(newestFirst.begin(), newestFirst.end(), std::greater());
    for (const int64_t unitID : newestFirst) {
        CATALOG_TRY(VisitRows("BK_ID_TAG", unitID, [&] {
            const auto assetID = Get<int64_t>("ASSET_ID");
            if (!unitOfAsset.try_emplace(assetID, unitID).second)
                return;
            if (QString place = Get<QString>("BKJ_LOC"); !place.isEmpty())
                assets.push_back({.id = assetID, .destinationPath = std::move(place)});
        }));
    }
    return Success;
}

CatalogResult CDBJoinBackupAssetTable::GetBackupAssetIDs(const CDBIDVector& unitIDs, CDBIDSet& assetIDs)
{
    std::vector<CBackupAsset> assets;
    std::map<int64_t, int64_t> unitOfAsset;
    CATALOG_TRY(GetRestoreAssets(unitIDs, assets, unitOfAsset));
    for (const CBackupAsset& asset : assets)
        assetIDs.insert(asset.id);
    return Success;
}
