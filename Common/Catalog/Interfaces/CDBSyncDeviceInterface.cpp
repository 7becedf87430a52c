#include "Common/Catalog/Interfaces/CDBSyncDeviceInterface.h"

#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Upkeep/SyncDeviceTables.h"

using enum CatalogResult;
using DeviceTable = CDBSyncDeviceTable;
using LinkTable = CDBJoinSyncDeviceAssetTable;

CatalogResult CDBSyncDeviceInterface::GetSyncDeviceList(Devices& devices)
{
    return Tables().Get<DeviceTable>().GetRecordList(devices);
}

CatalogResult CDBSyncDeviceInterface::AddSyncDevice(CDBSyncDeviceRec& device)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<DeviceTable>().AddRecord(device);
}

CatalogResult CDBSyncDeviceInterface::EditSyncDevice(CDBSyncDeviceRec& device)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<DeviceTable>().EditRecord(device);
}

CatalogResult CDBSyncDeviceInterface::DeleteSyncDevice(int64_t deviceID)
{
    CATALOG_TRY(CheckWritable());
    if (const CatalogResult links = Tables().Get<LinkTable>().DeleteLinksOfDevice(deviceID); links != NotFound)
        CATALOG_TRY(links);
    return Tables().Get<DeviceTable>().DeleteRecordByID(deviceID);
}

CatalogResult CDBSyncDeviceInterface::GetJoinSyncDeviceAssetListBySyncDevice(
    int64_t deviceID, bool onlyMarked, Links& links)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<LinkTable>().GetListByDevice(deviceID, onlyMarked, links);
}

CatalogResult CDBSyncDeviceInterface::GetJoinSyncDeviceAssetInfo(int64_t linkID, CDBJoinSyncDeviceAssetRec& link)
{
    return Tables().Get<LinkTable>().GetRecord(linkID, link);
}

CatalogResult CDBSyncDeviceInterface::AddJoinSyncDeviceAsset(CDBJoinSyncDeviceAssetRec& link)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<LinkTable>().AddLink(link);
}

CatalogResult CDBSyncDeviceInterface::EditJoinSyncDeviceAsset(const CDBJoinSyncDeviceAssetRec& link)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<LinkTable>().EditLink(link);
}

CatalogResult CDBSyncDeviceInterface::DeleteJoinSyncDeviceAsset(int64_t linkID)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<LinkTable>().DeleteRecordByID(linkID);
}

CatalogResult CDBSyncDeviceInterface::DeleteJoinRecsMarkedForDeletion(int64_t deviceID)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<LinkTable>().DeleteMarkedLinks(deviceID);
}
