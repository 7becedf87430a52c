// CDBActivityInterface: what was done with assets, for example by a plug-in, and when.
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/CollectionClass.h"
#include "Common/Catalog/Records/ThumbnailRecords.h"
#include "Common/Catalog/Records/UpkeepRecords.h"

class CDBActivityInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;
    using Activities = CollectionClass<CDBActivityRec>;
    using Links = CollectionClass<CDBJoinActivityAssetRec>;

    CatalogResult GetActivityList(Activities& activities);
    CatalogResult AddActivity(CDBActivityRec& activity);
    CatalogResult EditActivity(CDBActivityRec& activity);
    CatalogResult DeleteActivity(int64_t activityID); // with its links

    // Which assets an activity touched, and when; the same pair may occur again.
    CatalogResult GetJoinActivityAssetList(int64_t activityID, int64_t assetID, Links& links); // 0: any
    CatalogResult GetJoinActivityAssetInfo(int64_t linkID, CDBJoinActivityAssetRec& link);
    CatalogResult GetJoinActivityAssetCount(int64_t activityID, int64_t assetID, uint32_t& count);
    CatalogResult AddJoinActivityAsset(CDBJoinActivityAssetRec& link);
    CatalogResult EditJoinActivityAsset(CDBJoinActivityAssetRec& link);
    CatalogResult DeleteJoinActivityAsset(int64_t linkID);
    CatalogResult GetActivityDateCount(CDBDateCounts& counts); // of all activities, by month
};
