// CRestore: brings back the catalog and the files as they were at the time of a backup.
//
// The catalog is rebuilt beside the present one, which isn't needed for it and stays until the very end; then it is
// kept under another name. Files that have changed since go to the trash. On a worker.
#pragma once

#include "Common/Archives/Checksums.h"
#include "Common/Catalog/Records/UpkeepRecords.h"
#include "Common/Utils/CRunDrives.h"
#include "Products/Mirell/Backup/Engine/OldDisks.h"

#include <QStringList>

#include <map>
#include <mutex>
#include <optional>

class CDBConnection;
class CStagedCatalog;
class CDBMaintenanceInterface;

enum class RestoreStep { Catalog, Files, Replace };

class IRestoreHost {
public:
    virtual bool OnProgress(RestoreStep step, double part) = 0; // false stops the work
    virtual bool AskForDisks(std::vector<OldDisk>& disks) = 0;  // the places are proposals; false stops it

protected:
    ~IRestoreHost() = default;
};

struct RestoreReport {
    bool isDone = false, wasCancelled = false;
    QString failure;
    QStringList restored;    // files that were put back; equal ones were left alone
    QStringList notRestored; // with the reasons
    QString oldCatalog;      // where the replaced one lies; empty: there was none
};

class CRestore {
public:
    CRestore(QString catalogPath, CBackupInfo unit)
        : m_catalogPath(std::move(catalogPath))
        , m_selected(std::move(unit))
    {
    }

    [[nodiscard]] static QString CheckUnit(const CBackupInfo& unit); // why it can't be restored, or empty
    [[nodiscard]] RestoreReport Run(IRestoreHost& host);

private:
    struct Unit {
        QString path; // empty: it can't be found
        std::optional<orv::ChecksumList> sums;
    };
    bool Tell(RestoreStep step, double part);
    [[nodiscard]] QString Work(CStagedCatalog& staged);
    [[nodiscard]] QString UnpackCatalog(CStagedCatalog& staged);
    void UnpackThumbnails(CStagedCatalog& staged);
    [[nodiscard]] QString MoveToThisMachine(CStagedCatalog& staged);
    [[nodiscard]] QString RestoreFiles(CStagedCatalog& staged);
    void KeepTrashNotes(const CStagedCatalog& staged) const;
    [[nodiscard]] bool RestoreAsset(const CBackupAsset& asset, const Unit& unit); // false: the disk is full
    orv::Result<> RestorePicture(const CBackupAsset& asset, const Unit& unit);
    [[nodiscard]] Unit FindUnit(const CBackupInfo& recorded) const;
    [[nodiscard]] static Unit OpenUnit(const QString& path);
    [[nodiscard]] static QString GetPlace(const Unit& unit, const QString& path); // as its list has it
    [[nodiscard]] static orv::Result<QByteArray> GetProvedSum(const Unit& unit, const QString& path);
    void NoteFailure(const QString& path, const QString& reason);
    void NoteFailure(const QString& path, const orv::Error& error);

    const QString m_catalogPath;
    CBackupInfo m_selected;
    IRestoreHost* m_host = nullptr;
    CRunDrives m_drives;         // of the files that are put back
    std::recursive_mutex m_lock; // guards the two below while files are restored, which several threads do
    bool m_isCancelled = false;
    RestoreReport m_report;
};
