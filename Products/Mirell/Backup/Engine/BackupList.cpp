#include "Products/Mirell/Backup/Engine/BackupList.h"

#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Products/Mirell/Backup/Engine/BackupSet.h"
#include "Products/Mirell/Backup/Engine/CProvedCopies.h"
#include "Products/Mirell/Backup/Reminder.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr auto s_lastFolder = "BackupLastLocal"_L1, s_lostUnit = "BackupLostWithDrive"_L1,
               s_unfinished = "BackupsUnfinished"_L1,
               s_restores = "BackupRestores"_L1; // "begin-end-unit begin-end-unit"

orv::RegKey Settings()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)};
}

QStringList GetUnfinishedBackups()
{
    QStringList units;
    static_cast<void>(Settings().GetMultiString(s_unfinished, units));
    return units;
}

void AddUnitsIn(const QString& folder, std::vector<CBackupInfo>& backups)
{
    if (orv::StaysSilent(folder))
        return;
    for (orv::CFolderReader reader(folder); reader.Next();) {
        if (reader.Kind() != orv::FileKind::Folder)
            continue;
        auto unit = BackupSet::ReadUnit(orv::PathCombine(folder, reader.Name()));
        const auto isUnit = [&](const CBackupInfo& known) { return BackupSet::IsSameUnit(known, *unit); };
        if (unit && std::ranges::none_of(backups, isUnit))
            backups.push_back(std::move(*unit));
    }
}

} // namespace

QString GetDefaultBackupFolder(const QString& catalogPath)
{
    return orv::PathCombine(orv::GetParentPath(orv::SetTrailingSlash(catalogPath, orv::Slash::Remove)), u"MirellBK"_s);
}

QStringList GetBackupFolders(const QString& catalogPath)
{
    QStringList folders{GetDefaultBackupFolder(catalogPath)};
    if (const QString last = Settings().GetString(s_lastFolder, {});
        !folders.contains(last) && !orv::StaysSilent(last) && orv::IsFolder(last))
        folders << last;
    return folders;
}

void RememberBackup(const QString& catalogPath, const QString& unitPath)
{
    const QString folder = orv::GetParentPath(unitPath);
    if (folder != GetDefaultBackupFolder(catalogPath))
        Settings().SetString(s_lastFolder, folder);
    RestartReminder();
}

void NoteLostBackup(const QString& unitPath)
{
    Settings().SetString(s_lostUnit, unitPath);
}

void RemoveLostBackup()
{
    if (const QString lost = Settings().GetString(s_lostUnit, {});
        !lost.isEmpty() && CProvedCopies::DiscardUnfinished(lost))
        Settings().SetString(s_lostUnit, {});
}

void NoteUnfinishedBackup(const QString& unitPath, bool isUnfinished)
{
    QStringList units = GetUnfinishedBackups();
    if (units.removeAll(unitPath) > 0 || isUnfinished)
        static_cast<void>(Settings().SetMultiString(s_unfinished, isUnfinished ? units << unitPath : units));
}

void NoteRestore(const RestoreTime& time)
{
    constexpr qsizetype most = 20;
    QStringList restores = Settings().GetString(s_restores, {}).split(u' ', Qt::SkipEmptyParts);
    const auto number = [](FileTime part) { return QString::number(static_cast<qulonglong>(part)); };
    restores << u"%1-%2-%3"_s.arg(number(time.begin), number(time.end), number(time.unit));
    Settings().SetString(s_restores, restores.last(std::min(restores.size(), most)).join(u' '));
}

std::vector<RestoreTime> GetRestores()
{
    std::vector<RestoreTime> restores;
    for (const QString& restore : Settings().GetString(s_restores, {}).split(u' ', Qt::SkipEmptyParts)) {
        const auto part
            = [&](int number) { return static_cast<FileTime>(restore.section(u'-', number, number).toULongLong()); };
        restores.push_back({part(0), part(1), part(2)});
    }
    return restores;
}

std::vector<CBackupInfo> FindBackups(CDatabaseAccess* database, const QString& catalogPath)
{
    std::vector<CBackupInfo> backups, known;
    QStringList folders = GetBackupFolders(catalogPath);
    if (database) // without its answer, those in the usual folders are found all the same
        static_cast<void>(database->Insist(CDatabaseRequestManager::GetBackupList, known));
    for (const CBackupInfo& unit : known)
        if (const QString folder = orv::GetParentPath(unit.backupPath); !folders.contains(folder))
            folders << folder;
    for (const QString& folder : folders)
        AddUnitsIn(folder, backups);
    for (const CBackupInfo& whole : backups) // whoever made it may have been killed before this
        NoteUnfinishedBackup(whole.backupPath, false);
    const QStringList unfinished = GetUnfinishedBackups();
    for (CBackupInfo& unit : known) { // also those whose disk isn't there
        const auto isUnit = [&](const CBackupInfo& there) { return BackupSet::IsSameUnit(there, unit); };
        if (!unfinished.contains(unit.backupPath) && std::ranges::none_of(backups, isUnit)
            && (orv::StaysSilent(orv::GetParentPath(unit.backupPath)) || !orv::FileExists(unit.backupPath)))
            backups.push_back(std::move(unit));
    }
    BackupSet::GroupBackupList(backups);
    return backups;
}

std::vector<CBackupInfo> FindBackupsIn(const QString& folder)
{
    std::vector<CBackupInfo> backups;
    // The folder of one backup, or that of all.
    if (const auto unit = BackupSet::ReadUnit(folder)) {
        AddUnitsIn(orv::GetParentPath(folder), backups);
        std::erase_if(backups,
            [&](const CBackupInfo& other) { return other.rootID != unit->rootID || other.name != unit->name; });
    } else {
        AddUnitsIn(folder, backups);
    }
    if (backups.empty() && !orv::StaysSilent(folder)) // the disk was chosen, and they lie in a folder of it
        for (orv::CFolderReader reader(folder); reader.Next();)
            if (reader.Kind() == orv::FileKind::Folder)
                AddUnitsIn(orv::PathCombine(folder, reader.Name()), backups);
    BackupSet::GroupBackupList(backups);
    return backups;
}

std::vector<CBackupInfo> FindSeriesToUpdate(CDatabaseAccess& database)
{
    std::vector<CBackupInfo> units = FindBackups(&database, database.GetPath()), known, newest;
    static_cast<void>(database.Insist(CDatabaseRequestManager::GetBackupList, known)); // else a new one is offered
    // Others may have theirs in the same folder, and a catalog that went back to an old day doesn't know the later
    // ones.
    std::erase_if(units, [&](const CBackupInfo& unit) {
        return std::ranges::none_of(known, [&](const CBackupInfo& ours) { return BackupSet::IsSameUnit(ours, unit); });
    });
    BackupSet::GroupBackupList(units);
    for (size_t i = 0; i < units.size(); ++i)
        if (i + 1 == units.size() || units[i + 1].updateNumber == 1)
            newest.push_back(units[i]);
    std::ranges::sort(newest, std::greater(), &CBackupInfo::date);
    return newest;
}
