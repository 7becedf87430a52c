#include "Common/Catalog/Tables/Upkeep/SyncDeviceTables.h"

#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"

using enum CatalogResult;
using Device = CDBSyncDeviceRec;
using Link = CDBJoinSyncDeviceAssetRec;

CDBSyncDeviceTable::CDBSyncDeviceTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "SyncDevice",
            .idField = "SYNCDEV_ID",
            .fields = {{"NAME", 'C', 80}, {"DEV_IDENT", 'C', 40}, {"IS_PUSH", 'I'}, {"IS_PULL", 'I'},
                {"LSYNC_INFO", 'C', 40}, {"SYNC_RULES", 'X'}, {"SYNC_RSIZE", 'I'}},
            .tags = {{"SYD_IF_TAG", "DEV_IDENT"}}},
        {Column<Device, &Device::NAME>("NAME"), Column<Device, &Device::DEV_IDENT>("DEV_IDENT"),
            Column<Device, &Device::IS_PUSH>("IS_PUSH"), Column<Device, &Device::IS_PULL>("IS_PULL"),
            Column<Device, &Device::LSYNC_INFO>("LSYNC_INFO"), Column<Device, &Device::SYNC_RULES>("SYNC_RULES"),
            {"SYNC_RSIZE", [](xbase::Field4& field, Device& device) { device.SYNC_RULES.truncate(field.asInt()); },
                [](xbase::Field4& field, const Device& device) { field.assignLong(device.SYNC_RULES.size()); }, true}})
{
}

CDBJoinSyncDeviceAssetTable::CDBJoinSyncDeviceAssetTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "JoinSyncDeviceAsset",
            .idField = "ID",
            .fields = {{"SYNCDEV_ID", 'B'}, {"ASSET_ID", 'B'}, {"FOLDER_ID", 'B'}, {"IS_DELETED", 'I'},
                {"DEVFILEPTH", 'M'}, {"DEVFILEDTE", '7'}},
            .tags = {{"SYD_ID_TAG", "SYNCDEV_ID"}, {"ASS_ID_TAG", "ASSET_ID"},
                {"SAJ_TAG", TwoIDs("SYNCDEV_ID", "ASSET_ID", 17), NotDeleted}}},
        {Column<Link, &Link::SYNCDEV_ID>("SYNCDEV_ID"), Column<Link, &Link::ASSET_ID>("ASSET_ID"),
            Column<Link, &Link::IS_DELETED>("IS_DELETED"), Column<Link, &Link::DEVFILEPTH>("DEVFILEPTH"),
            Column<Link, &Link::DEVFILEDTE>("DEVFILEDTE")})
{
}

CatalogResult CDBJoinSyncDeviceAssetTable::AddLink(CDBJoinSyncDeviceAssetRec& link)
{
    CATALOG_TRY(Tables().Get<CDBSyncDeviceTable>().CheckIDExists(link.SYNCDEV_ID));
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockAppend());
    if (link.ASSET_ID) {
        if (HasKey("SAJ_TAG", PairKey(link.SYNCDEV_ID, link.ASSET_ID, 17)))
            return AlreadyExists;
        CATALOG_TRY(Tables().Get<CDBAssetTable>().CheckIDExists(link.ASSET_ID));
    }
    return AppendRecord(link);
}

CatalogResult CDBJoinSyncDeviceAssetTable::EditLink(const CDBJoinSyncDeviceAssetRec& link)
{
    CATALOG_TRY(SeekIn("SAJ_TAG", PairKey(link.SYNCDEV_ID, link.ASSET_ID, 17)));
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockRow());
    Set("IS_DELETED", link.IS_DELETED);
    Set("DEVFILEPTH", link.DEVFILEPTH);
    Set("DEVFILEDTE", link.DEVFILEDTE);
    return WriteRow();
}

CatalogResult CDBJoinSyncDeviceAssetTable::GetListByDevice(int64_t deviceID, bool onlyMarked, Records& links)
{
    return VisitRows("SYD_ID_TAG", deviceID, [&] {
        if (!onlyMarked || Get<TriState>("IS_DELETED") == TriState::Yes)
            AddCurrentTo(links);
    });
}

CatalogResult CDBJoinSyncDeviceAssetTable::MarkLinksOfAssetDeleted(int64_t assetID)
{
    return ChangeRows("ASS_ID_TAG", assetID, [&] { Set("IS_DELETED", TriState::Yes); });
}

CatalogResult CDBJoinSyncDeviceAssetTable::DeleteMarkedLinks(int64_t deviceID)
{
    Records marked;
    CATALOG_TRY(GetListByDevice(deviceID, true, marked));
    for (const Link& link : marked)
        CATALOG_TRY(DeleteRecordByID(link.ID));
    return Success;
}
