#include "Common/Catalog/Interfaces/CDBCategoryInterface.h"

#include "Common/Catalog/Interfaces/Private/TreeOperations.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Trees/CategoryTables.h"

using enum CatalogResult;

// --- Trees

CatalogResult CDBCategoryInterface::GetCategoryRootList(CollectionClass<CDBCategoryRootRec>& roots)
{
    return Tables().Get<CDBCategoryRootTable>().GetRecordList(roots);
}

CatalogResult CDBCategoryInterface::GetCategoryRootInfo(int64_t rootID, CDBCategoryRootRec& root)
{
    return Tables().Get<CDBCategoryRootTable>().GetRecord(rootID, root);
}

CatalogResult CDBCategoryInterface::AddCategoryRoot(
    CDBCategoryRootRec& root, bool withTopCategory, int64_t& topCategoryID)
{
    topCategoryID = 0;
    CATALOG_TRY(CheckWritable());
    CATALOG_TRY(Tables().Get<CDBCategoryRootTable>().AddRecord(root));
    if (!withTopCategory)
        return Success;
    CDBCategoryRec top{.CAT_ROOTID = root.CAT_ROOTID, .NAME = root.NAME};
    CATALOG_TRY(Tables().Get<CDBCategoryTable>().AddRecord(0, top));
    topCategoryID = top.CAT_ID;
    return Success;
}

CatalogResult CDBCategoryInterface::DeleteAllCatRoots()
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBCategoryRootTable>().DeleteAllRecords();
}

CatalogResult CDBCategoryInterface::DeleteAllCategories()
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBCategoryTable>().DeleteAllRecords();
}

CatalogResult CDBCategoryInterface::EditCategoryRoot(CDBCategoryRootRec& root)
{
    CATALOG_TRY(CheckWritable());
    CATALOG_TRY(Tables().Get<CDBCategoryRootTable>().EditRecord(root));
    auto& categories = Tables().Get<CDBCategoryTable>();
    CDBCategoryRec top;
    const CatalogResult found = categories.GetTopCategory(root.CAT_ROOTID, top);
    if (found == NotFound)
        return Success;
    CATALOG_TRY(found);
    top.NAME = root.NAME;
    return categories.EditRecord(top);
}

CatalogResult CDBCategoryInterface::DeleteCategoryRoot(int64_t rootID)
{
    CATALOG_TRY(CheckWritable());
    int64_t topID = 0;
    CATALOG_TRY(GetCategoryIDByRootID(rootID, topID));
    CATALOG_TRY(Tables().Get<CDBCategoryTable>().DeleteRecordByID(topID));
    return Tables().Get<CDBCategoryRootTable>().DeleteRecordByID(rootID);
}

CatalogResult CDBCategoryInterface::GetCategoryIDByRootID(int64_t rootID, int64_t& categoryID)
{
    CDBCategoryRec top;
    CATALOG_TRY(Tables().Get<CDBCategoryTable>().GetTopCategory(rootID, top));
    categoryID = top.CAT_ID;
    return Success;
}

// --- Categories

CatalogResult CDBCategoryInterface::GetCategoryInfo(int64_t categoryID, CDBCategoryRec& category)
{
    return Tables().Get<CDBCategoryTable>().GetRecord(categoryID, category);
}

CatalogResult CDBCategoryInterface::GetCategoryTree(int64_t categoryID, CDBCategoryTree& tree)
{
    return Tables().Get<CDBCategoryTable>().GetTree(categoryID, tree);
}

CatalogResult CDBCategoryInterface::AddCategory(int64_t parentID, CDBCategoryRec& category)
{
    CATALOG_TRY(CheckWritable());
    if (category.CAT_ROOTID <= 0)
        return BadArgument;
    return Tables().Get<CDBCategoryTable>().AddRecord(parentID, category);
}

CatalogResult CDBCategoryInterface::EditCategory(CDBCategoryRec& category)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBCategoryTable>().EditRecord(category);
}

CatalogResult CDBCategoryInterface::DeleteCategory(int64_t categoryID, bool withChildren)
{
    CATALOG_TRY(CheckWritable());
    return TreeOperations::DeleteNode(Tables().Get<CDBCategoryTable>(), categoryID, withChildren);
}

CatalogResult CDBCategoryInterface::MoveCategoryTree(int64_t categoryID, int64_t newRootID, int64_t newParentID)
{
    CATALOG_TRY(CheckWritable());
    auto& roots = Tables().Get<CDBCategoryRootTable>();
    auto& categories = Tables().Get<CDBCategoryTable>();
    CDBCategoryRec category;
    CATALOG_TRY(categories.GetRecord(categoryID, category));
    if (newRootID == 0) {
        if (newParentID != 0)
            return BadArgument;
        CDBCategoryRootRec root; // keeps the icon
        CATALOG_TRY(roots.GetRecord(category.CAT_ROOTID, root));
        root.NAME = category.NAME;
        CATALOG_TRY(roots.AddRecord(root));
        newRootID = root.CAT_ROOTID;
    }
    CATALOG_TRY(categories.MoveTree(categoryID, newRootID, newParentID));
    const bool leftItsTree = category.PRNT_ID == 0 && category.CAT_ROOTID != newRootID;
    return leftItsTree ? roots.DeleteRecordByID(category.CAT_ROOTID) : Success;
}

CatalogResult CDBCategoryInterface::CopyCategoryTree(
    int64_t categoryID, int64_t rootID, int64_t parentID, int64_t& copyID)
{
    CATALOG_TRY(CheckWritable());
    return TreeOperations::CopyTree(
        Tables().Get<CDBCategoryTable>(), Tables().Get<CDBJoinCategoryAssetTable>(), categoryID, parentID,
        [&](CDBCategoryRec& copy) { copy.CAT_ROOTID = rootID; }, [](int64_t, int64_t) { return Success; }, copyID);
}

CatalogResult CDBCategoryInterface::MergeCategories(int64_t sourceID, int64_t targetID)
{
    if (sourceID <= 0 || targetID <= 0)
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBJoinCategoryAssetTable>().CopyLinks(sourceID, targetID);
}

CatalogResult CDBCategoryInterface::VerifyCategoryIDs(
    const CDBIDVector& ids, CDBIDVector& present, CDBIDVector& missing)
{
    CATALOG_TRY(CheckWritable());
    return TreeOperations::VerifyIDs(Tables().Get<CDBCategoryTable>(), ids, present, missing);
}

// --- Assets in categories

CatalogResult CDBCategoryInterface::AddAssetsToCategory(int64_t categoryID, const CDBIDVector& assetIDs)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBJoinCategoryAssetTable>().AddLinks(categoryID, assetIDs);
}

CatalogResult CDBCategoryInterface::AddCategoryJoinRecord(CDBJoinCategoryAssetRec& link)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBJoinCategoryAssetTable>().AddLink(link);
}

CatalogResult CDBCategoryInterface::RemoveAssetsFromCategory(int64_t categoryID, const CDBIDVector& assetIDs)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBJoinCategoryAssetTable>().RemoveLinks(categoryID, assetIDs);
}

CatalogResult CDBCategoryInterface::UncategorizeAssets(const CDBIDVector& assetIDs)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBJoinCategoryAssetTable>().DeleteLinksOfAssets(assetIDs);
}

CatalogResult CDBCategoryInterface::IsAssetCategorized(const CDBIDVector& assetIDs, std::vector<bool>& answers)
{
    answers = TreeOperations::HaveLinks(Tables().Get<CDBJoinCategoryAssetTable>(), assetIDs);
    return Success;
}

CatalogResult CDBCategoryInterface::GetCategoryStatusList(
    const CDBIDVector& assetIDs, std::map<int64_t, LinkStatus>& status)
{
    return Tables().Get<CDBJoinCategoryAssetTable>().GetStatusList(assetIDs, status);
}

CatalogResult CDBCategoryInterface::GetCategoryAssetJoinList(
    int64_t categoryID, bool withSubcategories, CollectionClass<CDBJoinCategoryAssetRec>& links)
{
    links.RemoveAll();
    return TreeOperations::ForEachNode(Tables().Get<CDBCategoryTable>(), categoryID, withSubcategories,
        [&](int64_t id) { return Tables().Get<CDBJoinCategoryAssetTable>().GetOwnerLinks(id, links); });
}

CatalogResult CDBCategoryInterface::GetSortOrder(int64_t categoryID, int64_t assetID, int32_t& sortOrder)
{
    return Tables().Get<CDBJoinCategoryAssetTable>().GetSortOrder(categoryID, assetID, sortOrder);
}

CatalogResult CDBCategoryInterface::SetSortOrder(int64_t categoryID, int64_t assetID, int32_t sortOrder)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBJoinCategoryAssetTable>().SetSortOrder(categoryID, assetID, sortOrder);
}
