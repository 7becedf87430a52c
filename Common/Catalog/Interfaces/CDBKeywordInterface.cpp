#include "Common/Catalog/Interfaces/CDBKeywordInterface.h"

#include "Common/Catalog/Interfaces/Private/TreeOperations.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Trees/KeywordTables.h"

using enum CatalogResult;

CatalogResult CDBKeywordInterface::GetKeywordRootRecList(CollectionClass<CDBKeywordRec>& keywords)
{
    return Tables().Get<CDBKeywordTable>().GetChildren(0, keywords);
}

CatalogResult CDBKeywordInterface::GetKeywordInfo(int64_t keywordID, CDBKeywordRec& keyword)
{
    return Tables().Get<CDBKeywordTable>().GetRecord(keywordID, keyword);
}

// 0 stands for the root: all keywords, tree by tree.
CatalogResult CDBKeywordInterface::GetKeywordTree(int64_t keywordID, CDBKeywordTree& tree)
{
    auto& table = Tables().Get<CDBKeywordTable>();
    if (keywordID != 0)
        return table.GetTree(keywordID, tree);
    CollectionClass<CDBKeywordRec> tops;
    CATALOG_TRY(table.GetChildren(0, tops));
    for (const CDBKeywordRec& top : tops)
        CATALOG_TRY(table.GetTree(top.KW_ID, tree));
    return CatalogResult::Success;
}

CatalogResult CDBKeywordInterface::AddKeyword(int64_t parentID, CDBKeywordRec& keyword)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBKeywordTable>().AddRecord(parentID, keyword);
}

CatalogResult CDBKeywordInterface::EditKeyword(CDBKeywordRec& keyword)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBKeywordTable>().EditRecord(keyword);
}

CatalogResult CDBKeywordInterface::DeleteKeyword(int64_t keywordID, bool withChildren)
{
    CATALOG_TRY(CheckWritable());
    return TreeOperations::DeleteNode(Tables().Get<CDBKeywordTable>(), keywordID, withChildren);
}

CatalogResult CDBKeywordInterface::MoveKeywordTree(int64_t keywordID, int64_t newParentID)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBKeywordTable>().MoveTree(keywordID, newParentID);
}

CatalogResult CDBKeywordInterface::CopyKeywordTree(int64_t keywordID, int64_t parentID, int64_t& copyID)
{
    CATALOG_TRY(CheckWritable());
    return TreeOperations::CopyTree(
        Tables().Get<CDBKeywordTable>(), Tables().Get<CDBJoinKeywordAssetTable>(), keywordID, parentID,
        [](CDBKeywordRec&) {}, [](int64_t, int64_t) { return Success; }, copyID);
}

CatalogResult CDBKeywordInterface::MergeKeywords(int64_t sourceID, int64_t targetID)
{
    if (sourceID <= 0 || targetID <= 0)
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBJoinKeywordAssetTable>().CopyLinks(sourceID, targetID);
}

CatalogResult CDBKeywordInterface::VerifyKeywordIDs(const CDBIDVector& ids, CDBIDVector& present, CDBIDVector& missing)
{
    CATALOG_TRY(CheckWritable());
    return TreeOperations::VerifyIDs(Tables().Get<CDBKeywordTable>(), ids, present, missing);
}

CatalogResult CDBKeywordInterface::AddAssetsToKeywords(const CDBIDVector& keywordIDs, const CDBIDVector& assetIDs)
{
    CATALOG_TRY(CheckWritable());
    for (const int64_t keywordID : keywordIDs)
        CATALOG_TRY(Tables().Get<CDBJoinKeywordAssetTable>().AddLinks(keywordID, assetIDs));
    return Success;
}

CatalogResult CDBKeywordInterface::RemoveAssetsFromKeyword(int64_t keywordID, const CDBIDVector& assetIDs)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBJoinKeywordAssetTable>().RemoveLinks(keywordID, assetIDs);
}

CatalogResult CDBKeywordInterface::RemoveAssetsKeywords(const CDBIDVector& assetIDs)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBJoinKeywordAssetTable>().DeleteLinksOfAssets(assetIDs);
}

CatalogResult CDBKeywordInterface::GetKeywordStatusList(
    const CDBIDVector& assetIDs, std::map<int64_t, LinkStatus>& status)
{
    return Tables().Get<CDBJoinKeywordAssetTable>().GetStatusList(assetIDs, status);
}
