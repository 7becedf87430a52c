// CDBMaintenanceInterface: keeps a catalog in shape, and knows its backups.
//
// Most of it needs the catalog to itself (NeedsExclusive). Who takes long gets a queue, tells it how far he is
// (CDBProgress) and stops when it is closed; null: nobody listens.
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/CDBFolderRec.h"
#include "Common/Catalog/Records/CDBIDVector.h"
#include "Common/Catalog/Records/UpkeepRecords.h"

#include <functional>
#include <map>
#include <vector>

class CDBProgress;
class CQueryResultQueue;

namespace OptimizeFlag {
enum : uint32_t { Reindex = 1, Pack = 2, Compact = 4 }; // to compact needs to pack; packing makes the indexes anew
}

namespace ExchangePart {
enum : uint32_t { Categories = 1, Keywords = 2, Assets = 4 };
}

// The folders that every person has somewhere else, by their names in exported catalogs: "MyDocuments", "Desktop" ...
using UserFolderPaths = std::map<QString, QString>;

inline constexpr QLatin1StringView ExportInfoName{"ExportInfo.ini"}; // beside the tables of an exported catalog

struct CatalogExport {
    QString target{};    // an empty folder, or the file of a text
    uint32_t parts = 0;  // of a text (ExchangePart); 0: a catalog of its own
    bool isWhole = true; // else only these assets, and all that is in chosen folders
    CDBIDVector assetIDs{};
    UserFolderPaths userFolders{};
};

struct CatalogImport {
    QString source{};                   // the folder of a catalog, or the file of a text
    uint32_t flags = 0;                 // MergeFlag
    std::map<QString, QString> disks{}; // folders here that have the files of its disks, by their GetDBRootPath
    UserFolderPaths userFolders{};      // take the place of those that the source knows
    int64_t photoDiscID = 0;            // a root here: all that the source knows lies on this disc
};

class CDBMaintenanceInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;

    // Upkeep: CatalogUpkeep.cpp
    CatalogResult AddFolderRoot(const QString& path, int64_t& rootID); // the volume that holds the file or folder
    // A folder of the system has another place now, perhaps on another machine. One that the catalog doesn't know is no
    // failure.
    CatalogResult RebindSpecialFolder(const QString& newPath, const QString& oldPath);
    CatalogResult RebindFolderTo(int64_t folderID, const QString& newPath); // not the top of a disk
    // A disk of another machine: what it held lies in this folder now.
    CatalogResult RebindFolderRoot(int64_t rootID, const QString& newPath);
    // Everything that is in these folders and below them. They are named by their items.
    CatalogResult RemoveFolderContents(const CDBIDVector& folderItemIDs);
    CatalogResult RemoveOrphans(const CDBIDVector& folderItemIDs, const CDBIDVector& assetIDs);
    // All that lies under these roots, for a look whether it is still there. Posts
    // std::shared_ptr<std::vector<CDBOrphanAssetCheckRec>>.
    CatalogResult QueueOrphanAssetCheckRecs(const CDBIDVector& rootIDs, CQueryResultQueue& queue);
    CatalogResult PurgeFTSWords(CQueryResultQueue* queue); // words that no asset has
    CatalogResult OptimizeDB(uint32_t flags, CQueryResultQueue* queue);
    CatalogResult ResetRipInfo(uint32_t& count);
    CatalogResult GetChangeCount(uint64_t& count); // another number after every change, whoever makes it
    CatalogResult GetPhotoDiscAssetIDs(CDBIDSet& assetIDs);

    // Exchange: CatalogExchange.cpp. Nothing is left of an export that fails. An import that fails has done a part of
    // its work, so it is done to a copy of the catalog.
    CatalogResult ExportCatalog(const CatalogExport& what, CQueryResultQueue* queue);
    CatalogResult ImportCatalog(const CatalogImport& what, CQueryResultQueue* queue);
    // The disks that a catalog or text knows as built in: CatalogTooOld, CatalogTooNew, BadExchangeFile, IsPhotoDisc.
    static CatalogResult GetImportLocalFolderRootList(const QString& source, std::vector<CDBFolderRootRec>& roots);

    // Backups: BackupUnits.cpp
    CatalogResult GetBackupList(std::vector<CBackupInfo>& backups); // in the order of their ids
    CatalogResult AddBackupUnit(int64_t unitID, CBackupInfo& info); // of the series of that unit; 0: of a new one
    CatalogResult RemoveBackupUnit(int64_t unitID);                 // the last one takes its series along
    // The files that a new unit of the series would hold, each with its newest copy, and what is in earlier units and
    // isn't wanted any more. Whether a file has changed tells the disk, not the catalog.
    CatalogResult GetBackupAssets(const CBackupInfo& info, std::vector<CBackupAsset>& assets);
    CatalogResult AddBackupAssetInfo(int64_t unitID, const std::vector<CBackupAsset>& assets);
    // What these units hold together, each file once, and where it belongs.
    CatalogResult GetRestoreAssets(const CDBIDVector& unitIDs, std::vector<CBackupAsset>& assets);

    struct CatalogFile {
        QString path;
        uint64_t size = 0;
        bool isThumbnails = false;
    };
    using TakeFiles = std::function<CatalogResult(const std::vector<CatalogFile>& files)>;
    // The tables as they are on the disk, while nobody changes them. `flags` say which thumbnails belong to them
    // (BackupFlag); a table that is made for the backup lies in the folder.
    CatalogResult BackupCatalog(int32_t flags, const QString& temporaryFolder, const TakeFiles& take);
    CatalogResult GetBackupSize(int32_t flags, uint64_t& catalogBytes, uint64_t& thumbnailBytes);

private:
    [[nodiscard]] CatalogResult CheckExclusive() const;
    CatalogResult ExportText(const CatalogExport& what, CDBProgress& progress);
    CatalogResult ImportText(const CatalogImport& what, CDBProgress& progress);
    CatalogResult ImportTables(const CatalogImport& what, CDBProgress& progress);
    CatalogResult FindFolderOfItem(int64_t itemID, int64_t& folderID); // NotFound
    CatalogResult GetChosenFolders(const CBackupInfo& info, CDBIDSet& folderIDs);
    CatalogResult GetChosenFileTypes(int32_t flags, CDBIDSet& fileTypeIDs);
    [[nodiscard]] std::vector<CatalogFile> ListFiles(int32_t flags) const;
};
