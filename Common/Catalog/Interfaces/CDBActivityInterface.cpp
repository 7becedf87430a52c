#include "Common/Catalog/Interfaces/CDBActivityInterface.h"

#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Upkeep/ActivityTables.h"

using enum CatalogResult;
using ActivityTable = CDBActivityTable;
using LinkTable = CDBJoinActivityAssetTable;

CatalogResult CDBActivityInterface::GetActivityList(Activities& activities)
{
    return Tables().Get<ActivityTable>().GetRecordList(activities);
}

CatalogResult CDBActivityInterface::AddActivity(CDBActivityRec& activity)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<ActivityTable>().AddRecord(activity);
}

CatalogResult CDBActivityInterface::EditActivity(CDBActivityRec& activity)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<ActivityTable>().EditRecord(activity);
}

CatalogResult CDBActivityInterface::DeleteActivity(int64_t activityID)
{
    CATALOG_TRY(CheckWritable());
    CATALOG_TRY(IgnoreNotFound(Tables().Get<LinkTable>().DeleteLinksOfActivity(activityID)));
    return Tables().Get<ActivityTable>().DeleteRecordByID(activityID);
}

CatalogResult CDBActivityInterface::GetJoinActivityAssetList(int64_t activityID, int64_t assetID, Links& links)
{
    LinkTable& table = Tables().Get<LinkTable>();
    return activityID && assetID ? table.GetListByPair(activityID, assetID, links)
        : activityID             ? table.GetListByActivity(activityID, links)
        : assetID                ? table.GetListByAsset(assetID, links)
                                 : table.GetRecordList(links);
}

CatalogResult CDBActivityInterface::GetJoinActivityAssetInfo(int64_t linkID, CDBJoinActivityAssetRec& link)
{
    return Tables().Get<LinkTable>().GetRecord(linkID, link);
}

CatalogResult CDBActivityInterface::GetJoinActivityAssetCount(int64_t activityID, int64_t assetID, uint32_t& count)
{
    return Tables().Get<LinkTable>().CountLinksOfPair(activityID, assetID, count);
}

CatalogResult CDBActivityInterface::AddJoinActivityAsset(CDBJoinActivityAssetRec& link)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<LinkTable>().AddLink(link);
}

CatalogResult CDBActivityInterface::EditJoinActivityAsset(CDBJoinActivityAssetRec& link)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<LinkTable>().EditRecord(link);
}

CatalogResult CDBActivityInterface::DeleteJoinActivityAsset(int64_t linkID)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<LinkTable>().DeleteRecordByID(linkID);
}

CatalogResult CDBActivityInterface::GetActivityDateCount(CDBDateCounts& counts)
{
    return Tables().Get<LinkTable>().GetDateCounts(counts);
}
