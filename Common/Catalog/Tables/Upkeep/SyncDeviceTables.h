// Devices with which assets are synchronized, and the copies on them.
#pragma once

#include "Common/Catalog/Records/UpkeepRecords.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"

class CDBSyncDeviceTable : public CDBRecordTable<CDBSyncDeviceRec, &CDBSyncDeviceRec::SYNCDEV_ID> {
public:
    explicit CDBSyncDeviceTable(CDBConnectionCore& core);

private:
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
};

class CDBJoinSyncDeviceAssetTable : public CDBRecordTable<CDBJoinSyncDeviceAssetRec, &CDBJoinSyncDeviceAssetRec::ID> {
public:
    explicit CDBJoinSyncDeviceAssetTable(CDBConnectionCore& core);

    CatalogResult AddLink(CDBJoinSyncDeviceAssetRec& link);        // AlreadyExists for a second one of the same asset
    CatalogResult EditLink(const CDBJoinSyncDeviceAssetRec& link); // found by device and asset
    CatalogResult GetListByDevice(int64_t deviceID, bool onlyMarked, Records& links);

    // Assets that leave the catalog leave their copies behind: the next synchronization removes them.
    CatalogResult MarkLinksOfAssetDeleted(int64_t assetID);
    CatalogResult DeleteMarkedLinks(int64_t deviceID);
    CatalogResult DeleteLinksOfDevice(int64_t deviceID) { return DeleteRows("SYD_ID_TAG", deviceID); }

private:
    [[nodiscard]] std::vector<Reference> GetReferences() const override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
    CatalogResult MergeAddRecord(CDBTableBase& source, int64_t& id) override;
};
