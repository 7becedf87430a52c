// What a backup looks like on the disk: one folder for each, with everything in it.
//
//     MirellBK_2026-12-24/
//         Mirell.bkup      describes it; written last, so a folder without it holds nothing
//         Mirell.sha256    the checksums of all its files
//         MirellDB.zip     the catalog's tables
//         Thumb1.dbf …     its thumbnails, when they were wanted
//         Pictures/2026/…  the files, with their sidecars, originals and developed copies
//
// The first backup of a series holds all files, each later one those that have changed.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Records/UpkeepRecords.h"

#include <QStringList>

namespace BackupSet {

inline const QString Descriptor = QStringLiteral("Mirell.bkup");
inline const QString Checksums = QStringLiteral("Mirell.sha256");
inline const QString Archive = QStringLiteral("MirellDB.zip");
inline const QString Journal = QStringLiteral("Mirell.unfinished"); // while it is being made

// The first free name of today in this folder; empty when there is none.
[[nodiscard]] QString MakeUnitPath(const QString& baseFolder);
[[nodiscard]] bool IsInUnit(const QString& path); // a file that a backup has made

[[nodiscard]] QByteArray ToDescriptor(const CBackupInfo& info);
[[nodiscard]] orv::Result<CBackupInfo> ParseDescriptor(const QByteArray& bytes);
// Its backupPath is where it lies now.
[[nodiscard]] orv::Result<CBackupInfo> ReadUnit(const QString& unitPath);
[[nodiscard]] bool IsSameUnit(const CBackupInfo& one, const CBackupInfo& other);

// The user's own folders, in the order in which they are tried: pictures, videos, music, documents, desktop.
// What isn't there, or is the home folder itself, stays empty.
struct UserFolders {
    static UserFolders Present();
    static UserFolders Of(const CBackupInfo& info);
    void StoreIn(CBackupInfo& info) const;

    QString pictures, videos, music, documents, desktop, home;
};

// Where a file lies in its unit: below the name of the series' folder, of one of the user's, or its whole path.
[[nodiscard]] QString GetPlaceInUnit(const QString& path, const QString& rootFolder, const UserFolders& folders);

// What belongs to one series gets its number and the date of the first, each series in the order of its units.
void GroupBackupList(std::vector<CBackupInfo>& backups);
[[nodiscard]] QString FormatBackupDate(const CBackupInfo& info);
[[nodiscard]] QString DescribeFailure(const QString& path, const orv::Error& error); // a line of a list

} // namespace BackupSet
