// CDBCollectionInterface: collection trees, the assets in them and the rules of smart collections.
//
// A smart collection is made in two steps: AddCollection with CollectionAttribute::Smart, then AddCollectionQuery for
// each rule. The rules are the phrases of a search.
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/CDBIDVector.h"
#include "Common/Catalog/Records/CDBQueryPhraseRec.h"
#include "Common/Catalog/Records/TreeRecords.h"

#include <map>

class CDBCollectionInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;

    CatalogResult GetCollectionRootList(CollectionClass<CDBCollectionRootRec>& roots);
    CatalogResult AddCollectionRoot(CDBCollectionRootRec& root, bool withTopCollection, int64_t& topCollectionID);
    CatalogResult EditCollectionRoot(CDBCollectionRootRec& root); // renames the top collection
    CatalogResult DeleteCollectionRoot(int64_t rootID);
    CatalogResult GetCollectionIDByRootID(int64_t rootID, int64_t& collectionID);

    CatalogResult GetCollectionInfo(int64_t collectionID, CDBCollectionRec& collection);
    CatalogResult GetCollectionTree(int64_t collectionID, CDBCollectionTree& tree);
    CatalogResult AddCollection(int64_t parentID, CDBCollectionRec& collection);
    CatalogResult AddCollectionDirect(CDBCollectionRec& collection); // with the id and parent that it has
    CatalogResult EditCollection(CDBCollectionRec& collection);
    CatalogResult DeleteCollection(int64_t collectionID, bool withChildren); // InUse when it has some
    CatalogResult MoveCollectionTree(int64_t collectionID, int64_t newRootID, int64_t newParentID); // 0, 0: a new tree
    CatalogResult CopyCollectionTree(int64_t collectionID, int64_t rootID, int64_t parentID, int64_t& copyID);
    CatalogResult MergeCollections(int64_t sourceID, int64_t targetID); // adds the source's assets to the target

    CatalogResult AddAssetsToCollection(int64_t collectionID, const CDBIDVector& assetIDs);
    CatalogResult RemoveAssetsFromCollection(int64_t collectionID, const CDBIDVector& assetIDs);
    CatalogResult UncollectionizeAssets(const CDBIDVector& assetIDs);
    CatalogResult IsAssetCollectionized(const CDBIDVector& assetIDs, std::vector<bool>& answers);
    CatalogResult GetCollectionStatusList(const CDBIDVector& assetIDs, std::map<int64_t, LinkStatus>& status);
    CatalogResult GetCollectionAssetJoinList(
        int64_t collectionID, bool withSubcollections, CollectionClass<CDBCollectionAssetRec>& links);
    CatalogResult GetCollectionSortOrder(int64_t collectionID, int64_t assetID, int32_t& sortOrder);
    CatalogResult SetCollectionSortOrder(int64_t collectionID, int64_t assetID, int32_t sortOrder);

    CatalogResult GetCollectionQueryList(
        int64_t collectionID, bool withSubcollections, CollectionClass<CDBCollectionQueryRec>& rules);
    CatalogResult GetCollectionQueryInfo(int64_t ruleID, CDBCollectionQueryRec& rule);
    CatalogResult AddCollectionQuery(int64_t collectionID, CDBCollectionQueryRec& rule);
    CatalogResult RemoveCollectionQueries(int64_t collectionID);
    // The old rules stay when one of the new ones is refused, and go only when all of these are there.
    CatalogResult ReplaceCollectionQueries(int64_t collectionID, const std::vector<CDBQueryPhraseRec>& rules);
};
