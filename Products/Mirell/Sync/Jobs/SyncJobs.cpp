#include "Products/Mirell/Sync/Jobs/SyncJobs.h"

#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Programs.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Sync/Devices/AcquireSyncSettings.h"
#include "Products/Mirell/Sync/Jobs/SyncSchedule.h"

using namespace Qt::StringLiterals;
using orv::Str;
using Request = CDatabaseRequestManager;

namespace {

SyncChange CatalogRefused()
{
    return {Str(271080, "The catalog couldn't be changed. Another program may be using it. Try it again.")};
}

SyncChange FileRefused(const orv::Error& error)
{
    qWarning("%s", error.message.c_str());
    return {Str(271081, "The synchronisation's file in “%1” couldn't be written, so nothing has changed.")
                .arg(orv::ToDisplayName(GetSyncFolder()))};
}

void SetSettings(CDBSyncDeviceRec& record, SyncJobSettings& settings)
{
    settings.destinationVolume = GetVolumeSignature(settings.destination);
    record.SYNC_RULES = settings.ToBlock();
}

} // namespace

std::optional<SyncKind> GetSyncKind(const CDBSyncDeviceRec& record)
{
    if (record.IS_PULL != TriState::No)
        return {};
    if (record.IS_PUSH == TriState::Yes && record.SYNC_RULES.size() == SyncJobSettings::BlockSize)
        return SyncKind::Folder;
    if (record.IS_PUSH == TriState::No && record.SYNC_RULES.size() == AcquireSyncSettings::BlockSize)
        return SyncKind::Device;
    return {};
}

std::optional<std::vector<CDBSyncDeviceRec>> GetSyncRecords(CDatabaseAccess& database, SyncKind kind)
{
    CollectionClass<CDBSyncDeviceRec> all;
    if (!database.Do(Request::GetSyncDeviceList, all))
        return {};
    std::vector<CDBSyncDeviceRec> records;
    for (const CDBSyncDeviceRec& record : all)
        if (GetSyncKind(record) == kind)
            records.push_back(record);
    return records;
}

SyncChange CheckSyncName(CDatabaseAccess& database, const QString& name)
{
    CollectionClass<CDBSyncDeviceRec> all;
    if (!database.Do(Request::GetSyncDeviceList, all))
        return CatalogRefused();
    const bool isTaken = HasSyncFile(name) || std::any_of(all.begin(), all.end(), [&](const CDBSyncDeviceRec& record) {
        return record.NAME.compare(name, Qt::CaseInsensitive) == 0;
    });
    return {isTaken ? Str(1521, "There is already a synchronisation with this name.") : QString()};
}

QString FindFreeSyncName(CDatabaseAccess& database)
{
    for (int number = 1;; ++number)
        if (QString name = Str(1504, "Folder synchronisation %1").arg(number);
            number > 999 || CheckSyncName(database, name) || !GetSyncRecords(database, SyncKind::Folder))
            return name;
}

SyncChange AddSyncJob(CDatabaseAccess& database, const QString& name, SyncJobSettings settings)
{
    CDBSyncDeviceRec record{.NAME = name, .IS_PUSH = TriState::Yes};
    SetSettings(record, settings);
    record.DEV_IDENT = QString::number(settings.destinationVolume);
    if (const auto written = WriteSyncFile(name, settings); !written)
        return FileRefused(written.error());
    if (database.Insist(Request::AddSyncDevice, record) == CatalogResult::Done)
        return {};
    static_cast<void>(DeleteSyncFile(name));
    return CatalogRefused();
}

SyncChange ChangeSyncJob(CDatabaseAccess& database, CDBSyncDeviceRec record, SyncJobSettings settings)
{
    const auto before = SyncJobSettings::FromBlock(record.SYNC_RULES);
    SetSettings(record, settings);
    if (const auto written = WriteSyncFile(record.NAME, settings); !written)
        return FileRefused(written.error());
    const SyncChange changed = ChangeSyncRecord(database, record);
    if (!changed)
        static_cast<void>(WriteSyncFile(record.NAME, before.value_or(settings)));
    return changed;
}

SyncChange ChangeSyncRecord(CDatabaseAccess& database, CDBSyncDeviceRec record)
{
    return database.Insist(Request::EditSyncDevice, record) == CatalogResult::Done ? SyncChange() : CatalogRefused();
}

SyncChange RenameSyncRecord(CDatabaseAccess& database, CDBSyncDeviceRec record, const QString& name)
{
    if (name == record.NAME)
        return {};
    const QString old = std::exchange(record.NAME, name);
    const bool isSameFile = name.compare(old, Qt::CaseInsensitive) == 0;
    if (const SyncChange free = isSameFile ? SyncChange() : CheckSyncName(database, name); !free)
        return free;
    const auto settings = SyncJobSettings::FromBlock(record.SYNC_RULES); // devices have none
    const auto schedule = settings ? GetSyncSchedule(old) : std::nullopt;
    if (settings)
        if (const auto written = WriteSyncFile(name, *settings); !written)
            return FileRefused(written.error());
    const auto takeBack = [&] {
        if (settings)
            static_cast<void>(DeleteSyncFile(name));
    };
    if (schedule)
        if (const auto set = SetSyncSchedule(name, *schedule); !set) {
            takeBack();
            return {Str(271082, "The timer couldn't be given the new name, so nothing has changed.")};
        }
    if (SyncChange changed = ChangeSyncRecord(database, record); !changed) {
        takeBack();
        if (schedule)
            static_cast<void>(RemoveSyncSchedule(name));
        return changed;
    }
    if (settings) {
        if (const auto outcome = GetSyncOutcome(old))
            KeepSyncOutcome(name, *outcome);
        static_cast<void>(RemoveSyncSchedule(old));
        static_cast<void>(DeleteSyncFile(old));
    }
    return {};
}

// The timer first: it must never start a job that nobody sees any more.
SyncChange DeleteSyncRecord(CDatabaseAccess& database, const CDBSyncDeviceRec& record)
{
    const bool isFolder = GetSyncKind(record) == SyncKind::Folder;
    if (isFolder)
        if (const auto removed = RemoveSyncSchedule(record.NAME); !removed)
            return {Str(271083, "The timer couldn't be removed, so the synchronisation stays.")};
    if (database.Insist(Request::DeleteSyncDevice, record.SYNCDEV_ID) != CatalogResult::Done)
        return CatalogRefused();
    if (isFolder)
        if (const auto deleted = DeleteSyncFile(record.NAME); !deleted)
            qWarning("%s", deleted.error().message.c_str());
    return {};
}

SyncChange ForgetSyncedFiles(CDatabaseAccess& database, const CDBSyncDeviceRec& record)
{
    CollectionClass<CDBJoinSyncDeviceAssetRec> links;
    if (!database.Do(Request::GetJoinSyncDeviceAssetListBySyncDevice, record.SYNCDEV_ID, false, links))
        return CatalogRefused();
    for (const CDBJoinSyncDeviceAssetRec& link : links)
        if (database.Insist(Request::DeleteJoinSyncDeviceAsset, link.ID) != CatalogResult::Done)
            return CatalogRefused();
    // Those links are of older versions. Now the imports from the volume are noted.
    CollectionClass<CDBImportRootRec> roots;
    if (!database.Do(Request::GetImportRootList, roots))
        return CatalogRefused();
    for (const CDBImportRootRec& root : roots)
        if (ToVolumeSignature(root.IMR_UID) == record.DEV_IDENT.toUInt()
            && database.Insist(Request::DeleteImportRecs, root.IMR_ID) != CatalogResult::Done)
            return CatalogRefused();
    return {};
}

SyncChange StartSyncJob(const QString& name)
{
    const auto started = orv::StartProgram(u"orv-sync"_s, {u"jfmstx"_s, GetSyncFileName(name)});
    return {started ? QString() : Str(1512, "The synchronisation program can't be started.")};
}

SyncChange RunSyncJob(const CDBSyncDeviceRec& record)
{
    const auto settings = SyncJobSettings::FromBlock(record.SYNC_RULES);
    const auto written = WriteSyncFile(record.NAME, settings.value_or(SyncJobSettings()));
    return written ? StartSyncJob(record.NAME) : FileRefused(written.error());
}
