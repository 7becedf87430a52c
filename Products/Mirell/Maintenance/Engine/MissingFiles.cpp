#include "Products/Mirell/Maintenance/Engine/MissingFiles.h"

#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"

#include <algorithm>
#include <cerrno>

using Request = CDatabaseRequestManager;

namespace {

// Where the catalog's built-in disks are mounted now, by the ids of their roots.
std::map<int64_t, QString> FindMountedRoots(const std::vector<CDBFolderRootRec>& roots)
{
    std::map<int64_t, QString> mounted;
    const std::map<QString, QString> disks = FindMountedDisks();
    for (const CDBFolderRootRec& root : roots)
        if (const auto disk = disks.find(root.GetDBRootPath()); disk != disks.end())
            mounted.try_emplace(root.FOLD_RT_ID, disk->second);
    return mounted;
}

} // namespace

std::map<QString, QString> FindMountedDisks()
{
    const std::vector<orv::Volume> volumes = orv::GetVolumes();
    std::map<QString, const orv::Volume*> onTop;
    for (const orv::Volume& volume : volumes)
        onTop[volume.mountPoint] = &volume;
    std::map<QString, QString> disks;
    for (const orv::Volume& volume : volumes)
        if (onTop[volume.mountPoint] == &volume)
            disks.try_emplace(MakeFolderRoot(volume).GetDBRootPath(), volume.mountPoint);
    return disks;
}

bool IsGone(const QString& path, const QString& mountPoint)
{
    const auto info = orv::GetFileInfo(path);
    if (info || (info.error().code != ENOENT && info.error().code != ENOTDIR))
        return false;
    QString above = orv::GetParentPath(path);
    while (!above.isEmpty() && !orv::FileExists(above))
        above = orv::GetParentPath(above);
    return orv::GetRealPath(above) && orv::FindMountPoint(above) == mountPoint;
}

std::optional<MissingFiles> FindMissingFiles(
    CDatabaseAccess& database, const std::function<bool(double part)>& progress)
{
    std::vector<CDBFolderRootRec> roots;
    int32_t total = 0;
    size_t passed = 0;
    if (!database.Do(Request::GetLocalFolderRootRecs, roots)
        || !database.Do(Request::GetAssetCount, CDBSearchCriteria{.masks = QStringLiteral("")}, total))
        return {};
    const std::map<int64_t, QString> mounted = FindMountedRoots(roots);
    CDBIDVector rootIDs;
    for (const auto& [id, place] : mounted)
        rootIDs.Add(id);
    if (rootIDs.IsEmpty())
        return MissingFiles();

    struct Missing {
        CDBOrphanAssetCheckRec record;
        QString path;
    };
    std::vector<Missing> found;
    const CatalogResult result
        = database.Ask(Request::StreamOrphanAssetCheckRecs, rootIDs, [&](std::vector<CDBOrphanAssetCheckRec>& records) {
              for (const CDBOrphanAssetCheckRec& record : records) {
                  const QString path = orv::PathCombine(mounted.at(record.rootID), orv::FromStoredPath(record.path));
                  if (IsGone(path, mounted.at(record.rootID)))
                      found.push_back({record, path});
              }
              passed += records.size();
              return progress(std::min(1.0, double(passed) / std::max(total, 1)));
          });
    if (result != CatalogResult::Done)
        return {};

    MissingFiles missing;
    const std::map<int64_t, QString> stillMounted = FindMountedRoots(roots); // a disk may go while we look
    for (const auto& [record, path] : found)
        if (const auto place = stillMounted.find(record.rootID);
            place != stillMounted.end() && place->second == mounted.at(record.rootID)) {
            (record.isFolder ? missing.folderItemIDs : missing.assetIDs).Add(record.assetID);
            missing.paths << path;
        }
    missing.paths.sort();
    return missing;
}

std::optional<MissingFiles> FindStillMissing(
    CDatabaseAccess& database, const MissingFiles& before, const std::function<bool(double part)>& progress)
{
    std::optional<MissingFiles> missing = FindMissingFiles(database, progress);
    if (!missing)
        return {};
    missing->folderItemIDs.IntersectWith(before.folderItemIDs);
    missing->assetIDs.IntersectWith(before.assetIDs);
    missing->paths.removeIf([&](const QString& path) { return !std::ranges::binary_search(before.paths, path); });
    return missing;
}

bool RemoveFolderFromCatalog(CDatabaseAccess& database, int64_t folderID)
{
    CDBFolderRec folder;
    if (!database.Do(Request::GetFolderInfo, folderID, folder) || !database.Do(Request::DeleteFolder, folderID, true))
        return false;
    int64_t itemID = 0;
    return folder.PRNT_ID == 0 || !database.Do(Request::GetAssetID, folder.PRNT_ID, folder.NAME, itemID)
        || database.Do(Request::DeleteAsset, itemID);
}
