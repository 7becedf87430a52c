// What was done with assets, for example by a plug-in, and when.
#pragma once

#include "Common/Catalog/Records/ThumbnailRecords.h"
#include "Common/Catalog/Records/UpkeepRecords.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"

class CDBActivityTable : public CDBRecordTable<CDBActivityRec, &CDBActivityRec::ACT_ID> {
public:
    explicit CDBActivityTable(CDBConnectionCore& core);
    [[nodiscard]] Loss WhenLost() const override { return Loss::MissingIsMadeAnew; }
};

class CDBJoinActivityAssetTable : public CDBRecordTable<CDBJoinActivityAssetRec, &CDBJoinActivityAssetRec::ID> {
public:
    explicit CDBJoinActivityAssetTable(CDBConnectionCore& core);
    [[nodiscard]] Loss WhenLost() const override { return Loss::MissingIsMadeAnew; }

    CatalogResult AddLink(CDBJoinActivityAssetRec& link); // the same pair may occur again
    CatalogResult GetListByActivity(int64_t activityID, Records& links);
    CatalogResult GetListByAsset(int64_t assetID, Records& links);
    CatalogResult GetListByPair(int64_t activityID, int64_t assetID, Records& links);
    CatalogResult CountLinksOfPair(int64_t activityID, int64_t assetID, uint32_t& count);
    CatalogResult GetDateCounts(CDBDateCounts& counts); // by month, each with the date of its first link
    CatalogResult DeleteLinksOfActivity(int64_t activityID) { return DeleteRows("ACT_ID_TAG", activityID); }
    CatalogResult DeleteLinksOfAsset(int64_t assetID) { return DeleteRows("ASS_ID_TAG", assetID); }
    // Assets that the activity touched in this time; `to` doesn't belong to it
    CatalogResult CollectAssetIDs(int64_t activityID, FileTime from, FileTime to, xbase::IdSet& assetIDs);
};
