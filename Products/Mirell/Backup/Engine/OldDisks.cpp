#include "Products/Mirell/Backup/Engine/OldDisks.h"

#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"

#include <algorithm>
#include <array>

using namespace Qt::StringLiterals;

namespace {

// A disk that comes and goes isn't looked for on the system's own. Its empty folder would hide what came there, once it
// is back; who knows that it is dead may choose that all the same.
bool IsGuest(const CDBFolderRootRec& disk)
{
    return disk.ROOT_TYPE == "Remote"_L1 || orv::IsDiskAway(disk.SYS_PATH)
        || std::ranges::any_of(std::array{u"/media"_s, u"/run/media"_s, u"/mnt"_s},
            [&](const QString& folder) { return orv::IsBelowFolder(disk.SYS_PATH, folder); });
}

QString ProposePlace(const CDBFolderRootRec& disk)
{
    for (const orv::Volume& volume : orv::GetVolumes())
        if (volume.mountPoint == disk.SYS_PATH)
            return disk.SYS_PATH;
    return disk.SYS_PATH.startsWith(u'/') && !IsGuest(disk) ? disk.SYS_PATH : QString();
}

} // namespace

std::vector<OldDisk> FindOldDisks(const std::vector<CDBFolderRootRec>& roots, const std::vector<CDBFolderRootRec>& ours)
{
    std::vector<QString> known;
    for (const orv::Volume& volume : orv::GetVolumes())
        known.push_back(MakeFolderRoot(volume).GetDBRootPath());
    for (const CDBFolderRootRec& root : ours)
        known.push_back(root.GetDBRootPath());
    std::vector<OldDisk> disks;
    for (const CDBFolderRootRec& root : roots)
        if (std::ranges::find(known, root.GetDBRootPath()) == known.end())
            disks.push_back({root.FOLD_RT_ID, root.GetDBRootPath(), root.VOL_NAME, root.SYS_PATH, ProposePlace(root)});
    return disks;
}

bool FindTheirPlaces(std::vector<OldDisk>& disks, const AskForDisks& ask)
{
    const auto asked = std::ranges::stable_partition(disks, [](const OldDisk& disk) { return disk.lastPlace == u"/"; });
    std::vector<OldDisk> others(asked.begin(), asked.end());
    if (!others.empty() && !ask(others))
        return false;
    std::ranges::copy(others, asked.begin());
    return true;
}
