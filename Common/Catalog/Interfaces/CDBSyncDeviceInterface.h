// CDBSyncDeviceInterface: devices and folders that are kept in step with others, and the copies of pictures on them.
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/CollectionClass.h"
#include "Common/Catalog/Records/UpkeepRecords.h"

class CDBSyncDeviceInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;
    using Devices = CollectionClass<CDBSyncDeviceRec>;
    using Links = CollectionClass<CDBJoinSyncDeviceAssetRec>;

    CatalogResult GetSyncDeviceList(Devices& devices);
    CatalogResult AddSyncDevice(CDBSyncDeviceRec& device);
    CatalogResult EditSyncDevice(CDBSyncDeviceRec& device);
    CatalogResult DeleteSyncDevice(int64_t deviceID); // with what it knows of the copies there

    // Copies of pictures that have left the catalog are marked, and stay until the device is seen again.
    CatalogResult GetJoinSyncDeviceAssetListBySyncDevice(int64_t deviceID, bool onlyMarked, Links& links);
    CatalogResult GetJoinSyncDeviceAssetInfo(int64_t linkID, CDBJoinSyncDeviceAssetRec& link);
    CatalogResult AddJoinSyncDeviceAsset(CDBJoinSyncDeviceAssetRec& link);
    CatalogResult EditJoinSyncDeviceAsset(const CDBJoinSyncDeviceAssetRec& link); // found by device and asset
    CatalogResult DeleteJoinSyncDeviceAsset(int64_t linkID);
    CatalogResult DeleteJoinRecsMarkedForDeletion(int64_t deviceID);
};
