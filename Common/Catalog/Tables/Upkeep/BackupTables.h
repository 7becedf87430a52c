// The history of backups: roots (a place and kind of backup), their units (one run each), and the assets in a unit.
#pragma once

#include "Common/Catalog/Records/UpkeepRecords.h"
#include "Common/Catalog/Tables/CDBTableBase.h"

#include <map>

class CDBBackupRootTable : public CDBTableBase {
public:
    explicit CDBBackupRootTable(CDBConnectionCore& core);

    CatalogResult AddBackupRoot(CBackupInfo& info);
    CatalogResult GetBackupRoot(CBackupInfo& info);                       // by its root id
    CatalogResult SetLocation(int64_t rootID, const QString& backupPath); // the folder of all its units has moved
};

class CDBBackupUnitTable : public CDBTableBase {
public:
    explicit CDBBackupUnitTable(CDBConnectionCore& core);

    // The new unit belongs to the root of `unitID`; with 0 it gets a root of its own.
    CatalogResult AddBackupUnit(int64_t unitID, CBackupInfo& info);
    CatalogResult GetBackupUnitIDs(int64_t rootID, CDBIDVector& unitIDs);
    CatalogResult GetLastBackupDate(FileTime& date);                          // None: never
    CatalogResult GetLastBackupDate(const CBackupInfo& info, FileTime& date); // of the other units of its root
    CatalogResult GetBackupInfo(int64_t unitID, CBackupInfo& info);
};

class CDBJoinBackupAssetTable : public CDBTableBase {
public:
    explicit CDBJoinBackupAssetTable(CDBConnectionCore& core);

    CatalogResult AddBackupJoins(int64_t unitID, const std::vector<CBackupAsset>& assets);
    CatalogResult DeleteUnit(int64_t unitID) { return DeleteRows("BK_ID_TAG", unitID); } // NotFound: it holds no files

    // What the units hold together: of each asset the newest entry counts, and one without a place means "gone".
    CatalogResult GetRestoreAssets(
        const CDBIDVector& unitIDs, std::vector<CBackupAsset>& assets, std::map<int64_t, int64_t>& unitOfAsset);
    CatalogResult GetBackupAssetIDs(const CDBIDVector& unitIDs, CDBIDSet& assetIDs);
};
