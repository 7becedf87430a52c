// Records that the catalog keeps about itself and its surroundings: version, backups, synchronized devices,
// imports, activities and keyboard shortcuts.
#pragma once

#include "Common/Catalog/Records/CatalogTime.h"
#include "Common/Catalog/Records/CDBAssetRec.h"

#include <QByteArray>
#include <QString>

struct CDBConfigRec {
    int64_t CONF_ID = 0;
    int32_t MAJOR_VER = 0;
    int32_t MINOR_VER = 0;
    int32_t PATCH_VER = 0;
    int32_t ATTRS = 0;
    FileTime BKUP_N_DT = GetCurrentFileTime();
    int32_t BKUP_N_DYS = 120;
    int32_t BKUP_I_CNT = 0;
    int32_t FD_MAJ_VER = 0;
    int32_t FD_MIN_VER = 0;
    int32_t FR_MAJ_VER = 0;
    int32_t FR_MIN_VER = 0;
    FileTime TS{};
};

// What a series of backups holds.
namespace BackupFlag {
enum : int32_t {
    WithoutThumbnails = 0x1, // one of these three
    AllThumbnails = 0x2,
    PhotoDiscThumbnails = 0x4,
    OnlyCatalog = 0x8, // else at least one kind of files, and one place from which they come
    Archives = 0x10,
    Media = 0x20,
    Images = 0x40,
    Documents = 0x800,
    FromLocalDisks = 0x80,
    FromAllDisks = 0x100, // the network's, too
    FromFolder = 0x200,
    ToDisc = 0x400, // written by earlier programs
};
}

// One series of backups ("root") together with one of its backups ("unit"). Paths are those of files.
struct CBackupInfo {
    QString name{};
    FileTime date{}; // UTC
    int64_t rootID = 0;
    int64_t unitID = 0;
    int64_t spanID = 0;
    int64_t rootFolderID = 0;
    int32_t rootFlags = 0; // BackupFlag
    QString rootFolderPath{};
    QString backupPath{}; // folder of the unit
    bool isDefault = false;
    int32_t serialNumber = 0;
    QString label{};
    QString documentsPath{}, picturesPath{}, videoPath{}, musicPath{}, desktopPath{}, homePath{}; // of its user
    int32_t updateNumber = 1; // its place in the series
    bool isMaster = false;
    FileTime chainStart{}; // date of the first unit
};

// One file of a backup or restore.
struct CBackupAsset {
    int64_t id = 0;            // of the asset; of the unit that holds the copy, for restores
    QString sourcePath{};      // empty: for a backup, the catalog has it no more
    QString destinationPath{}; // empty: for a restore, its disk isn't there
    uint32_t flags = 0;        // 1 read-only, 2 hidden
    int64_t unitID = 0;        // of the newest copy; 0: none
    bool isDiskAbsent = false;
};

struct CDBSyncDeviceRec {
    int64_t SYNCDEV_ID = 0;
    QString NAME{};
    QString DEV_IDENT{};
    TriState IS_PUSH = TriState::No;
    TriState IS_PULL = TriState::No;
    QString LSYNC_INFO{};
    FileTime TS{};
    QByteArray SYNC_RULES{};
};

struct CDBJoinSyncDeviceAssetRec {
    int64_t ID = 0;
    int64_t SYNCDEV_ID = 0;
    int64_t ASSET_ID = 0;
    TriState IS_DELETED = TriState::No; // the copy on the device is to go
    QString DEVFILEPTH{};
    FileTime DEVFILEDTE{};
    FileTime TS{};
};

struct CDBImportRootRec {
    int64_t IMR_ID = 0;
    QString IMR_NAME{};
    QString IMR_UID{};
    QString IMR_TYPE{};
    FileTime TS{};
};

struct CDBImportRec {
    int64_t IM_ID = 0;
    int64_t IMR_ID = 0;
    QString IM_UID{};
    QString IM_F_NAME{};
    FileTime IM_LM_TIME{};
    FileTime TS{};
};

struct CDBImportCandidate {
    FileTime lastModified{};
    QString uid{};
    bool alreadyImported = false;
};

struct CDBActivityRec {
    int64_t ACT_ID = 0;
    int32_t ACT_TYPE = 0;
    QString DESCR{};
    QString ACT_PLUGIN{};
    QString ACT_INFO{};
    FileTime TS{};
};

struct CDBJoinActivityAssetRec {
    int64_t ID = 0;
    int64_t ACT_ID = 0;
    int64_t ASSET_ID = 0; // 0: the activity touched no cataloged asset
    FileTime ACT_DATE{};
    QString ACT_INFO{};
    FileTime TS{};
};

struct CDBAccelTableTypeRec {
    int64_t ACCT_TP_ID = 0;
    QString NAME{};
    QString DESCR{};
    FileTime TS{};
};

// A key that assigns a category or a keyword, never both.
struct CDBAccelRec {
    int32_t ACCELKEY = 0; // PackAccelKey
    int64_t CAT_ID = 0;
    int64_t KW_ID = 0;
    int64_t ACCEL_ID = 0;
    FileTime TS{};
};

constexpr int32_t PackAccelKey(uint8_t key, uint16_t modifiers)
{
    return static_cast<int32_t>(static_cast<uint32_t>(modifiers) << 16 | key);
}

struct CDBOrphanAssetCheckRec {
    int64_t assetID = 0;
    QString path{}; // below its root
    int64_t rootID = 0;
    bool isFolder = false;
};
