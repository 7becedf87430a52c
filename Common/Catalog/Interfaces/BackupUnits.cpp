// What the catalog knows of its backups, and what it gives to a new one.
#include "Common/Catalog/Interfaces/CDBFolderInterface.h"
#include "Common/Catalog/Interfaces/CDBMaintenanceInterface.h"
#include "Common/Catalog/Interfaces/Private/CDBFolderPath.h"
#include "Common/Catalog/Interfaces/Private/FolderPlaces.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Fields/FileTypeTables.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Thumbnails/ThumbnailTables.h"
#include "Common/Catalog/Tables/Upkeep/BackupTables.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"

#include <algorithm>

using enum CatalogResult;

namespace {

// Tables keep other paths than the rest of the program.
CBackupInfo ToStored(CBackupInfo info)
{
    info.backupPath = orv::ToStoredPath(info.backupPath);
    info.rootFolderPath = orv::ToStoredPath(info.rootFolderPath);
    return info;
}

void FromStored(CBackupInfo& info)
{
    info.backupPath = orv::FromStoredPath(info.backupPath);
    info.rootFolderPath = orv::FromStoredPath(info.rootFolderPath);
}

// Where the files of a catalog lie now. It remembers every folder, so it lives for one list only.
class CFilePlaces {
public:
    explicit CFilePlaces(CDBTableManager& tables)
        : m_paths(tables)
    {
        std::map<QString, QString> mounted; // by the root's identity
        for (const orv::Volume& volume : orv::GetAnsweringVolumes())
            mounted.try_emplace(MakeFolderRoot(volume).GetDBRootPath(), volume.mountPoint);
        (void)tables.Get<CDBFolderRootTable>().VisitRecords([&](CDBFolderRootRec& root) {
            const auto volume = mounted.find(root.GetDBRootPath());
            m_roots[root.FOLD_RT_ID] = {root.SYS_PATH, volume == mounted.end() ? QString() : volume->second};
        });
    }

    struct Place {
        QString path; // where it was last, when the disk isn't there
        bool isDiskAbsent = false;
    };
    CatalogResult Find(int64_t folderID, const QString& name, Place& place)
    {
        CDBAssetRec asset;
        asset.FOLDER_ID = folderID;
        CATALOG_TRY(m_paths.Complete(asset, AssetField::FolderPath));
        const Root& root = m_roots[asset.FolderRootID];
        place.isDiskAbsent = root.mountPoint.isEmpty();
        place.path = orv::PathCombine(
            place.isDiskAbsent ? root.lastPlace : root.mountPoint, orv::FromStoredPath(asset.FolderPath) + name);
        return Success;
    }

private:
    struct Root {
        QString lastPlace, mountPoint; // empty: it isn't here, or doesn't answer
    };

    CDBFolderPath m_paths;
    std::map<int64_t, Root> m_roots;
};

bool IsThumbnails(const QString& file)
{
    return file.startsWith(u"FaceThumb", Qt::CaseInsensitive)
        || (file.startsWith(u"Thumb", Qt::CaseInsensitive) && !file.startsWith(u"ThumbDefn", Qt::CaseInsensitive));
}

} // namespace

// --- Units

CatalogResult CDBMaintenanceInterface::GetBackupList(std::vector<CBackupInfo>& backups)
{
    auto& units = Tables().Get<CDBBackupUnitTable>();
    CDBIDVector unitIDs;
    CATALOG_TRY(units.GetIDs(unitIDs));
    for (const int64_t unitID : unitIDs) {
        CBackupInfo info;
        CATALOG_TRY(units.GetBackupInfo(unitID, info));
        FromStored(info);
        backups.push_back(std::move(info));
    }
    return Success;
}

CatalogResult CDBMaintenanceInterface::AddBackupUnit(int64_t unitID, CBackupInfo& info)
{
    CATALOG_TRY(CheckWritable());
    info = ToStored(std::move(info));
    const CatalogResult added = Tables().Get<CDBBackupUnitTable>().AddBackupUnit(unitID, info);
    FromStored(info);
    return added;
}

CatalogResult CDBMaintenanceInterface::RemoveBackupUnit(int64_t unitID)
{
    CATALOG_TRY(CheckWritable());
    auto& units = Tables().Get<CDBBackupUnitTable>();
    CBackupInfo info;
    CATALOG_TRY(units.GetBackupInfo(unitID, info));
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBJoinBackupAssetTable>().DeleteUnit(unitID)));
    CATALOG_TRY(units.DeleteRecordByID(unitID));
    CDBIDVector others;
    CATALOG_TRY(units.GetBackupUnitIDs(info.rootID, others));
    return others.IsEmpty() ? IgnoreNotFound(Tables().Get<CDBBackupRootTable>().DeleteRecordByID(info.rootID))
                            : Success;
}

CatalogResult CDBMaintenanceInterface::AddBackupAssetInfo(int64_t unitID, const std::vector<CBackupAsset>& assets)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBJoinBackupAssetTable>().AddBackupJoins(unitID, assets);
}

// --- Files

CatalogResult CDBMaintenanceInterface::GetChosenFolders(const CBackupInfo& info, CDBIDSet& folderIDs)
{
    auto& folders = Tables().Get<CDBFolderTable>();
    if (info.rootFlags & (BackupFlag::FromLocalDisks | BackupFlag::FromAllDisks)) {
        CATALOG_TRY(IgnoreNotFound(folders.GetFolderIDsOnRootType("Local", folderIDs)));
        return info.rootFlags & BackupFlag::FromLocalDisks
            ? Success
            : IgnoreNotFound(folders.GetFolderIDsOnRootType("Remote", folderIDs));
    }
    if (info.rootFolderPath.isEmpty())
        return NothingToBackup;
    const QString chosen = orv::GetRealPath(info.rootFolderPath).value_or(info.rootFolderPath); // as folders are kept
    const auto volume = orv::FindVolume(chosen);
    if (!volume)
        return NothingToBackup;
    const auto addTree = [&](const QString& rootPath, const QString& path) {
        CDBFolderRootRec root;
        CATALOG_TRY(Tables().Get<CDBFolderRootTable>().FindRoot(
            [&](const CDBFolderRootRec& each) { return each.GetDBRootPath() == rootPath; }, root));
        int64_t folderID = 0;
        bool added = false;
        CATALOG_TRY(folders.GetFolderIDForPath(root.FOLD_RT_ID, path, MissingFolders::StayAway, added, folderID));
        CDBIDVector tree;
        CATALOG_TRY(folders.GetSubtreeFolderIDs(folderID, tree));
        folderIDs.insert(tree.begin(), tree.end());
        return Success;
    };
    CATALOG_TRY(IgnoreNotFound(
        addTree(MakeFolderRoot(*volume).GetDBRootPath(), GetStoredPathBelow(chosen, volume->mountPoint))));

    // The disks in the folder. The pictures of those that are silent, or away now, are named as left out.
    std::set<QString> inside, mounted;
    for (const orv::Volume& disk : orv::GetVolumes()) {
        const QString rootPath = *mounted.insert(MakeFolderRoot(disk).GetDBRootPath()).first;
        if (disk.mountPoint != volume->mountPoint && orv::IsBelowFolder(disk.mountPoint, chosen))
            inside.insert(rootPath);
    }
    CATALOG_TRY(Tables().Get<CDBFolderRootTable>().VisitRecords([&](CDBFolderRootRec& root) {
        if (!mounted.contains(root.GetDBRootPath()) && root.SYS_PATH != chosen
            && orv::IsBelowFolder(root.SYS_PATH, chosen))
            inside.insert(root.GetDBRootPath());
    }));
    for (const QString& rootPath : inside)
        CATALOG_TRY(IgnoreNotFound(addTree(rootPath, {})));
    return folderIDs.empty() ? NotFound : Success;
}

CatalogResult CDBMaintenanceInterface::GetChosenFileTypes(int32_t flags, CDBIDSet& fileTypeIDs)
{
    static const std::pair<int32_t, QString> s_kinds[] = {{BackupFlag::Images, "Image"},
        {BackupFlag::Documents, "Document"}, {BackupFlag::Media, "Media"}, {BackupFlag::Archives, "Archive"}};
    CollectionClass<CDBAssetTypeRec> types;
    CATALOG_TRY(Tables().Get<CDBAssetTypeTable>().GetRecordList(types));
    for (const CDBAssetTypeRec& type : types)
        for (const auto& [flag, name] : s_kinds)
            if ((flags & flag) && type.NAME.compare(name, Qt::CaseInsensitive) == 0)
                CATALOG_TRY(Tables().Get<CDBJoinAssetTypeFileTypeTable>().GetFileTypesOfAssetType(
                    type.ASST_TP_ID, fileTypeIDs));
    return Success;
}

CatalogResult CDBMaintenanceInterface::GetBackupAssets(const CBackupInfo& info, std::vector<CBackupAsset>& assets)
{
    if (info.rootFlags & BackupFlag::OnlyCatalog)
        return NothingToBackup;
    CDBIDSet folderIDs, fileTypeIDs;
    // Without the folder, which may be renamed or on a disk that isn't there, its files would count as deleted.
    CATALOG_TRY(GetChosenFolders(info, folderIDs));
    CATALOG_TRY(GetChosenFileTypes(info.rootFlags, fileTypeIDs));

    std::map<int64_t, CBackupAsset> copies; // the newest ones
    if (info.rootID > 0) {
        CDBIDVector unitIDs;
        CATALOG_TRY(Tables().Get<CDBBackupUnitTable>().GetBackupUnitIDs(info.rootID, unitIDs));
        std::vector<CBackupAsset> saved;
        std::map<int64_t, int64_t> unitOfAsset;
        CATALOG_TRY(Tables().Get<CDBJoinBackupAssetTable>().GetRestoreAssets(unitIDs, saved, unitOfAsset));
        for (CBackupAsset& copy : saved) {
            copy.unitID = unitOfAsset[copy.id];
            copy.destinationPath = orv::FromStoredPath(copy.destinationPath);
            copies[copy.id] = std::move(copy);
        }
    }

    auto& table = Tables().Get<CDBAssetTable>();
    CFilePlaces places(Tables());
    CATALOG_TRY(table.VisitByFolder([&] {
        CDBAssetRec record;
        table.ReadAssetFields(record, AssetField::FILE_TP_ID);
        const int64_t assetID = table.CurrentAssetID();
        const bool isChosen = folderIDs.contains(table.CurrentFolderID());
        if ((!isChosen && !copies.contains(assetID)) || !fileTypeIDs.contains(record.FILE_TP_ID) || table.IsOnline())
            return Success;
        CFilePlaces::Place place;
        CATALOG_TRY(places.Find(table.CurrentFolderID(), table.CurrentName(), place));
        if (!isChosen && !place.isDiskAbsent) // else it may lie on a disk that is mostly mounted in the folder
            return Success;
        CBackupAsset asset;
        if (const auto copy = copies.extract(assetID))
            asset = copy.mapped();
        asset.id = assetID;
        asset.sourcePath = place.path;
        asset.isDiskAbsent = place.isDiskAbsent;
        assets.push_back(std::move(asset));
        return Success;
    }));
    for (auto& [id, copy] : copies)
        assets.push_back(std::move(copy));
    return Success;
}

CatalogResult CDBMaintenanceInterface::GetRestoreAssets(const CDBIDVector& unitIDs, std::vector<CBackupAsset>& assets)
{
    std::vector<CBackupAsset> saved;
    std::map<int64_t, int64_t> unitOfAsset;
    CATALOG_TRY(Tables().Get<CDBJoinBackupAssetTable>().GetRestoreAssets(unitIDs, saved, unitOfAsset));
    auto& table = Tables().Get<CDBAssetTable>();
    CFilePlaces places(Tables());
    for (CBackupAsset& asset : saved) {
        asset.sourcePath = orv::FromStoredPath(std::exchange(asset.destinationPath, {}));
        asset.unitID = unitOfAsset[asset.id];
        CDBAssetRec record;
        const CatalogResult found = table.Select(asset.id);
        CATALOG_TRY(IgnoreNotFound(found));
        if (Succeeded(found)) {
            table.ReadAssetFields(record, AssetField::ISREADONLY);
            const int64_t folderID = table.CurrentFolderID();
            const QString name = table.CurrentName();
            CFilePlaces::Place place;
            CATALOG_TRY(places.Find(folderID, name, place));
            asset.isDiskAbsent = place.isDiskAbsent;
            asset.destinationPath = place.isDiskAbsent ? QString() : place.path;
            asset.flags = record.ISREADONLY == TriState::Yes ? 1 : 0;
        }
        assets.push_back(std::move(asset));
    }
    return Success;
}

// --- Tables

std::vector<CDBMaintenanceInterface::CatalogFile> CDBMaintenanceInterface::ListFiles(int32_t flags) const
{
    std::vector<CatalogFile> files;
    for (orv::CFolderReader folder(m_core.Folder()); folder.Next();) {
        const QString name = folder.Name();
        const bool isThumbnails = IsThumbnails(name);
        if (name.count(u'.') != 1 || name.endsWith(u".new") || !Tables().IsCatalogFile(name)
            || (isThumbnails && !(flags & BackupFlag::AllThumbnails)))
            continue;
        if (const auto info = folder.Info())
            files.push_back({orv::PathCombine(m_core.Folder(), name), info->size, isThumbnails});
    }
    std::ranges::sort(files, {}, &CatalogFile::path);
    return files;
}

CatalogResult CDBMaintenanceInterface::BackupCatalog(
    int32_t flags, const QString& temporaryFolder, const TakeFiles& take)
{
    CATALOG_TRY(CheckExclusive());
    for (CDBTableBase* table : Tables().GetAllTables())
        CATALOG_TRY(table->FlushTable());
    std::vector<CatalogFile> files = ListFiles(flags);
    if (files.empty())
        return NothingToBackup;
    if (flags & BackupFlag::PhotoDiscThumbnails) {
        CDBIDSet assetIDs;
        CATALOG_TRY(GetPhotoDiscAssetIDs(assetIDs));
        xbase::IdSet wanted;
        for (const int64_t id : assetIDs)
            wanted.add(id);
        for (const auto& [id, table] : Tables().ThumbTables())
            CATALOG_TRY(table->CopySubsetTo({.folder = temporaryFolder}, "ASSET_ID", wanted));
        for (orv::CFolderReader folder(temporaryFolder); folder.Next();)
            if (const auto info = folder.Info(); info && IsThumbnails(folder.Name()))
                files.push_back({orv::PathCombine(temporaryFolder, folder.Name()), info->size, true});
    }
    return take(files);
}

CatalogResult CDBMaintenanceInterface::GetBackupSize(int32_t flags, uint64_t& catalogBytes, uint64_t& thumbnailBytes)
{
    catalogBytes = thumbnailBytes = 0;
    const bool isPart = flags & BackupFlag::PhotoDiscThumbnails;
    for (const CatalogFile& file : ListFiles(isPart ? flags | BackupFlag::AllThumbnails : flags))
        (file.isThumbnails ? thumbnailBytes : catalogBytes) += file.size;
    if (!isPart)
        return Success;
    CDBIDSet assetIDs;
    uint32_t total = 0;
    CATALOG_TRY(GetPhotoDiscAssetIDs(assetIDs));
    CATALOG_TRY(Tables().Get<CDBAssetTable>().GetRecordCount(false, total));
    thumbnailBytes = thumbnailBytes * assetIDs.size() / std::max(total, 1U);
    return Success;
}
