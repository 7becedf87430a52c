// CDBFolderRec: a cataloged folder. CDBFolderRootRec: the disk, share or device under which folders lie.
#pragma once

#include "Common/Catalog/Records/CatalogTime.h"
#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/Catalog/Records/CollectionClass.h"

struct CDBFolderRec {
    int64_t FOLDER_ID = 0;
    int64_t FOLD_RT_ID = 0;
    int64_t PRNT_ID = 0; // 0 for the top folder of a root, which is named "\"
    QString NAME{};
    int32_t FOLDR_TYPE = 0;
    int32_t SORT = 0;
    TriState ISSORTREV{};
    TriState IS_EXCLUDE{}; // Yes: its files stay out of the catalog
    int32_t ATTRS = 0;
    FileTime LASTSCANDT{};
    FileTime LAST_PLUS{};
    int32_t GROUPSET = 0;
    TriState ISGROUPREV{};
    int32_t GROUPRES = 0;
    FileTime TS{};
};

// A folder and all below it, parents before their children.
using CDBFolderTree = CollectionClass<CDBFolderRec>;

struct CDBFolderRootRec {
    int64_t FOLD_RT_ID = 0;
    QString NAME{};
    QString DISC_ID{};
    QString ROOT_TYPE{}; // "Local", "Remote", "Removable", "CD/DVD", "PhotoDisc" or "WPDStorageDrive"
    QString SYS_PATH{};
    QString VOL_NAME{};
    QString FS_TYPE{};
    QString PNP_ID{};
    FileTime TS{};

    // Names the root wherever it is mounted: "Local\0A1B2C3D", "Remote\server\share".
    [[nodiscard]] QString GetDBRootPath() const;
};

class CDBFolderRootList : public CollectionClass<CDBFolderRootRec> {
public:
    [[nodiscard]] std::vector<CDBFolderRootRec> GetLocalRoots() const;
    [[nodiscard]] const CDBFolderRootRec* FindByDBRootPath(const QString& path) const;
};

// What happens to folders of a path that the catalog doesn't have.
enum class MissingFolders { StayAway, AreAdded, AreAddedExcluded };
