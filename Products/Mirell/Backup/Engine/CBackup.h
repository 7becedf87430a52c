// CBackup: makes one backup of the program's catalog, with the files that it knows when they are wanted.
//
//     CBackup backup(database, info, 0);
//     const BackupSize size = backup.LookAtFiles(stop);             what would be saved
//     const BackupReport report = backup.Run(progress);
//
// It counts once everything in it has been read back, and the catalog has been opened from it. What fails or is
// stopped before that leaves nothing. On a worker.
#pragma once

#include "Common/Archives/Checksums.h"
#include "Common/Catalog/Records/UpkeepRecords.h"

#include <QStringList>

#include <atomic>
#include <functional>
#include <map>
#include <optional>
#include <stop_token>

class CDatabaseAccess;
class CProvedCopies;

enum class BackupStep { Prepare, Files, Catalog, Proof };
// How far the step is, up to 1; false stops the work. From several threads.
using BackupProgress = std::function<bool(BackupStep step, double part)>;

struct BackupSize {
    uint64_t files = 0, catalog = 0, thumbnails = 0; // bytes
    int fileCount = 0;                               // pictures and what belongs to them count once

    [[nodiscard]] uint64_t Total() const { return files + thumbnails + catalog / 6; } // tables shrink that much
};

struct BackupReport {
    bool isDone = false, wasCancelled = false;
    bool lostDrive = false; // which may have an unfinished backup still; the next one there removes it
    QString failure;        // for the person
    QStringList notSaved;   // files, each with the reason
    int fileCount = 0;
    CBackupInfo unit;
};

class CBackup {
public:
    // `info` says what and where to (its backupPath is the folder that holds all backups). `updates` is the last unit
    // of the series that goes on, or 0.
    CBackup(CDatabaseAccess& database, CBackupInfo info, int64_t updates);

    orv::Result<BackupSize> LookAtFiles(const std::stop_token& stop); // or why not, for the person
    [[nodiscard]] BackupReport Run(const BackupProgress& progress);

    // Units that a killed program has left, and those of a drive that was taken away.
    static void RemoveUnfinished(CDatabaseAccess& database);

private:
    struct Picture {
        int64_t assetID = 0;
        QString path;
        QStringList related;
        uint64_t bytes = 0;
    };
    struct Copy { // an older one
        QString path;
        FileTime date{};
    };
    struct Look;
    orv::Result<std::vector<CBackupAsset>> ListAssets();
    void LookAtFile(const CBackupAsset& asset, Look& look);
    [[nodiscard]] std::optional<Copy> FindCopy(const CBackupAsset& asset);
    void CopyPictures(CProvedCopies& copies);
    orv::Result<QString> CopyPicture(CProvedCopies& copies, const Picture& picture, const QString& place);
    void DropWhatIsBad(const QStringList& bad);
    QString SaveCatalog(CProvedCopies& copies); // empty, or why not
    QString ProveCatalog(CProvedCopies& copies);
    [[nodiscard]] QString Work(CProvedCopies& copies);
    bool Tell(BackupStep step, double part);
    void NoteFailure(const QString& path, const orv::Error& error);

    CDatabaseAccess& m_database;
    CBackupInfo m_info;
    const int64_t m_updates;

    std::vector<Picture> m_pictures;                       // that have to be copied
    std::vector<CBackupAsset> m_gone;                      // that later restores shall leave out
    std::map<int64_t, std::optional<CBackupInfo>> m_units; // by id; nothing: it isn't there
    std::map<int64_t, CBackupInfo> m_knownUnits;
    BackupSize m_size;

    std::vector<CBackupAsset> m_saved;
    struct Owner {
        int64_t assetID = 0;
        QString source;
    };
    std::map<QString, Owner> m_owners; // of each copy, by its place
    std::atomic<uint64_t> m_bytesDone = 0;
    BackupProgress m_progress;
    std::atomic<bool> m_isCancelled = false;
    BackupReport m_report;
};
