// The upkeep of a catalog: folders that moved, records of vanished files, smaller and faster tables.
#include "Common/Catalog/Interfaces/CDBAssetInterface.h"
#include "Common/Catalog/Interfaces/CDBFolderInterface.h"
#include "Common/Catalog/Interfaces/CDBMaintenanceInterface.h"
#include "Common/Catalog/Interfaces/FolderOfPath.h"
#include "Common/Catalog/Interfaces/Private/CDBFolderPath.h"
#include "Common/Catalog/Interfaces/Private/FolderPlaces.h"
#include "Common/Catalog/Records/CatalogChange.h"
#include "Common/Catalog/Records/CDBProgress.h"
#include "Common/Catalog/Records/CQueryResultQueue.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/Assets/WordTables.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Thumbnails/ThumbnailTables.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/XBase/Code4.h"

#include <algorithm>

using enum CatalogResult;

CatalogResult CDBMaintenanceInterface::CheckExclusive() const
{
    return m_core.Access() == CatalogAccess::Exclusive ? Success : NeedsExclusive;
}

// --- Places

CatalogResult CDBMaintenanceInterface::AddFolderRoot(const QString& path, int64_t& rootID)
{
    CATALOG_TRY(CheckWritable());
    const auto volume = orv::FindVolume(path);
    if (!volume)
        return BadLocation;
    CDBFolderRootRec root = MakeFolderRoot(*volume);
    int64_t topFolderID = 0;
    CATALOG_TRY(CDBFolderInterface(m_core).AddFolderRoot(root, topFolderID));
    rootID = root.FOLD_RT_ID;
    return Success;
}

CatalogResult FindFolderOfPath(CDBFolderInterface& folders, const QString& path, CDBFolderRec& folder)
{
    CDBFolderRootList roots;
    CATALOG_TRY(folders.GetFolderRootList(roots));
    const CDBFolderRootRec* root = nullptr;
    for (const CDBFolderRootRec& each : roots)
        if (orv::IsBelowFolder(path, each.SYS_PATH) && (!root || each.SYS_PATH.size() > root->SYS_PATH.size()))
            root = &each;
    if (!root)
        return NotFound;
    bool added = false;
    CATALOG_TRY(folders.GetFolderInfoForPath(
        root->FOLD_RT_ID, GetStoredPathBelow(path, root->SYS_PATH), MissingFolders::StayAway, added, folder));
    return folder.PRNT_ID == 0 ? NotFound : Success;
}

CatalogResult CDBMaintenanceInterface::RebindSpecialFolder(const QString& newPath, const QString& oldPath)
{
    CATALOG_TRY(CheckWritable());
    CDBFolderInterface folders(m_core);
    CDBFolderRec old;
    const CatalogResult found = FindFolderOfPath(folders, oldPath, old);
    if (found == NotFound)
        return Success;
    CATALOG_TRY(found);
    // One may lie in the other. Then both are here, and nothing has moved.
    const CatalogResult moved = RebindFolderTo(old.FOLDER_ID, newPath);
    return moved == BadArgument ? Success : moved;
}

CatalogResult CDBMaintenanceInterface::RebindFolderTo(int64_t folderID, const QString& newPath)
{
    CATALOG_TRY(CheckWritable());
    CDBFolderInterface folders(m_core);
    CDBFolderRec old;
    int64_t newRootID = 0;
    CATALOG_TRY(folders.GetFolderInfo(folderID, old));
    CATALOG_TRY(AddFolderRoot(newPath, newRootID));
    const QString place = GetStoredPathBelow(orv::WithoutLinks(newPath), orv::FindMountPoint(newPath));
    if (place.isEmpty()) { // the top of a disk stays, and takes all that is in the folder
        int64_t topID = 0;
        bool added = false;
        if (newRootID == old.FOLD_RT_ID)
            return BadArgument;
        CATALOG_TRY(folders.GetFolderIDForPath(newRootID, {}, MissingFolders::StayAway, added, topID));
        CATALOG_TRY(folders.MergeFolders(topID, folderID)); // where both have a name, that of the folder stays
        CATALOG_TRY(folders.MergeFolders(folderID, topID));
        CATALOG_TRY(folders.DeleteFolder(folderID, false));
    } else {
        CATALOG_TRY(folders.RebindFolder(folderID, newRootID, place));
    }
    // The folder has an item at its new place. The old one would show a folder that isn't there.
    auto& assets = Tables().Get<CDBAssetTable>();
    int64_t itemID = 0;
    const CatalogResult hasItem = assets.FindAssetByFolderAndName(old.PRNT_ID, old.NAME, itemID);
    CATALOG_TRY(IgnoreNotFound(hasItem));
    CDBFolderRec present;
    CATALOG_TRY(IgnoreNotFound(folders.GetFolderInfo(old.FOLDER_ID, present)));
    const bool isSamePlace = present.PRNT_ID == old.PRNT_ID && present.NAME == old.NAME;
    return hasItem == NotFound || isSamePlace ? Success : CDBAssetInterface(m_core).DeleteAssetNoFolderCheck(itemID);
}

CatalogResult CDBMaintenanceInterface::RebindFolderRoot(int64_t rootID, const QString& newPath)
{
    CATALOG_TRY(CheckWritable());
    const auto volume = orv::FindVolume(newPath);
    if (!volume)
        return BadLocation;
    CDBFolderInterface folders(m_core);
    CDBFolderRootRec old, present, target = MakeFolderRoot(*volume);
    old.FOLD_RT_ID = rootID;
    CATALOG_TRY(folders.GetFolderRootRec(old));
    CATALOG_TRY(folders.GetFolderRootByRootPath(target.GetDBRootPath(), present));
    const QString place = GetStoredPathBelow(orv::WithoutLinks(newPath), volume->mountPoint);
    if (present.FOLD_RT_ID == rootID) // it has come back meanwhile, and can't lie in itself
        return place.isEmpty() ? Success : BadArgument;
    if (present.FOLD_RT_ID == 0 && place.isEmpty()) { // the whole volume is the disk's
        target.FOLD_RT_ID = rootID;
        target.TS = old.TS;
        return folders.EditFolderRoot(target);
    }

    int64_t targetRootID = 0, topID = 0, folderID = 0;
    bool added = false;
    CATALOG_TRY(AddFolderRoot(newPath, targetRootID));
    CATALOG_TRY(folders.GetFolderIDForPath(rootID, {}, MissingFolders::StayAway, added, topID));
    CATALOG_TRY(folders.GetFolderIDForPath(targetRootID, place, MissingFolders::AreAdded, added, folderID));
    CATALOG_TRY(folders.MergeFolders(folderID, topID)); // where both have a name, that of the disk stays
    CATALOG_TRY(folders.MergeFolders(topID, folderID));
    return folders.DeleteFolderRoot(rootID);
}

// --- Removing records

CatalogResult CDBMaintenanceInterface::FindFolderOfItem(int64_t itemID, int64_t& folderID)
{
    auto& assets = Tables().Get<CDBAssetTable>();
    CATALOG_TRY(assets.Select(itemID));
    const int64_t parentID = assets.CurrentFolderID();
    return Tables().Get<CDBFolderTable>().FindChildFolder(parentID, assets.CurrentName(), folderID);
}

CatalogResult CDBMaintenanceInterface::RemoveFolderContents(const CDBIDVector& folderItemIDs)
{
    CATALOG_TRY(CheckExclusive());
    CDBAssetInterface assets(m_core);
    for (const int64_t itemID : folderItemIDs) {
        int64_t folderID = 0;
        const CatalogResult found = FindFolderOfItem(itemID, folderID);
        CATALOG_TRY(IgnoreNotFound(found));
        CDBIDVector tree;
        if (Succeeded(found))
            CATALOG_TRY(Tables().Get<CDBFolderTable>().GetSubtreeFolderIDs(folderID, tree));
        for (const int64_t id : tree)
            CATALOG_TRY(assets.DeleteAssetsByFolderID(id));
    }
    Tables().NotifyChange(CatalogChange::Dates);
    return Success;
}

CatalogResult CDBMaintenanceInterface::RemoveOrphans(const CDBIDVector& folderItemIDs, const CDBIDVector& assetIDs)
{
    CATALOG_TRY(CheckExclusive());
    CDBAssetInterface assets(m_core);
    for (const int64_t assetID : assetIDs)
        CATALOG_TRY(IgnoreNotFound(assets.DeleteAsset(assetID)));
    for (const int64_t itemID : folderItemIDs) {
        int64_t folderID = 0;
        const CatalogResult found = FindFolderOfItem(itemID, folderID);
        CATALOG_TRY(IgnoreNotFound(found));
        if (Succeeded(found))
            CATALOG_TRY(IgnoreNotFound(CDBFolderInterface(m_core).DeleteFolder(folderID, true)));
        CATALOG_TRY(IgnoreNotFound(assets.DeleteAsset(itemID)));
    }
    Tables().NotifyChange(CatalogChange::Dates);
    return Success;
}

CatalogResult CDBMaintenanceInterface::QueueOrphanAssetCheckRecs(const CDBIDVector& rootIDs, CQueryResultQueue& queue)
{
    if (rootIDs.IsEmpty())
        return BadArgument;
    constexpr size_t pieceSize = 50;
    auto& assets = Tables().Get<CDBAssetTable>();
    CDBFolderPath paths(Tables());
    uint32_t total = 0, passed = 0;
    CATALOG_TRY(assets.GetRecordCount(false, total));
    auto piece = std::make_shared<std::vector<CDBOrphanAssetCheckRec>>();
    const auto post = [&](CatalogResult status) {
        const int percent = status != Success ? 100 : static_cast<int>(uint64_t{passed} * 100 / std::max(total, 1U));
        const bool taken = queue.Post(piece, status == Success ? 0 : static_cast<int>(status), percent);
        piece = std::make_shared<std::vector<CDBOrphanAssetCheckRec>>();
        return taken ? Success : Cancelled;
    };
    const CatalogResult result = assets.VisitByFolder([&] {
        ++passed;
        CDBAssetRec asset;
        asset.FOLDER_ID = assets.CurrentFolderID();
        CATALOG_TRY(paths.Complete(asset, AssetField::FolderPath));
        if (!rootIDs.Contains(asset.FolderRootID))
            return Success;
        piece->push_back({assets.CurrentAssetID(), asset.FolderPath + assets.CurrentName(), asset.FolderRootID,
            assets.IsFolderItem()});
        return piece->size() < pieceSize ? Success : post(Success);
    });
    CATALOG_TRY(result);
    return post(Done);
}

CatalogResult CDBMaintenanceInterface::ResetRipInfo(uint32_t& count)
{
    count = 0;
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBAssetTable>().ResetRipInfo(count);
}

CatalogResult CDBMaintenanceInterface::GetChangeCount(uint64_t& count)
{
    count = 0;
    for (CDBTableBase* table : Tables().GetAllTables())
        count += xbase::Code4::survey(m_core.TablePath(table->Name())).changes;
    return Success;
}

CatalogResult CDBMaintenanceInterface::GetPhotoDiscAssetIDs(CDBIDSet& assetIDs)
{
    CDBIDSet folderIDs;
    CATALOG_TRY(Tables().Get<CDBFolderTable>().GetFolderIDsOnRootType("PhotoDisc", folderIDs));
    auto& assets = Tables().Get<CDBAssetTable>();
    for (const int64_t folderID : folderIDs)
        CATALOG_TRY(assets.VisitFolder(folderID, [&] {
            assetIDs.insert(assets.CurrentAssetID());
            return Success;
        }));
    return Success;
}

// --- Tables

CatalogResult CDBMaintenanceInterface::PurgeFTSWords(CQueryResultQueue* queue)
{
    constexpr int wordsInStep = 10;
    CATALOG_TRY(CheckWritable());
    CDBProgress progress(queue);
    auto& words = Tables().Get<CDBFTSSearchWordTable>();
    auto& uses = Tables().Get<CDBJoinAssetFTSSearchWordTable>();
    CDBIDVector wordIDs;
    CatalogResult result = words.GetIDs(wordIDs);
    progress.Start(
        0, static_cast<int32_t>(wordIDs.GetCount() / wordsInStep), 1, orv::Str(40457, "Removing unused search words…"));
    for (size_t i = 0; Succeeded(result) && i < wordIDs.GetCount(); ++i) {
        if (!uses.IsWordUsed(wordIDs.GetAt(i)))
            result = IgnoreNotFound(words.DeleteRecordByID(wordIDs.GetAt(i)));
        if (Succeeded(result) && i % wordsInStep == 0 && !progress.Step())
            result = Cancelled;
    }
    progress.SetResultCode(Succeeded(result) ? Done : result);
    return result;
}

CatalogResult CDBMaintenanceInterface::OptimizeDB(uint32_t flags, CQueryResultQueue* queue)
{
    if ((flags & OptimizeFlag::Compact) && !(flags & OptimizeFlag::Pack))
        return BadArgument;
    CATALOG_TRY(CheckExclusive());

    std::vector<CDBTableBase*> tables = Tables().GetAllTables(), thumbnails;
    for (const auto& [id, table] : Tables().ThumbTables())
        thumbnails.push_back(table.get());
    const auto isThumbnails = [&](CDBTableBase* table) { return std::ranges::count(thumbnails, table) > 0; };
    // The assets' table sees to its parts.
    std::erase_if(tables, [](CDBTableBase* table) { return dynamic_cast<CDBSubTableBase*>(table); });

    using Work = CatalogResult (CDBTableBase::*)(int pass, CDBProgress* progress);
    struct Pass {
        int number;
        Work work;
        bool withThumbnails;
        bool isWanted;
    };
    const bool packs = flags & OptimizeFlag::Pack, compacts = flags & OptimizeFlag::Compact;
    const Pass passes[]
        = {{1, &CDBTableBase::PackTable, false, packs}, {2, &CDBTableBase::CompressMemo, false, compacts},
            {4, &CDBTableBase::ReindexTable, true, (flags & OptimizeFlag::Reindex) && !packs}};

    CDBProgress progress(queue);
    const auto count = static_cast<int32_t>(tables.size());
    progress.Start(0, count * static_cast<int32_t>(std::ranges::count(passes, true, &Pass::isWanted)) + 1, 1, {});
    CatalogResult result = Success;
    for (const Pass& pass : passes) {
        for (CDBTableBase* table : tables) {
            if (!pass.isWanted || !Succeeded(result) || (!pass.withThumbnails && isThumbnails(table)))
                continue;
            result = (table->*pass.work)(pass.number, &progress); // Cancelled before it begins: each table is whole
        }
        if (pass.work == Work(&CDBTableBase::CompressMemo) && pass.isWanted)
            for (const auto& [id, table] : Tables().ThumbTables())
                if (Succeeded(result)
                    && progress.SetText(QStringLiteral("3,") + orv::Str(40249, "Compacting thumbnails…")))
                    result = table->CompactThumbTable();
    }
    progress.SetResultCode(Succeeded(result) ? Done : result);
    return result;
}
