#include "Products/Mirell/Maintenance/Engine/MissingFiles.h"

#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"

#include <cerrno>

using Request = CDatabaseRequestManager;

namespace {

// Where the catalog's built-in disks are mounted now, by the ids of their roots.
std::map<int64_t, QString> FindMountedRoots(const std::vector<CDBFolderRootRec>& roots)
{
    std::map<int64_t, QString> mounted;
    for (const orv::Volume& volume : orv::GetVolumes())
        for (const CDBFolderRootRec& root : roots)
            if (MakeFolderRoot(volume).GetDBRootPath() == root.GetDBRootPath())
                mounted.try_emplace(root.FOLD_RT_ID, volume.mountPoint);
    return mounted;
}

} // namespace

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
                  if (const auto info = orv::GetFileInfo(path);
                      !info && (info.error().code == ENOENT || info.error().code == ENOTDIR))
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

bool RemoveFolderFromCatalog(CDatabaseAccess& database, int64_t folderID)
{
    CDBFolderRec folder;
    if (!database.Do(Request::GetFolderInfo, folderID, folder) || !database.Do(Request::DeleteFolder, folderID, true))
        return false;
    int64_t itemID = 0;
    return folder.PRNT_ID == 0 || !database.Do(Request::GetAssetID, folder.PRNT_ID, folder.NAME, itemID)
        || database.Do(Request::DeleteAsset, itemID);
}
