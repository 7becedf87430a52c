// What the requests on categories, collections and keywords have in common: trees of nodes, and links to assets.
#pragma once

#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"
#include "Common/Catalog/Tables/Trees/CDBTreeTable.h"

#include <unordered_map>
#include <vector>

namespace TreeOperations {

// Copies the node and all below it, with their assets. `change` may alter a copy before it is added; `added` gets the
// ids of each node and its copy.
template<class Rec, auto ID, class Change, class Added>
CatalogResult CopyTree(CDBTreeTable<Rec, ID>& nodes, CDBAssetLinkTable& links, int64_t sourceID, int64_t parentID,
    Change&& change, Added&& added, int64_t& copyID)
{
    CollectionClass<Rec> tree; // read before the first copy is made: the target may lie in it
    CATALOG_TRY(nodes.GetTree(sourceID, tree));
    std::unordered_map<int64_t, int64_t> copies{{tree.GetAt(0).PRNT_ID, parentID}};
    for (const Rec& source : tree) {
        Rec copy = source;
        copy.*ID = 0;
        copy.PRNT_ID = copies.at(source.PRNT_ID);
        change(copy);
        CATALOG_TRY(nodes.AddRecordDirect(copy));
        copies[source.*ID] = copy.*ID;
        CATALOG_TRY(links.CopyLinks(source.*ID, copy.*ID));
        CATALOG_TRY(added(source.*ID, copy.*ID));
    }
    copyID = copies.at(sourceID);
    return CatalogResult::Success;
}

template<class Rec, auto ID>
CatalogResult DeleteNode(CDBTreeTable<Rec, ID>& nodes, int64_t id, bool withChildren)
{
    return !withChildren && nodes.HasChildren(id) ? CatalogResult::InUse : nodes.DeleteRecordByID(id);
}

// Calls `use` for the node's id and, when asked, for all below it.
template<class Rec, auto ID, class Use>
CatalogResult ForEachNode(CDBTreeTable<Rec, ID>& nodes, int64_t id, bool withSubtree, Use&& use)
{
    CDBIDVector ids;
    if (withSubtree)
        CATALOG_TRY(nodes.GetSubtreeIDs(id, ids));
    else
        ids.Add(id);
    for (const int64_t node : ids)
        CATALOG_TRY(use(node));
    return CatalogResult::Success;
}

inline CatalogResult VerifyIDs(CDBTableBase& nodes, const CDBIDVector& ids, CDBIDVector& present, CDBIDVector& missing)
{
    for (const int64_t id : ids) {
        const CatalogResult found = nodes.CheckIDExists(id);
        if (found != CatalogResult::NoSuchRecord)
            CATALOG_TRY(found);
        (Succeeded(found) ? present : missing).Add(id);
    }
    return CatalogResult::Success;
}

inline std::vector<bool> HaveLinks(CDBAssetLinkTable& links, const CDBIDVector& assetIDs)
{
    std::vector<bool> answers;
    answers.reserve(assetIDs.GetCount());
    for (const int64_t assetID : assetIDs)
        answers.push_back(links.HasLinksForAsset(assetID));
    return answers;
}

} // namespace TreeOperations
