// Records of files that are there no more.
#pragma once

#include "Common/Catalog/Records/CDBIDVector.h"
#include "Products/Mirell/Maintenance/Engine/ExchangeRun.h"

#include <QStringList>

struct MissingFiles {
    CDBIDVector folderItemIDs, assetIDs;
    QStringList paths; // of both, sorted
};
// On built-in disks. A file is missing when its disk is there and says so; what can't be read is not.
[[nodiscard]] std::optional<MissingFiles> FindMissingFiles(
    CDatabaseAccess& database, const std::function<bool(double part)>& progress);

// The folder's own item among the files of its parent goes, too.
[[nodiscard]] bool RemoveFolderFromCatalog(CDatabaseAccess& database, int64_t folderID);
