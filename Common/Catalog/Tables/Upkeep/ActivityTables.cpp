#include "Common/Catalog/Tables/Upkeep/ActivityTables.h"

#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"

using enum CatalogResult;
using Activity = CDBActivityRec;
using Link = CDBJoinActivityAssetRec;

CDBActivityTable::CDBActivityTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "Activity",
            .idField = "ACT_ID",
            .fields = {{"ACT_TYPE", 'I'}, {"DESCR", 'C', 40}, {"ACT_PLUGIN", 'C', 255}, {"ACT_INFO", 'M'}}},
        {Column<Activity, &Activity::ACT_TYPE>("ACT_TYPE"), Column<Activity, &Activity::DESCR>("DESCR"),
            Column<Activity, &Activity::ACT_PLUGIN>("ACT_PLUGIN"), Column<Activity, &Activity::ACT_INFO>("ACT_INFO")})
{
}

CDBJoinActivityAssetTable::CDBJoinActivityAssetTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "JoinActivityAsset",
            .idField = "ID",
            .fields = {{"ACT_ID", 'B'}, {"ASSET_ID", 'B'}, {"ACT_DATE", '7'}, {"ACT_INFO", 'M'}},
            .tags = {{"ACT_ID_TAG", "ACT_ID"}, {"ASS_ID_TAG", "ASSET_ID"}, {"ACT_DT_TAG", "ACT_DATE", NotDeleted},
                {"AAJ_TAG", TwoIDs("ACT_ID", "ASSET_ID", 17), NotDeleted}}},
        {Column<Link, &Link::ACT_ID>("ACT_ID"), Column<Link, &Link::ASSET_ID>("ASSET_ID"),
            Column<Link, &Link::ACT_DATE>("ACT_DATE"), Column<Link, &Link::ACT_INFO>("ACT_INFO")})
{
}

CatalogResult CDBJoinActivityAssetTable::AddLink(CDBJoinActivityAssetRec& link)
{
    if (link.ASSET_ID)
        CATALOG_TRY(Tables().Get<CDBAssetTable>().CheckIDExists(link.ASSET_ID));
    CATALOG_TRY(Tables().Get<CDBActivityTable>().CheckIDExists(link.ACT_ID));
    return AddRecord(link);
}

CatalogResult CDBJoinActivityAssetTable::GetListByActivity(int64_t activityID, Records& links)
{
    return VisitRows("ACT_ID_TAG", activityID, [&] { AddCurrentTo(links); });
}

CatalogResult CDBJoinActivityAssetTable::GetListByAsset(int64_t assetID, Records& links)
{
    return VisitRows("ASS_ID_TAG", assetID, [&] { AddCurrentTo(links); });
}

CatalogResult CDBJoinActivityAssetTable::GetListByPair(int64_t activityID, int64_t assetID, Records& links)
{
    return VisitRows("AAJ_TAG", PairKey(activityID, assetID, 17), [&] { AddCurrentTo(links); });
}

CatalogResult CDBJoinActivityAssetTable::CountLinksOfPair(int64_t activityID, int64_t assetID, uint32_t& count)
{
    count = 0;
    if (activityID == 0 || assetID == 0)
        return BadArgument;
    return VisitRows("AAJ_TAG", PairKey(activityID, assetID, 17), [&] { ++count; });
}

CatalogResult CDBJoinActivityAssetTable::GetDateCounts(CDBDateCounts& counts)
{
    CalendarTime month;
    CDBDateCountRec* group = nullptr;
    return VisitAll("ACT_DT_TAG", [&] {
        const auto date = Get<FileTime>("ACT_DATE");
        const CalendarTime t = ToCalendarTime(date);
        if (!group || t.year != month.year || t.month != month.month) {
            month = t;
            counts.Add(date, CDBDateCountRec{.date = date});
            group = counts.Find(date);
        }
        group->assetIDs.Add(Get<int64_t>("ASSET_ID"));
    });
}

CatalogResult CDBJoinActivityAssetTable::CollectAssetIDs(
    int64_t activityID, FileTime from, FileTime to, xbase::IdSet& assetIDs)
{
    return VisitRows("ACT_ID_TAG", activityID, [&] {
        if (const auto date = Get<FileTime>("ACT_DATE"); date >= from && date < to)
            assetIDs.add(Get<int64_t>("ASSET_ID"));
    });
}
