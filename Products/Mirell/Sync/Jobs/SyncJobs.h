// The folder synchronisations of a catalog. Each has a file for orv-sync, too, and may have a timer: these follow.
//
// Not for the window's thread. What can't be done is answered with a sentence for people, and nothing has changed then.
#pragma once

#include "Common/Catalog/Records/UpkeepRecords.h"
#include "Products/Mirell/Sync/Engine/SyncJob.h"

class CDatabaseAccess;

enum class SyncKind {
    Folder, // brought to another folder
    Device, // a card or drive from which pictures were taken; only older catalogs have some
};
[[nodiscard]] std::optional<SyncKind> GetSyncKind(const CDBSyncDeviceRec& record);

// In the order of the catalog. Nothing: it can't be read.
[[nodiscard]] std::optional<std::vector<CDBSyncDeviceRec>> GetSyncRecords(CDatabaseAccess& database, SyncKind kind);

struct SyncChange {
    QString failure; // empty: done
    explicit operator bool() const { return failure.isEmpty(); }
};
[[nodiscard]] SyncChange CheckSyncName(CDatabaseAccess& database, const QString& name); // for a new one
[[nodiscard]] QString FindFreeSyncName(CDatabaseAccess& database);                      // "Folder synchronisation 3"
[[nodiscard]] SyncChange AddSyncJob(CDatabaseAccess& database, const QString& name, SyncJobSettings settings);
[[nodiscard]] SyncChange ChangeSyncJob(CDatabaseAccess& database, CDBSyncDeviceRec record, SyncJobSettings settings);
[[nodiscard]] SyncChange ChangeSyncRecord(CDatabaseAccess& database, CDBSyncDeviceRec record); // of a device
[[nodiscard]] SyncChange RenameSyncRecord(CDatabaseAccess& database, CDBSyncDeviceRec record, const QString& name);
[[nodiscard]] SyncChange DeleteSyncRecord(CDatabaseAccess& database, const CDBSyncDeviceRec& record);
// All pictures there are new again.
[[nodiscard]] SyncChange ForgetSyncedFiles(CDatabaseAccess& database, const CDBSyncDeviceRec& record);

// Begin a run, which has its own window. A new job has its file; that of an older one may have been changed meanwhile.
[[nodiscard]] SyncChange StartSyncJob(const QString& name);
[[nodiscard]] SyncChange RunSyncJob(const CDBSyncDeviceRec& record);
