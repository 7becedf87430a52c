// Tables that live as long as one backup or conversion. CreateTable makes and opens them, CloseTable drops them.
#pragma once

#include "Common/Catalog/Records/UpkeepRecords.h"
#include "Common/Catalog/Tables/CDBTableBase.h"

#include <span>

// The assets of the backup that is being made: where they lie, where they go, and their ids there.
class CDBBackupAssetTable : public CDBTableBase {
public:
    explicit CDBBackupAssetTable(CDBConnectionCore& core);

    CatalogResult AddBackupAssets(std::span<const CDBBackupAssetRec> assets); // each asset once
    CatalogResult GetNewAssetID(int64_t assetID, int64_t& newID);             // NotFound
};

// Old catalogs name pictures by their paths: which asset each has become.
class CDBTempPathAssetIDTable : public CDBTableBase {
public:
    explicit CDBTempPathAssetIDTable(CDBConnectionCore& core);

    CatalogResult AddRecord(int64_t assetID, const QString& path);
    CatalogResult FindAssetByPath(const QString& path, int64_t& assetID); // letter case counts
};
