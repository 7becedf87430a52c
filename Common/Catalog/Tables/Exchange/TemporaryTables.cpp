#include "Common/Catalog/Tables/Exchange/TemporaryTables.h"

using enum CatalogResult;

namespace {

// Paths are longer than keys and begin alike.
int64_t HashOf(const QString& path)
{
    return static_cast<uint32_t>(qHash(path));
}

} // namespace

CDBBackupAssetTable::CDBBackupAssetTable(CDBConnectionCore& core)
    : CDBTableBase(core,
        {.name = "BackupAsset",
            .fields = {{"ASSET_ID", 'B'}, {"TARGET_LOC", 'M'}, {"SOURCE_LOC", 'M'}, {"FOLDER_ID", 'B'},
                {"FOLD_RT_ID", 'B'}, {"NWASSET_ID", 'B'}},
            .tags = {{"ASS_ID_TAG", "ASSET_ID"}},
            .temporary = true})
{
}

CatalogResult CDBBackupAssetTable::AddBackupAssets(std::span<const CDBBackupAssetRec> assets)
{
    if (!IsOpen())
        return BackupNotStarted;
    for (const CDBBackupAssetRec& asset : assets) {
        if (HasKey("ASS_ID_TAG", asset.ASSET_ID))
            continue;
        CATALOG_TRY(AppendRow([&] {
            Set("ASSET_ID", asset.ASSET_ID);
            Set("TARGET_LOC", asset.TARGET_LOC);
            Set("SOURCE_LOC", asset.SOURCE_LOC);
            Set("FOLDER_ID", asset.FOLDER_ID);
            Set("FOLD_RT_ID", asset.FOLD_RT_ID);
            Set("NWASSET_ID", asset.NWASSET_ID);
        }));
    }
    return Success;
}

CatalogResult CDBBackupAssetTable::GetNewAssetID(int64_t assetID, int64_t& newID)
{
    CATALOG_TRY(SeekIn("ASS_ID_TAG", assetID));
    newID = Get<int64_t>("NWASSET_ID");
    return Success;
}

CDBTempPathAssetIDTable::CDBTempPathAssetIDTable(CDBConnectionCore& core)
    : CDBTableBase(core,
        {.name = "TempPathAssetID",
            .fields = {{"ASSET_ID", 'B'}, {"PATH", 'M'}, {"HASH", 'B'}},
            .tags = {{"PATH_TAG", "HASH"}},
            .temporary = true})
{
}

CatalogResult CDBTempPathAssetIDTable::AddRecord(int64_t assetID, const QString& path)
{
    return AppendRow([&] {
        Set("ASSET_ID", assetID);
        Set("PATH", path);
        Set("HASH", HashOf(path));
    });
}

CatalogResult CDBTempPathAssetIDTable::FindAssetByPath(const QString& path, int64_t& assetID)
{
    assetID = 0;
    CATALOG_TRY(VisitRows("PATH_TAG", HashOf(path), [&] {
        if (assetID == 0 && Get<QString>("PATH") == path)
            assetID = Get<int64_t>("ASSET_ID");
    }));
    return assetID ? Success : NotFound;
}
