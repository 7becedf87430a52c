// CDBCategoryInterface: category trees and the assets in them.
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/CDBIDVector.h"
#include "Common/Catalog/Records/TreeRecords.h"

#include <map>

class CDBCategoryInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;

    // Trees. The top category of each has the root's name.
    CatalogResult GetCategoryRootList(CollectionClass<CDBCategoryRootRec>& roots);
    CatalogResult GetCategoryRootInfo(int64_t rootID, CDBCategoryRootRec& root);
    CatalogResult AddCategoryRoot(CDBCategoryRootRec& root, bool withTopCategory, int64_t& topCategoryID);
    CatalogResult EditCategoryRoot(CDBCategoryRootRec& root);
    CatalogResult DeleteCategoryRoot(int64_t rootID);
    CatalogResult DeleteAllCatRoots(); // these two only empty their table, for whoever fills a catalog from another
    CatalogResult DeleteAllCategories();
    CatalogResult GetCategoryIDByRootID(int64_t rootID, int64_t& categoryID);

    // Categories
    CatalogResult GetCategoryInfo(int64_t categoryID, CDBCategoryRec& category);
    CatalogResult GetCategoryTree(int64_t categoryID, CDBCategoryTree& tree);
    CatalogResult AddCategory(int64_t parentID, CDBCategoryRec& category);
    CatalogResult EditCategory(CDBCategoryRec& category);
    CatalogResult DeleteCategory(int64_t categoryID, bool withChildren); // InUse when it has some
    CatalogResult MoveCategoryTree(int64_t categoryID, int64_t newRootID, int64_t newParentID); // 0, 0: a new tree
    CatalogResult CopyCategoryTree(int64_t categoryID, int64_t rootID, int64_t parentID, int64_t& copyID);
    CatalogResult MergeCategories(int64_t sourceID, int64_t targetID); // adds the source's assets to the target
    CatalogResult VerifyCategoryIDs(const CDBIDVector& ids, CDBIDVector& present, CDBIDVector& missing);

    // Assets in categories
    CatalogResult AddAssetsToCategory(int64_t categoryID, const CDBIDVector& assetIDs);
    CatalogResult AddCategoryJoinRecord(CDBJoinCategoryAssetRec& link);
    CatalogResult RemoveAssetsFromCategory(int64_t categoryID, const CDBIDVector& assetIDs);
    CatalogResult UncategorizeAssets(const CDBIDVector& assetIDs);
    CatalogResult IsAssetCategorized(const CDBIDVector& assetIDs, std::vector<bool>& answers);
    CatalogResult GetCategoryStatusList(const CDBIDVector& assetIDs, std::map<int64_t, LinkStatus>& status);
    CatalogResult GetCategoryAssetJoinList(
        int64_t categoryID, bool withSubcategories, CollectionClass<CDBJoinCategoryAssetRec>& links);
    CatalogResult GetSortOrder(int64_t categoryID, int64_t assetID, int32_t& sortOrder);
    CatalogResult SetSortOrder(int64_t categoryID, int64_t assetID, int32_t sortOrder);
};
