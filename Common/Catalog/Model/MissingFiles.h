// Records of files that are there no more.
#pragma once

#include "Common/Catalog/Records/CDBIDVector.h"

#include <QStringList>

#include <functional>
#include <map>
#include <optional>

class CDatabaseAccess;
class CDataManager;

// Where the disks of this machine are mounted, by their identity in the catalog. One that another covers isn't there.
[[nodiscard]] std::map<QString, QString> FindMountedDisks();
// Its disk is there and says so. A file that can't be read, or lies behind a link or a disk that hides it, isn't gone.
[[nodiscard]] bool IsGone(const QString& path, const QString& mountPoint);

struct MissingFiles {
    CDBIDVector folderItemIDs, assetIDs;
    QStringList paths; // of both, sorted
};
// On built-in disks.
[[nodiscard]] std::optional<MissingFiles> FindMissingFiles(
    CDatabaseAccess& database, const std::function<bool(double part)>& progress);
// Looks again, since files may have come back: only what was missing before, too.
[[nodiscard]] std::optional<MissingFiles> FindStillMissing(
    CDatabaseAccess& database, const MissingFiles& before, const std::function<bool(double part)>& progress);

// Others may have moved or renamed them, or their folders, and nobody has looked there since. Those that are on the
// same disk still, or have left a copy there, get their records now, as if somebody had opened their folders. Nothing
// when it failed or was stopped. Before records of missing files are removed, and before what the catalog knows is
// copied.
struct MovedFiles {
    int count = 0;      // of those that have their records again
    QStringList unread; // folders that can't be read, while files are missing of which people have said something
};
[[nodiscard]] std::optional<MovedFiles> FollowMovedFiles(
    CDataManager& dataManager, const std::function<bool(double part)>& progress);
// For the person who is about to remove records. Empty when all folders could be read.
[[nodiscard]] QString DescribeUnread(const MovedFiles& moved);

// The folder's own item among the files of its parent goes, too.
[[nodiscard]] bool RemoveFolderFromCatalog(CDatabaseAccess& database, int64_t folderID);
