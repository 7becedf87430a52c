// CDBKeywordInterface: the tree of keywords and the assets that carry them.
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/CDBIDVector.h"
#include "Common/Catalog/Records/TreeRecords.h"

#include <map>

class CDBKeywordInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;

    CatalogResult GetKeywordRootRecList(CollectionClass<CDBKeywordRec>& keywords); // those without a parent
    CatalogResult GetKeywordInfo(int64_t keywordID, CDBKeywordRec& keyword);
    CatalogResult GetKeywordTree(int64_t keywordID, CDBKeywordTree& tree);
    CatalogResult AddKeyword(int64_t parentID, CDBKeywordRec& keyword);
    CatalogResult EditKeyword(CDBKeywordRec& keyword);
    CatalogResult DeleteKeyword(int64_t keywordID, bool withChildren); // InUse when it has some
    CatalogResult MoveKeywordTree(int64_t keywordID, int64_t newParentID);
    CatalogResult CopyKeywordTree(int64_t keywordID, int64_t parentID, int64_t& copyID);
    CatalogResult MergeKeywords(int64_t sourceID, int64_t targetID); // gives the target to the source's assets
    CatalogResult VerifyKeywordIDs(const CDBIDVector& ids, CDBIDVector& present, CDBIDVector& missing);

    CatalogResult AddAssetsToKeywords(const CDBIDVector& keywordIDs, const CDBIDVector& assetIDs);
    CatalogResult RemoveAssetsFromKeyword(int64_t keywordID, const CDBIDVector& assetIDs);
    CatalogResult RemoveAssetsKeywords(const CDBIDVector& assetIDs); // all of them
    CatalogResult GetKeywordStatusList(const CDBIDVector& assetIDs, std::map<int64_t, LinkStatus>& status);
};
