// Which backups there are, and where new ones go.
#pragma once

#include "Common/Catalog/Records/UpkeepRecords.h"

#include <QStringList>

class CDatabaseAccess;

// Where backups of this catalog lie or may lie: beside it, and where the person chose last.
[[nodiscard]] QString GetDefaultBackupFolder(const QString& catalogPath);
[[nodiscard]] QStringList GetBackupFolders(const QString& catalogPath);
void RememberBackup(const QString& catalogPath, const QString& unitPath); // and that there is one of today
// One that couldn't be finished, because its drive was taken away, is removed once that is back.
void NoteLostBackup(const QString& unitPath);
void RemoveLostBackup();
// Until a backup is whole it isn't listed: after a kill, its disk may be away and can't tell.
void NoteUnfinishedBackup(const QString& unitPath, bool isUnfinished);
// What a restore has written is as the backup has it, though the disk says that it was changed since. Without this the
// next backup would hold all of it again, and a disk that is full of them has no room for that.
struct RestoreTime {
    FileTime begin{}, end{};
    FileTime unit{}; // the date of the backup: the files are as it and those before it have them
};
void NoteRestore(const RestoreTime& time);
[[nodiscard]] std::vector<RestoreTime> GetRestores();

// Those that the catalog knows and those that lie in these folders, so that a lost catalog isn't missed. Grouped by
// series. Null: there is no catalog. It looks at disks: never on the window's thread.
[[nodiscard]] std::vector<CBackupInfo> FindBackups(CDatabaseAccess* database, const QString& catalogPath);
// One that lies elsewhere, with its neighbours. Empty: there is no backup.
[[nodiscard]] std::vector<CBackupInfo> FindBackupsIn(const QString& folder);
// The last unit of each series that this catalog can go on with; the newest series first.
[[nodiscard]] std::vector<CBackupInfo> FindSeriesToUpdate(CDatabaseAccess& database);
