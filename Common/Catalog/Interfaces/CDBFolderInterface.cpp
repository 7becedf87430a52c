#include "Common/Catalog/Interfaces/CDBFolderInterface.h"

#include "Common/Catalog/Interfaces/CDBAssetInterface.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"

#include <ranges>

using enum CatalogResult;

// --- Folders

CatalogResult CDBFolderInterface::GetFolderIDForPath(
    int64_t rootID, const QString& path, MissingFolders missing, bool& added, int64_t& folderID)
{
    if (missing != MissingFolders::StayAway)
        CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBFolderTable>().GetFolderIDForPath(rootID, path, missing, added, folderID);
}

CatalogResult CDBFolderInterface::GetChildFolderID(
    int64_t rootID, int64_t parentID, const QString& name, MissingFolders missing, bool& added, int64_t& folderID)
{
    auto& folders = Tables().Get<CDBFolderTable>();
    if (parentID == 0) {
        added = false;
        return name == u"\\" ? folders.GetRootFolderID(rootID, folderID) : BadArgument;
    }
    if (missing != MissingFolders::StayAway)
        CATALOG_TRY(CheckWritable());
    return folders.GetChildFolderID(rootID, parentID, name, missing, added, folderID);
}

CatalogResult CDBFolderInterface::GetFolderInfoForPath(
    int64_t rootID, const QString& path, MissingFolders missing, bool& added, CDBFolderRec& folder)
{
    CatalogResult found = NotFound;
    // What is added can only be missing when a moved folder has just taken its place.
    for (int attempt = 0; attempt < 10 && (found == NotFound || found == NoSuchRecord); ++attempt) {
        int64_t folderID = 0;
        found = GetFolderIDForPath(rootID, path, missing, added, folderID);
        if (Succeeded(found))
            found = GetFolderInfo(folderID, folder);
        if (missing == MissingFolders::StayAway)
            break;
    }
    return found;
}

CatalogResult CDBFolderInterface::GetChildFolderInfo(
    int64_t rootID, int64_t parentID, const QString& name, MissingFolders missing, bool& added, CDBFolderRec& folder)
{
    int64_t folderID = 0;
    CATALOG_TRY(GetChildFolderID(rootID, parentID, name, missing, added, folderID));
    return GetFolderInfo(folderID, folder);
}

CatalogResult CDBFolderInterface::GetFolderInfo(int64_t folderID, CDBFolderRec& folder)
{
    return Tables().Get<CDBFolderTable>().GetRecord(folderID, folder);
}

CatalogResult CDBFolderInterface::GetFolderPath(int64_t folderID, QString& path)
{
    return Tables().Get<CDBFolderTable>().GetFolderPath(folderID, path);
}

CatalogResult CDBFolderInterface::AddFolder(int64_t parentID, CDBFolderRec& folder)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBFolderTable>().AddFolder(parentID, folder);
}

CatalogResult CDBFolderInterface::AddFolderDirect(CDBFolderRec& folder)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBFolderTable>().AddRecord(folder);
}

CatalogResult CDBFolderInterface::EditFolder(CDBFolderRec& folder)
{
    CATALOG_TRY(CheckWritable());
    auto& folders = Tables().Get<CDBFolderTable>();
    CATALOG_TRY(folders.EditRecord(folder));
    return folders.GetRecord(folder.FOLDER_ID, folder);
}

CatalogResult CDBFolderInterface::DeleteFolder(int64_t folderID, bool withContents)
{
    CATALOG_TRY(CheckWritable());
    auto& folders = Tables().Get<CDBFolderTable>();
    CDBFolderRec folder;
    CATALOG_TRY(folders.GetRecord(folderID, folder));
    CDBIDVector tree;
    CATALOG_TRY(folders.GetSubtreeFolderIDs(folderID, tree));
    if (!withContents && (tree.GetCount() > 1 || Tables().Get<CDBAssetTable>().HasAssetsInFolder(folderID)))
        return InUse;

    // The assets go first: those of a missing folder could never be found again.
    CDBAssetInterface assets(m_core);
    for (const int64_t id : tree)
        CATALOG_TRY(assets.DeleteAssetsByFolderID(id));
    for (const int64_t id : std::views::reverse(tree.Ids())) // whoever is stopped in between leaves a whole tree
        if (id != folderID || folder.PRNT_ID != 0)           // the top folder of a root is only emptied
            CATALOG_TRY(IgnoreNotFound(folders.DeleteRecordByID(id)));
    for (const int64_t id : tree) { // a scan may have added to it until it was gone
        CDBFolderTree late;
        CATALOG_TRY(folders.GetChildList(id, late));
        for (const CDBFolderRec& child : late)
            CATALOG_TRY(IgnoreNotFound(DeleteFolder(child.FOLDER_ID, true)));
        CATALOG_TRY(assets.DeleteAssetsByFolderID(id));
    }
    return Success;
}

CatalogResult CDBFolderInterface::MoveFolderTree(int64_t folderID, int64_t newRootID, int64_t newParentID)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBFolderTable>().MoveFolderTree(folderID, newRootID, newParentID);
}

CatalogResult CDBFolderInterface::RebindFolder(int64_t folderID, int64_t rootID, const QString& path)
{
    CATALOG_TRY(CheckWritable());
    auto& folders = Tables().Get<CDBFolderTable>();
    CDBFolderRec source;
    CATALOG_TRY(folders.GetRecord(folderID, source));
    bool added = false;
    CDBFolderRec target;
    CATALOG_TRY(GetFolderInfoForPath(rootID, path, MissingFolders::AreAdded, added, target));
    if (target.FOLDER_ID == folderID)
        return Success;

    // The target is replaced: it may neither hold the source nor lie in it.
    CDBIDVector targetTree, sourceTree;
    CATALOG_TRY(folders.GetSubtreeFolderIDs(target.FOLDER_ID, targetTree));
    CATALOG_TRY(folders.GetSubtreeFolderIDs(folderID, sourceTree));
    if (target.PRNT_ID == 0 || targetTree.Contains(folderID) || sourceTree.Contains(target.FOLDER_ID))
        return BadArgument;

    CATALOG_TRY(DissolveFolder(target.FOLDER_ID, folderID));
    CATALOG_TRY(folders.GetRecord(folderID, source));
    source.NAME = target.NAME;
    CATALOG_TRY(folders.EditRecord(source));
    CATALOG_TRY(folders.MoveFolderTree(folderID, rootID, target.PRNT_ID));
    return RebindFolder(folderID, rootID, path); // others may have made the target again: the newest is found first
}

CatalogResult CDBFolderInterface::MergeFolders(int64_t fromID, int64_t intoID)
{
    CATALOG_TRY(CheckWritable());
    auto& folders = Tables().Get<CDBFolderTable>();
    CDBFolderRec into;
    CATALOG_TRY(folders.GetRecord(intoID, into));
    CDBFolderTree children;
    CATALOG_TRY(folders.GetChildList(fromID, children));
    for (const CDBFolderRec& child : children) {
        int64_t namesake = 0;
        if (const CatalogResult found = folders.FindChildFolder(intoID, child.NAME, namesake); found == NotFound) {
            CATALOG_TRY(IgnoreNotFound(folders.MoveFolderTree(child.FOLDER_ID, into.FOLD_RT_ID, intoID)));
        } else {
            CATALOG_TRY(found);
            CATALOG_TRY(DissolveFolder(child.FOLDER_ID, namesake));
        }
    }
    return TakeContents(fromID, intoID);
}

// A scan or somebody who rates its pictures may add to it until it is gone.
CatalogResult CDBFolderInterface::DissolveFolder(int64_t fromID, int64_t intoID)
{
    CATALOG_TRY(MergeFolders(fromID, intoID));
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBFolderTable>().DeleteRecordByID(fromID)));
    return MergeFolders(fromID, intoID);
}

CatalogResult CDBFolderInterface::TakeContents(int64_t fromID, int64_t intoID)
{
    auto& assets = Tables().Get<CDBAssetTable>();
    std::vector<std::pair<int64_t, QString>> contents; // the folders' items, too
    CATALOG_TRY(assets.VisitFolder(fromID, [&] {
        contents.emplace_back(assets.CurrentAssetID(), assets.CurrentName());
        return Success;
    }));
    for (const auto& [assetID, name] : contents) {
        CatalogResult taken = AlreadyExists;
        for (int attempt = 0; attempt < 10 && taken == AlreadyExists; ++attempt) { // others add and join them, too
            int64_t namesake = 0;
            taken = assets.FindAssetByFolderAndName(intoID, name, namesake);
            if (Succeeded(taken))
                taken = CDBAssetInterface(m_core).ReplaceAsset(namesake, assetID);
            if (taken == NotFound || Succeeded(taken)) // if it is still there
                taken = IgnoreNotFound(assets.SetAssetFolder(assetID, intoID));
        }
        CATALOG_TRY(taken);
    }
    return Success;
}

CatalogResult CDBFolderInterface::SetFolderExclusionState(int64_t folderID, bool exclude)
{
    CATALOG_TRY(CheckWritable());
    auto& folders = Tables().Get<CDBFolderTable>();
    CDBFolderRec folder;
    CATALOG_TRY(folders.GetRecord(folderID, folder));
    if (exclude && folder.PRNT_ID > 0) {
        CDBAssetRec item; // of the folder in its parent
        item.FOLDER_ID = folder.PRNT_ID;
        item.NAME = folder.NAME;
        item.ORVDBUPOFF = TriState::No;
        item.ChangedFields = AssetField::ORVDBUPOFF;
        CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBAssetTable>().UpdateRecord(item, false)));
    }
    CDBFolderTree tree;
    CATALOG_TRY(folders.GetFolderTree(folderID, tree));
    for (CDBFolderRec& each : tree) {
        each.IS_EXCLUDE = ToTriState(exclude);
        CATALOG_TRY(folders.EditRecord(each));
        if (exclude) // searches would go on finding them
            CATALOG_TRY(CDBAssetInterface(m_core).DeleteAssetsByFolderID(each.FOLDER_ID));
    }
    Tables().NotifyChange(CatalogChange::Everything);
    return Success;
}

CatalogResult CDBFolderInterface::GetChildList(int64_t folderID, CollectionClass<CDBFolderRec>& children)
{
    return Tables().Get<CDBFolderTable>().GetChildList(folderID, children);
}

CatalogResult CDBFolderInterface::GetFolderTree(int64_t rootID, int64_t folderID, CDBFolderTree& tree)
{
    auto& folders = Tables().Get<CDBFolderTable>();
    if (folderID <= 0)
        CATALOG_TRY(folders.GetRootFolderID(rootID, folderID));
    return folders.GetFolderTree(folderID, tree);
}

CatalogResult CDBFolderInterface::GetContainingFolderIDs(int64_t folderID, bool withItself, CDBIDSet& folderIDs)
{
    CDBIDVector tree;
    CATALOG_TRY(Tables().Get<CDBFolderTable>().GetSubtreeFolderIDs(folderID, tree));
    folderIDs.insert(tree.begin(), tree.end());
    if (!withItself)
        folderIDs.erase(folderID);
    return Success;
}

CatalogResult CDBFolderInterface::GetParentsFolderIDslist(int64_t folderID, std::vector<CDBFolderRec>& parents)
{
    return Tables().Get<CDBFolderTable>().GetParentsFolderIDslist(folderID, parents);
}

CatalogResult CDBFolderInterface::GetExclusionPaths(int64_t rootID, QStringList& paths)
{
    CDBFolderRootRec root{.FOLD_RT_ID = rootID};
    CATALOG_TRY(GetFolderRootRec(root));
    auto& folders = Tables().Get<CDBFolderTable>();
    int64_t topFolderID = 0;
    CATALOG_TRY(folders.GetRootFolderID(rootID, topFolderID));
    QStringList below;
    CATALOG_TRY(folders.GetExclusionPaths(topFolderID, below));
    for (const QString& path : below)
        paths.append(orv::PathCombine(root.SYS_PATH, orv::FromStoredPath(path)));
    return Success;
}

// --- Roots

CatalogResult CDBFolderInterface::GetFolderRootList(CDBFolderRootList& roots)
{
    return Tables().Get<CDBFolderRootTable>().GetRecordList(roots);
}

CatalogResult CDBFolderInterface::GetLocalFolderRootRecs(std::vector<CDBFolderRootRec>& roots)
{
    CDBFolderRootList all;
    CATALOG_TRY(GetFolderRootList(all));
    roots = all.GetLocalRoots();
    return Success;
}

CatalogResult CDBFolderInterface::GetFolderRootRec(CDBFolderRootRec& root)
{
    if (root.FOLD_RT_ID <= 0)
        return BadArgument;
    return Tables().Get<CDBFolderRootTable>().GetRecord(root.FOLD_RT_ID, root);
}

// The first root of which this is true; without one the record stays as it is.
CatalogResult CDBFolderInterface::FindRoot(
    const std::function<bool(const CDBFolderRootRec&)>& test, CDBFolderRootRec& root)
{
    return IgnoreNotFound(Tables().Get<CDBFolderRootTable>().FindRoot(test, root));
}

CatalogResult CDBFolderInterface::GetFolderRootByRootPath(const QString& dbRootPath, CDBFolderRootRec& root)
{
    return FindRoot(
        [&](const auto& each) { return each.GetDBRootPath().compare(dbRootPath, Qt::CaseInsensitive) == 0; }, root);
}

CatalogResult CDBFolderInterface::GetFolderRootByDiscID(const QString& discID, CDBFolderRootRec& root)
{
    return FindRoot([&](const auto& each) { return each.DISC_ID.compare(discID, Qt::CaseInsensitive) == 0; }, root);
}

CatalogResult CDBFolderInterface::GetFolderRootByPnPID(const QString& deviceID, CDBFolderRootRec& root)
{
    return FindRoot([&](const auto& each) { return each.PNP_ID.compare(deviceID, Qt::CaseInsensitive) == 0; }, root);
}

CatalogResult CDBFolderInterface::GetPhotoDiscFolderRoot(const QString& name, CDBFolderRootRec& root)
{
    return Tables().Get<CDBFolderRootTable>().FindRoot(
        [&](const auto& each) {
            return each.ROOT_TYPE == u"PhotoDisc" && each.NAME.compare(name, Qt::CaseInsensitive) == 0;
        },
        root);
}

CatalogResult CDBFolderInterface::DoesRootWithNameAndTypeExist(
    const QString& name, const QString& rootType, bool& exists)
{
    exists = false;
    if (name.isEmpty() || rootType.isEmpty())
        return BadArgument;
    CDBFolderRootRec root;
    CATALOG_TRY(FindRoot(
        [&](const auto& each) {
            return each.ROOT_TYPE == rootType && each.NAME.compare(name, Qt::CaseInsensitive) == 0;
        },
        root));
    exists = root.FOLD_RT_ID != 0;
    return Success;
}

CatalogResult CDBFolderInterface::AddFolderRoot(CDBFolderRootRec& root, int64_t& topFolderID)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBFolderRootTable>().AddFolderRoot(root, topFolderID);
}

CatalogResult CDBFolderInterface::AddFolderRootDirect(CDBFolderRootRec& root)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBFolderRootTable>().AddRecord(root);
}

CatalogResult CDBFolderInterface::EditFolderRoot(CDBFolderRootRec& root)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBFolderRootTable>().EditRecord(root);
}

CatalogResult CDBFolderInterface::DeleteFolderRoot(int64_t rootID)
{
    CATALOG_TRY(CheckWritable());
    auto& folders = Tables().Get<CDBFolderTable>();
    int64_t topFolderID = 0;
    CATALOG_TRY(folders.GetRootFolderID(rootID, topFolderID));
    if (Tables().Get<CDBAssetTable>().HasAssetsInFolder(topFolderID))
        return InUse;
    CATALOG_TRY(folders.DeleteFolder(topFolderID, false));
    return Tables().Get<CDBFolderRootTable>().DeleteRecordByID(rootID);
}
