#include "Common/Catalog/Model/CCollectionHelper.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Catalog/Model/EntryAssets.h"
#include "Common/Catalog/Model/FileTypes.h"
#include "Common/Catalog/Records/QueryPhraseOper.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;
using Request = CDatabaseRequestManager;

namespace {

constexpr int SmartIcon = 18335;
constexpr int RootIcon = 18336;

} // namespace

CCollectionHelper::CCollectionHelper(CDataManager& dataManager, CDatabaseAccess& database)
    : m_dataManager(dataManager)
    , m_database(database)
{
}

// ---- pictures

bool CCollectionHelper::AssignEntries(int64_t collectionID, const CDirRefTable& entries, const std::stop_token& quit)
{
    return AddAssignments(m_dataManager, entries, quit,
        [&](const CDBIDVector& ids) { return m_database.Do(Request::AddAssetsToCollection, collectionID, ids); });
}

bool CCollectionHelper::RemoveEntries(int64_t collectionID, const CDirRefTable& entries)
{
    return ChangeAssignments(m_dataManager, FindAssets(entries),
        [&](const CDBIDVector& ids) { return m_database.Do(Request::RemoveAssetsFromCollection, collectionID, ids); });
}

bool CCollectionHelper::UncollectEntries(const CDirRefTable& entries)
{
    return ChangeAssignments(m_dataManager, FindAssets(entries),
        [&](const CDBIDVector& ids) { return m_database.Do(Request::UncollectionizeAssets, ids); });
}

std::map<int64_t, LinkStatus> CCollectionHelper::GetEntryCollections(const CDirRefTable& entries)
{
    std::map<int64_t, LinkStatus> status;
    const CatalogedEntries assets = FindAssets(entries);
    if (!assets.ids.IsEmpty()
        && m_database.Insist(Request::GetCollectionStatusList, assets.ids, status) != CatalogResult::Done)
        status.clear();
    return status;
}

// ---- trees

int64_t CCollectionHelper::AddRoot(const QString& name, int64_t* topCollectionID)
{
    CDBCollectionRootRec root;
    root.NAME = name;
    int64_t top = 0;
    const CatalogResult added = m_database.Ask(Request::AddCollectionRoot, root, topCollectionID != nullptr, top);
    CCatalogAnswers::Note(added);
    if (added != CatalogResult::Done)
        return 0;
    if (topCollectionID)
        *topCollectionID = top;
    return root.CLR_ROOTID;
}

bool CCollectionHelper::CreateDefaultCollections()
{
    CDBCollectionRec top;
    top.NAME = orv::Str(18331, "My collections");
    top.ICON_ID = RootIcon;
    top.ATTRIBS = CollectionAttribute::Set;
    if (!CreateCollection(0, top))
        return false;

    const auto addSmart = [&](int name, CDBQueryPhraseRec rule, int field) {
        CDBCollectionRec collection;
        collection.NAME = orv::Str(name);
        collection.ICON_ID = SmartIcon;
        collection.ATTRIBS = CollectionAttribute::Smart;
        rule.FieldName = std::to_string(m_dataManager.GetMetadataHandler()->GetCatalogFieldID(field));
        return CreateCollection(top.COL_ID, collection) && AddQueryRule(collection.COL_ID, rule);
    };
    const auto latestDays = [](int days) {
        const FileTime now = GetCurrentFileTime();
        return CDBQueryPhraseRec{.FieldName = {},
            .Operator = int(typQueryPhraseOper::InLast),
            .ValueText = {},
            .FirstDate = AddDaysToFileTime(now, -days),
            .SecondDate = now};
    };
    CDBQueryPhraseRec videos{.FieldName = {}, .Operator = int(typQueryPhraseOper::AnyOf), .ValueText = {}};
    if (const auto films = m_dataManager.GetMetadataHandler()->ObtainLookupItem(MDSF_IMAGE_TYPE, AllFilmFormats))
        videos.AddValue(QString::number(films->LLITEM_ID));

    const bool modified = addSmart(orv::TextId(18332, "Changed in the last 5 days"), latestDays(5), MDSF_FILE_MODIFIED);
    const bool added = addSmart(orv::TextId(18372, "Added in the last 7 days"), latestDays(7), MDSF_DB_DATEADDED);
    const bool hasVideos
        = videos.ValueText.isEmpty() || addSmart(orv::TextId(18333, "Videos"), videos, MDSF_IMAGE_TYPE);
    return modified && added && hasVideos;
}

std::vector<CDBCollectionTree> CCollectionHelper::GetCollectionTrees()
{
    CollectionClass<CDBCollectionRootRec> roots;
    const auto readRoots
        = [&] { return m_database.Insist(Request::GetCollectionRootList, roots) == CatalogResult::Done; };
    if (!readRoots())
        return {};
    if (roots.IsEmpty()) {
        const CAdditionLock adding(m_database);
        if (!readRoots())
            return {};
        if (roots.IsEmpty() && !CreateDefaultCollections())
            qWarning("some default collections couldn't be made");
        if (roots.IsEmpty() && !readRoots())
            return {};
    }
    std::vector<CDBCollectionTree> trees;
    for (const CDBCollectionRootRec& root : roots) {
        CDBCollectionTree tree;
        int64_t top = 0;
        CatalogResult result = m_database.Insist(Request::GetCollectionIDByRootID, root.CLR_ROOTID, top);
        if (result == CatalogResult::Done)
            result = m_database.Insist(Request::GetCollectionTree, top, tree);
        if (IsBusy(result)) // with some of them, the others would seem to be gone
            return {};
        if (result == CatalogResult::Done)
            trees.push_back(std::move(tree));
    }
    return trees;
}

bool CCollectionHelper::GetCollectionInfo(int64_t collectionID, CDBCollectionRec& collection)
{
    return m_database.Insist(Request::GetCollectionInfo, collectionID, collection) == CatalogResult::Done;
}

bool CCollectionHelper::CreateCollection(int64_t parentID, CDBCollectionRec& collection)
{
    if (parentID != 0) {
        CDBCollectionRec parent;
        if (!GetCollectionInfo(parentID, parent))
            return false;
        collection.CLR_ROOTID = parent.CLR_ROOTID;
        return m_database.Insist(Request::AddCollection, parentID, collection) == CatalogResult::Done;
    }

    const int iconID = collection.ICON_ID, attributes = collection.ATTRIBS;
    int64_t top = 0;
    if (AddRoot(collection.NAME, &top) == 0 || !GetCollectionInfo(top, collection))
        return false;
    collection.ICON_ID = iconID;
    collection.ATTRIBS = attributes;
    return (iconID == 0 && attributes == 0) || m_database.Do(Request::EditCollection, collection);
}

bool CCollectionHelper::RenameCollection(int64_t collectionID, const QString& name)
{
    CDBCollectionRec collection;
    if (!GetCollectionInfo(collectionID, collection))
        return false;
    collection.NAME = name;
    if (collection.PRNT_ID != 0)
        return ChangeTree(m_dataManager, {.collectionIDs = {collectionID}},
            [&] { return m_database.Do(Request::EditCollection, collection); });

    CollectionClass<CDBCollectionRootRec> roots; // the top collection has its tree's name
    if (!m_database.Do(Request::GetCollectionRootList, roots))
        return false;
    for (CDBCollectionRootRec& root : roots)
        if (root.CLR_ROOTID == collection.CLR_ROOTID) {
            root.NAME = name;
            return ChangeTree(m_dataManager, {.collectionIDs = {collectionID}},
                [&] { return m_database.Do(Request::EditCollectionRoot, root); });
        }
    return false;
}

bool CCollectionHelper::MoveCollection(int64_t collectionID, int64_t newParentID)
{
    CDBCollectionRec parent; // none: the collection gets a tree of its own
    return (newParentID == 0 || GetCollectionInfo(newParentID, parent))
        && ChangeTree(m_dataManager, {.collectionIDs = {collectionID}},
            [&] { return m_database.Do(Request::MoveCollectionTree, collectionID, parent.CLR_ROOTID, newParentID); });
}

bool CCollectionHelper::CopyCollection(int64_t collectionID, int64_t newParentID, int64_t& copyID)
{
    CDBCollectionRec collection, parent;
    if (!GetCollectionInfo(collectionID, collection) || (newParentID != 0 && !GetCollectionInfo(newParentID, parent)))
        return false;
    const int64_t rootID = newParentID != 0 ? parent.CLR_ROOTID : AddRoot(collection.NAME, nullptr);
    const auto copyTree
        = [&] { return m_database.Do(Request::CopyCollectionTree, collectionID, rootID, newParentID, copyID); };
    CDBCollectionTree copies;
    return rootID != 0 && ChangeTree(m_dataManager, {.collectionIDs = {collectionID}}, copyTree)
        && m_database.Do(Request::GetCollectionTree, copyID, copies)
        && std::all_of(copies.begin(), copies.end(), [&](const CDBCollectionRec& copy) { // there is one target
               return !(copy.ATTRIBS & CollectionAttribute::Target)
                   || SetAttribute(copy.COL_ID, CollectionAttribute::Target, false);
           });
}

bool CCollectionHelper::MergeCollections(int64_t sourceID, int64_t targetID)
{
    return ChangeTree(m_dataManager, {.collectionIDs = {sourceID}},
        [&] { return m_database.Do(Request::MergeCollections, sourceID, targetID); });
}

bool CCollectionHelper::DeleteCollection(int64_t collectionID)
{
    CDBCollectionRec collection;
    if (!GetCollectionInfo(collectionID, collection))
        return false;
    return ChangeTree(m_dataManager, {.collectionIDs = {collectionID}}, [&] {
        return collection.PRNT_ID != 0 ? m_database.Do(Request::DeleteCollection, collectionID, true)
                                       : m_database.Do(Request::DeleteCollectionRoot, collection.CLR_ROOTID);
    });
}

// ---- smart collections, the target

bool CCollectionHelper::AddQueryRule(int64_t collectionID, const CDBQueryPhraseRec& rule)
{
    CDBCollectionQueryRec query;
    static_cast<CDBQueryPhraseRec&>(query) = rule;
    return m_database.Do(Request::AddCollectionQuery, collectionID, query);
}

bool CCollectionHelper::ReplaceQueryRules(int64_t collectionID, const std::vector<CDBQueryPhraseRec>& rules)
{
    return m_database.Insist(Request::ReplaceCollectionQueries, collectionID, rules) == CatalogResult::Done;
}

std::optional<std::vector<CDBQueryPhraseRec>> CCollectionHelper::GetQueryRules(int64_t collectionID)
{
    CollectionClass<CDBCollectionQueryRec> queries;
    // Nobody shall take a busy catalog for a collection without rules, and save it so.
    if (m_database.Insist(Request::GetCollectionQueryList, collectionID, false, queries) != CatalogResult::Done)
        return {};
    return std::vector<CDBQueryPhraseRec>(queries.begin(), queries.end());
}

bool CCollectionHelper::SetAttribute(int64_t collectionID, int32_t attribute, bool set)
{
    CDBCollectionRec collection;
    if (!GetCollectionInfo(collectionID, collection))
        return false;
    collection.ATTRIBS = set ? collection.ATTRIBS | attribute : collection.ATTRIBS & ~attribute;
    return m_database.Do(Request::EditCollection, collection);
}

bool CCollectionHelper::SetTargetCollection(int64_t collectionID)
{
    for (const CDBCollectionTree& tree : GetCollectionTrees())
        for (const CDBCollectionRec& old : tree)
            if (old.ATTRIBS & CollectionAttribute::Target && old.COL_ID != collectionID
                && !SetAttribute(old.COL_ID, CollectionAttribute::Target, false))
                return false;
    return collectionID == 0 || SetAttribute(collectionID, CollectionAttribute::Target, true);
}
