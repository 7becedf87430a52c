#include "Common/Catalog/Model/CFolderRoots.h"

#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// What a catalog may call the volume: as it does today, and as an older one did.
QStringList GetRootPaths(const orv::Volume& volume)
{
    CDBFolderRootRec root = MakeFolderRoot(volume);
    QStringList paths(root.GetDBRootPath());
    if (root.DISC_ID = volume.earlierId; !root.DISC_ID.isEmpty())
        paths += root.GetDBRootPath();
    return paths;
}

} // namespace

int64_t CFolderRoots::FindRootID(const QString& folder, QString& mountPoint, bool create)
{
    const auto volume = orv::FindVolume(folder);
    if (!volume)
        return 0;
    mountPoint = volume->mountPoint;
    {
        const std::lock_guard lock(m_lock);
        m_seen.insert(mountPoint);
        if (const auto known = m_ids.find(mountPoint); known != m_ids.end())
            return known->second;
    }

    std::optional<CAdditionLock> adding;
    if (create) {
        // The workers of the first thumbnails all ask at once, and would queue for the lock.
        if (const int64_t known = FindRootID(folder, mountPoint, false); known != 0)
            return known;
        adding.emplace(m_database);
    }
    CDBFolderRootRec root = MakeFolderRoot(*volume), stored;
    for (const QString& path : GetRootPaths(*volume))
        if (stored.FOLD_RT_ID == 0
            && m_database.Insist(CDatabaseRequestManager::GetFolderRootByRootPath, path, stored) != CatalogResult::Done)
            return 0;
    root.FOLD_RT_ID = stored.FOLD_RT_ID;
    int64_t topFolder = 0;
    if (root.FOLD_RT_ID == 0
        && (!create
            || m_database.Insist(CDatabaseRequestManager::AddFolderRoot, root, topFolder) != CatalogResult::Done))
        return 0;
    const bool isElsewhere = stored.SYS_PATH != root.SYS_PATH || stored.DISC_ID != root.DISC_ID;
    if (stored.FOLD_RT_ID != 0 && isElsewhere) { // the same volume
        root.TS = stored.TS;
        m_database.Do(CDatabaseRequestManager::EditFolderRoot, root);
    }

    const std::lock_guard lock(m_lock);
    m_ids[mountPoint] = root.FOLD_RT_ID;
    m_mountPoints[root.FOLD_RT_ID] = mountPoint;
    return root.FOLD_RT_ID;
}

std::optional<CFolderRoots::Place> CFolderRoots::FindPlace(const QString& path, bool create)
{
    const QString folder = orv::WithoutLinks(path);
    QString mountPoint;
    const int64_t rootID = FindRootID(folder, mountPoint, create);
    if (rootID == 0)
        return {};
    QString below = folder.mid(mountPoint == u"/" ? 1 : mountPoint.size() + 1);
    return Place{rootID, below.isEmpty() ? below : orv::ToStoredPath(below + u'/')};
}

CDBFolderRootRec CFolderRoots::GetRoot(int64_t rootID)
{
    CDBFolderRootRec root;
    root.FOLD_RT_ID = rootID;
    const CatalogResult read = m_database.Insist(CDatabaseRequestManager::GetFolderRootRec, root);
    return read == CatalogResult::Done ? root : CDBFolderRootRec();
}

QString CFolderRoots::GetFolderPath(int64_t rootID, const QString& storedPath)
{
    QString mountPoint;
    bool known = false;
    {
        const std::lock_guard lock(m_lock);
        if (const auto found = m_mountPoints.find(rootID); found != m_mountPoints.end()) {
            mountPoint = found->second;
            known = true;
        }
    }
    if (!known) {
        const CDBFolderRootRec root = GetRoot(rootID);
        if (root.FOLD_RT_ID == 0)
            return {}; // asked again the next time: else the volume would count as away
        const QString rootPath = root.GetDBRootPath();
        for (const orv::Volume& volume : orv::GetVolumes())
            if (mountPoint.isEmpty() && GetRootPaths(volume).contains(rootPath))
                mountPoint = volume.mountPoint;
        const std::lock_guard lock(m_lock);
        m_mountPoints[rootID] = mountPoint;
    }
    if (mountPoint.isEmpty())
        return {};
    return orv::SetTrailingSlash(orv::PathCombine(mountPoint, orv::FromStoredPath(storedPath)), orv::Slash::Remove);
}

int64_t CFolderRoots::FindRootOf(int64_t assetID)
{
    CDBAssetRec record;
    CDBFolderRec folder;
    const bool isKnown = m_database.Do(CDatabaseRequestManager::GetAssetInfo, assetID,
                             AssetField::Mask(AssetField::FOLDER_ID), CDBIDVector(), record)
        && m_database.Do(CDatabaseRequestManager::GetFolderInfo, record.FOLDER_ID, folder);
    return isKnown ? folder.FOLD_RT_ID : 0;
}

bool CFolderRoots::HasLostDriveOf(const QString& path)
{
    std::unique_lock lock(m_lock);
    const std::set<QString> seen = m_seen;
    lock.unlock();
    return std::ranges::any_of(seen, [&](const QString& mountPoint) {
        return orv::IsBelowFolder(path, mountPoint) && orv::FindMountPoint(mountPoint) != mountPoint;
    });
}

void CFolderRoots::Forget()
{
    const std::lock_guard lock(m_lock);
    m_ids.clear();
    m_mountPoints.clear();
}
