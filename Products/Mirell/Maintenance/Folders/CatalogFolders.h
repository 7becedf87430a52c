// All disks and folders that the catalog knows, and which of them are there.
#pragma once

#include <QString>

#include <optional>
#include <stop_token>
#include <vector>

class CDatabaseAccess;

struct CatalogFolder {
    enum class Kind { Catalog, Group, Disk, Folder };
    Kind kind = Kind::Folder;
    QString name, path; // where it is, or was
    QString icon = {};
    int64_t rootID = 0, folderID = 0; // of a disk its top folder
    bool isDiskThere = false;
    bool isMissing = false;   // though its disk is there
    bool isUnchecked = false; // nobody has looked: a share that is slow or refuses says nothing
    bool isMovable = true;    // a photo disc never lies elsewhere
    bool hasThumbnails = false;
    std::vector<size_t> children = {};
};

struct CatalogFolders {
    std::vector<CatalogFolder> folders; // the catalog itself first, parents before what is in them
    uint32_t thumbnailCount = 0;
    uint64_t bytes = 0, thumbnailBytes = 0;
};
[[nodiscard]] std::optional<CatalogFolders> ReadCatalogFolders(CDatabaseAccess& database, const std::stop_token& stop);
