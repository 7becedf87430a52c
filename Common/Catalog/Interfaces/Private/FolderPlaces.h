// Folders of this machine, as the catalog names them.
#pragma once

#include "Common/Catalog/Records/CatalogResult.h"

#include <QString>

#include <cstdint>

class CDBConnectionCore;

struct FolderPlace {
    int64_t rootID = 0, folderID = 0;
    QString path; // below the root: "A\B", empty for the root itself
};
CatalogResult ObtainFolder(CDBConnectionCore& core, const QString& path, FolderPlace& place); // made when it is missing

// As exchanged catalogs name it, wherever its disk is mounted: "<Local\0A1B2C3D>\home\anna". Empty: there is none.
[[nodiscard]] QString ToExchangePath(const QString& path);
[[nodiscard]] QString GetStoredPathBelow(const QString& path, const QString& mountPoint);
