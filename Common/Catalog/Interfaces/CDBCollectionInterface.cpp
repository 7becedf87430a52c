#include "Common/Catalog/Interfaces/CDBCollectionInterface.h"

#include "Common/Catalog/Interfaces/Private/TreeOperations.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Trees/CollectionTables.h"

using enum CatalogResult;

// --- Trees

CatalogResult CDBCollectionInterface::GetCollectionRootList(CollectionClass<CDBCollectionRootRec>& roots)
{
    return Tables().Get<CDBCollectionRootTable>().GetRecordList(roots);
}

CatalogResult CDBCollectionInterface::AddCollectionRoot(
    CDBCollectionRootRec& root, bool withTopCollection, int64_t& topCollectionID)
{
    topCollectionID = 0;
    CATALOG_TRY(CheckWritable());
    CATALOG_TRY(Tables().Get<CDBCollectionRootTable>().AddRecord(root));
    if (!withTopCollection)
        return Success;
    CDBCollectionRec top{.CLR_ROOTID = root.CLR_ROOTID, .NAME = root.NAME};
    CATALOG_TRY(Tables().Get<CDBCollectionTable>().AddRecord(0, top));
    topCollectionID = top.COL_ID;
    return Success;
}

CatalogResult CDBCollectionInterface::EditCollectionRoot(CDBCollectionRootRec& root)
{
    CATALOG_TRY(CheckWritable());
    auto& collections = Tables().Get<CDBCollectionTable>();
    CDBCollectionRec top;
    CATALOG_TRY(collections.GetTopCollection(root.CLR_ROOTID, top));
    CATALOG_TRY(Tables().Get<CDBCollectionRootTable>().EditRecord(root)); // by which other catalogs know the tree
    top.NAME = root.NAME;
    return collections.EditRecord(top);
}

CatalogResult CDBCollectionInterface::DeleteCollectionRoot(int64_t rootID)
{
    CATALOG_TRY(CheckWritable());
    int64_t topID = 0;
    CATALOG_TRY(GetCollectionIDByRootID(rootID, topID));
    CATALOG_TRY(Tables().Get<CDBCollectionTable>().DeleteRecordByID(topID));
    return Tables().Get<CDBCollectionRootTable>().DeleteRecordByID(rootID);
}

CatalogResult CDBCollectionInterface::GetCollectionIDByRootID(int64_t rootID, int64_t& collectionID)
{
    CDBCollectionRec top;
    CATALOG_TRY(Tables().Get<CDBCollectionTable>().GetTopCollection(rootID, top));
    collectionID = top.COL_ID;
    return Success;
}

// --- Collections

CatalogResult CDBCollectionInterface::GetCollectionInfo(int64_t collectionID, CDBCollectionRec& collection)
{
    return Tables().Get<CDBCollectionTable>().GetRecord(collectionID, collection);
}

CatalogResult CDBCollectionInterface::GetCollectionTree(int64_t collectionID, CDBCollectionTree& tree)
{
    return Tables().Get<CDBCollectionTable>().GetTree(collectionID, tree);
}

CatalogResult CDBCollectionInterface::AddCollection(int64_t parentID, CDBCollectionRec& collection)
{
    CATALOG_TRY(CheckWritable());
    if (collection.CLR_ROOTID <= 0)
        return BadArgument;
    return Tables().Get<CDBCollectionTable>().AddRecord(parentID, collection);
}

CatalogResult CDBCollectionInterface::AddCollectionDirect(CDBCollectionRec& collection)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBCollectionTable>().AddRecordDirect(collection);
}

CatalogResult CDBCollectionInterface::EditCollection(CDBCollectionRec& collection)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBCollectionTable>().EditRecord(collection);
}

CatalogResult CDBCollectionInterface::DeleteCollection(int64_t collectionID, bool withChildren)
{
    CATALOG_TRY(CheckWritable());
    return TreeOperations::DeleteNode(Tables().Get<CDBCollectionTable>(), collectionID, withChildren);
}

CatalogResult CDBCollectionInterface::MoveCollectionTree(int64_t collectionID, int64_t newRootID, int64_t newParentID)
{
    CATALOG_TRY(CheckWritable());
    auto& roots = Tables().Get<CDBCollectionRootTable>();
    auto& collections = Tables().Get<CDBCollectionTable>();
    CDBCollectionRec collection;
    CATALOG_TRY(collections.GetRecord(collectionID, collection));
    if (newRootID == 0) {
        if (newParentID != 0)
            return BadArgument;
        CDBCollectionRootRec root{.NAME = collection.NAME};
        CATALOG_TRY(roots.AddRecord(root));
        newRootID = root.CLR_ROOTID;
    }
    CATALOG_TRY(collections.MoveTree(collectionID, newRootID, newParentID));
    const bool leftItsTree = collection.PRNT_ID == 0 && collection.CLR_ROOTID != newRootID;
    return leftItsTree ? roots.DeleteRecordByID(collection.CLR_ROOTID) : Success;
}

CatalogResult CDBCollectionInterface::CopyCollectionTree(
    int64_t collectionID, int64_t rootID, int64_t parentID, int64_t& copyID)
{
    CATALOG_TRY(CheckWritable());
    CATALOG_TRY(TreeOperations::CopyTree(
        Tables().Get<CDBCollectionTable>(), Tables().Get<CDBCollectionAssetTable>(), collectionID, parentID,
        [&](CDBCollectionRec& copy) { copy.CLR_ROOTID = rootID; },
        [&](int64_t source, int64_t copy) {
            CollectionClass<CDBCollectionQueryRec> rules;
            CATALOG_TRY(GetCollectionQueryList(source, false, rules));
            for (CDBCollectionQueryRec& rule : rules)
                CATALOG_TRY(AddCollectionQuery(copy, rule));
            return Success;
        },
        copyID));
    Tables().NotifyChange(CatalogChange::Collections); // of categories and keywords, an edit follows that tells it
    return Success;
}

CatalogResult CDBCollectionInterface::MergeCollections(int64_t sourceID, int64_t targetID)
{
    if (sourceID <= 0 || targetID <= 0)
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBCollectionAssetTable>().CopyLinks(sourceID, targetID);
}

// --- Assets in collections

CatalogResult CDBCollectionInterface::AddAssetsToCollection(int64_t collectionID, const CDBIDVector& assetIDs)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBCollectionAssetTable>().AddLinks(collectionID, assetIDs);
}

CatalogResult CDBCollectionInterface::RemoveAssetsFromCollection(int64_t collectionID, const CDBIDVector& assetIDs)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBCollectionAssetTable>().RemoveLinks(collectionID, assetIDs);
}

CatalogResult CDBCollectionInterface::UncollectionizeAssets(const CDBIDVector& assetIDs)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBCollectionAssetTable>().DeleteLinksOfAssets(assetIDs);
}

CatalogResult CDBCollectionInterface::IsAssetCollectionized(const CDBIDVector& assetIDs, std::vector<bool>& answers)
{
    answers = TreeOperations::HaveLinks(Tables().Get<CDBCollectionAssetTable>(), assetIDs);
    return Success;
}

CatalogResult CDBCollectionInterface::GetCollectionStatusList(
    const CDBIDVector& assetIDs, std::map<int64_t, LinkStatus>& status)
{
    return Tables().Get<CDBCollectionAssetTable>().GetStatusList(assetIDs, status);
}

CatalogResult CDBCollectionInterface::GetCollectionAssetJoinList(
    int64_t collectionID, bool withSubcollections, CollectionClass<CDBCollectionAssetRec>& links)
{
    links.RemoveAll();
    return TreeOperations::ForEachNode(Tables().Get<CDBCollectionTable>(), collectionID, withSubcollections,
        [&](int64_t id) { return Tables().Get<CDBCollectionAssetTable>().GetOwnerLinks(id, links); });
}

CatalogResult CDBCollectionInterface::GetCollectionSortOrder(int64_t collectionID, int64_t assetID, int32_t& sortOrder)
{
    return Tables().Get<CDBCollectionAssetTable>().GetSortOrder(collectionID, assetID, sortOrder);
}

CatalogResult CDBCollectionInterface::SetCollectionSortOrder(int64_t collectionID, int64_t assetID, int32_t sortOrder)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBCollectionAssetTable>().SetSortOrder(collectionID, assetID, sortOrder);
}

// --- Rules of smart collections

CatalogResult CDBCollectionInterface::GetCollectionQueryList(
    int64_t collectionID, bool withSubcollections, CollectionClass<CDBCollectionQueryRec>& rules)
{
    rules.RemoveAll();
    return TreeOperations::ForEachNode(Tables().Get<CDBCollectionTable>(), collectionID, withSubcollections,
        [&](int64_t id) { return Tables().Get<CDBCollectionQueryTable>().GetRecordsOfCollection(id, rules); });
}

CatalogResult CDBCollectionInterface::GetCollectionQueryInfo(int64_t ruleID, CDBCollectionQueryRec& rule)
{
    return Tables().Get<CDBCollectionQueryTable>().GetRecord(ruleID, rule);
}

CatalogResult CDBCollectionInterface::AddCollectionQuery(int64_t collectionID, CDBCollectionQueryRec& rule)
{
    CATALOG_TRY(CheckWritable());
    rule.COL_ID = collectionID;
    return Tables().Get<CDBCollectionQueryTable>().AddRecord(rule);
}

CatalogResult CDBCollectionInterface::RemoveCollectionQueries(int64_t collectionID)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBCollectionQueryTable>().DeleteRecordsOfCollection(collectionID);
}

CatalogResult CDBCollectionInterface::ReplaceCollectionQueries(
    int64_t collectionID, const std::vector<CDBQueryPhraseRec>& rules)
{
    CATALOG_TRY(CheckWritable());
    auto& table = Tables().Get<CDBCollectionQueryTable>();
    CollectionClass<CDBCollectionQueryRec> old;
    CATALOG_TRY(table.GetRecordsOfCollection(collectionID, old));
    std::vector<int64_t> added;
    for (const CDBQueryPhraseRec& rule : rules) {
        CDBCollectionQueryRec record;
        static_cast<CDBQueryPhraseRec&>(record) = rule;
        record.COL_ID = collectionID;
        if (const CatalogResult result = table.AddRecord(record); result != Success) {
            for (const int64_t id : added)
                CATALOG_TRY(table.DeleteRecordByID(id));
            return result;
        }
        added.push_back(record.ID);
    }
    for (const CDBCollectionQueryRec& rule : old)
        CATALOG_TRY(table.DeleteRecordByID(rule.ID));
    Tables().NotifyChange(CatalogChange::CollectionRules);
    return Success;
}
