#include "Products/Mirell/Backup/Engine/CRestore.h"

#include "Common/Archives/CZipReader.h"
#include "Common/Catalog/Browse/CStagedCatalog.h"
#include "Common/Catalog/Interfaces/CDBConnection.h"
#include "Common/Catalog/Interfaces/CDBFolderInterface.h"
#include "Common/Catalog/Interfaces/CDBMaintenanceInterface.h"
#include "Common/Catalog/Interfaces/FolderOfPath.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/TrashNotes.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Backup/Engine/BackupList.h"
#include "Products/Mirell/Backup/Engine/BackupSet.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

using namespace Qt::StringLiterals;
using orv::Result;
using orv::Str;

namespace {

constexpr int TableCount = 60; // about
constexpr int FoldersAtOnce = 8;

bool IsTableFile(const QString& name)
{
    static const QStringList s_extensions{u"dbf"_s, u"cdx"_s, u"fpt"_s, u"bin"_s};
    return s_extensions.contains(orv::GetExtension(name), Qt::CaseInsensitive);
}

bool IsThumbnails(const QString& name)
{
    return IsTableFile(name) && name.contains(u"Thumb"_s, Qt::CaseInsensitive);
}

// A backup may come from anybody: neither its paths nor its links lead out of it, or to a place that nobody sees.
bool StaysInside(const QString& copy, const QString& unit)
{
    const auto file = orv::GetRealPath(copy), folder = orv::GetRealPath(unit);
    return !file || !folder || orv::IsBelowFolder(*file, *folder); // a missing one is told as such
}

// It is as the backup has it, but maybe since a restore that was cut off: then the next backup would hold it again, as
// NoteRestore tells. The system notes a time whenever rights are set, and these are the same.
void CountAsRestored(const QString& path, FileTime unit)
{
    const std::string bytes = orv::ToFileBytes(path);
    struct stat data = {};
    if (stat(bytes.c_str(), &data) == 0 && orv::ToFileTime(data.st_ctim) > unit)
        static_cast<void>(chmod(bytes.c_str(), data.st_mode & 07777));
}

bool GoesAstray(const QString& path)
{
    return path.split(u'/').contains(u"..");
}

} // namespace

bool CRestore::Tell(RestoreStep step, double part)
{
    const std::lock_guard guard(m_lock);
    m_isCancelled = m_isCancelled || !m_host->OnProgress(step, std::min(part, 1.0));
    return !m_isCancelled;
}

void CRestore::NoteFailure(const QString& path, const QString& reason)
{
    NoteFailure(path, orv::Error{reason.toStdString()});
}

void CRestore::NoteFailure(const QString& path, const orv::Error& error)
{
    const std::lock_guard guard(m_lock);
    m_report.notRestored << BackupSet::DescribeFailure(path, error);
}

// --- Units

QString CRestore::CheckUnit(const CBackupInfo& unit)
{
    if (!orv::IsFolder(unit.backupPath))
        return Str(6266, "The backup folder can't be found.");
    if (!orv::FileExists(orv::PathCombine(unit.backupPath, BackupSet::Archive)))
        return Str(6264, "The backup is incomplete because its catalog");
    const auto there = BackupSet::ReadUnit(unit.backupPath);
    if (!there)
        return Str(6262, "The backup is incomplete because its");
    return BackupSet::IsSameUnit(*there, unit) ? QString() : Str(6260, "The backup in this folder isn't the selected");
}

CRestore::Unit CRestore::OpenUnit(const QString& path)
{
    Unit unit{path, {}};
    const QString checksums = orv::PathCombine(path, BackupSet::Checksums);
    if (!orv::FileExists(checksums))
        return unit;
    const auto list = orv::ReadWholeFile(checksums);
    auto sums = list ? orv::ChecksumList::FromBytes(*list) : tl::unexpected(list.error());
    unit.sums = sums ? std::move(*sums) : orv::ChecksumList(); // a damaged list proves nothing
    return unit;
}

// Beside the chosen one, where it was, or on a disk that is mounted elsewhere now.
CRestore::Unit CRestore::FindUnit(const CBackupInfo& recorded) const
{
    QStringList places{
        orv::PathCombine(orv::GetParentPath(m_selected.backupPath), orv::GetFileNamePart(recorded.backupPath)),
        recorded.backupPath};
    const QStringList parts = recorded.backupPath.split(u'/', Qt::SkipEmptyParts);
    for (const orv::Volume& volume : orv::GetAnsweringVolumes())
        for (qsizetype count = 1; count < parts.size() && count <= 4; ++count)
            places << orv::PathCombine(volume.mountPoint, parts.last(count).join(u'/'));
    for (const QString& place : places)
        if (const auto there = BackupSet::ReadUnit(place); there && BackupSet::IsSameUnit(*there, recorded))
            return OpenUnit(place);
    return {};
}

QString CRestore::GetPlace(const Unit& unit, const QString& path)
{
    return path.mid(orv::SetTrailingSlash(unit.path, orv::Slash::Add).size());
}

// Units of earlier programs have no list; then there is nothing to compare with.
Result<QByteArray> CRestore::GetProvedSum(const Unit& unit, const QString& path)
{
    auto sum = orv::HashFile(path);
    if (!sum && sum.error().code == ENOENT) // in the system's words their own picture would seem to be missing
        return orv::Failure((orv::IsFolder(unit.path) ? Str(280017, "its copy in the backup is missing or isn't whole")
                                                      : Str(280013, "the folder of its backup can't be found"))
                                .toStdString());
    if (!sum || !unit.sums)
        return sum;
    const auto expected = unit.sums->Find(GetPlace(unit, path));
    return expected == *sum ? sum : orv::Failure(Str(280010, "the copy in the backup is damaged").toStdString());
}

// --- The catalog

QString CRestore::UnpackCatalog(CStagedCatalog& staged)
{
    const QString damaged = Str(6113, "The backup can't be opened. It may be damaged.");
    const QString archive = orv::PathCombine(m_selected.backupPath, BackupSet::Archive);
    const Unit unit = OpenUnit(m_selected.backupPath);
    orv::CZipReader zip;
    // The description says which folders the files go to.
    if (!GetProvedSum(unit, orv::PathCombine(unit.path, BackupSet::Descriptor)) || !GetProvedSum(unit, archive)
        || !zip.Open(archive))
        return damaged;
    uint64_t size = 1, done = 0;
    for (const auto& member : zip.GetMembers())
        size += member.size;
    if (const auto space = orv::GetDiskSpace(staged.GetPath()); space && space->free < size)
        return Str(6230, "There isn't enough free space to restore the");
    for (const auto& member : zip.GetMembers()) {
        if (member.isLink || !IsTableFile(member.name))
            continue; // the description of the old catalog says nothing of this one's
        const auto extracted
            = zip.Extract(member, orv::PathCombine(staged.GetPath(), member.name), [&](uint64_t bytes) {
                  done += bytes;
                  return Tell(RestoreStep::Catalog, 0.5 * double(done) / double(size));
              });
        if (m_isCancelled)
            return {};
        if (!extracted)
            return extracted.error().code == ENOSPC ? Str(6230, "There isn't enough free space to restore the")
                                                    : damaged;
    }
    return {};
}

void CRestore::UnpackThumbnails(CStagedCatalog& staged)
{
    const Unit unit = OpenUnit(m_selected.backupPath);
    bool isWhole = true;
    orv::CFolderReader folder(m_selected.backupPath);
    while (folder.Next()) {
        const QString name = folder.Name(), copy = orv::PathCombine(m_selected.backupPath, name);
        if (folder.Kind() == orv::FileKind::File && !folder.IsLink() && IsThumbnails(name))
            isWhole = isWhole && GetProvedSum(unit, copy)
                && orv::CopyFile(copy, orv::PathCombine(staged.GetPath(), name), orv::IfThere::Replace);
    }
    if (isWhole && folder.Outcome())
        return;
    m_report.notRestored << Str(6186, "The thumbnails couldn't all be restored.");
    for (orv::CFolderReader copies(staged.GetPath()); copies.Next();) // they are made again
        if (IsThumbnails(copies.Name()) && orv::FileExists(orv::PathCombine(m_selected.backupPath, copies.Name())))
            static_cast<void>(orv::DeleteFile(orv::PathCombine(staged.GetPath(), copies.Name())));
}

QString CRestore::MoveToThisMachine(CStagedCatalog& staged)
{
    const QString failure = Str(6161, "The catalog in the backup can't be opened. It");
    CDBConnection connection;
    switch (connection.Connect(staged.GetPath(), CatalogAccess::Exclusive)) {
    case CatalogResult::Success:
        break;
    case CatalogResult::CatalogTooOld:
        return Str(6029, "The catalog in the backup belongs to an older");
    case CatalogResult::CatalogTooNew:
        return Str(280011, "The catalog in the backup belongs to a newer");
    default:
        return failure;
    }

    std::vector<CDBFolderRootRec> roots;
    if (!Succeeded(connection.Get<CDBFolderInterface>()->GetLocalFolderRootRecs(roots)))
        return failure;
    std::vector<OldDisk> disks = FindOldDisks(roots);
    using Folders = BackupSet::UserFolders;
    const Folders then = Folders::Of(m_selected), now = Folders::Present();
    std::vector<std::pair<QString, QString>> moved;
    for (const auto folder : {&Folders::pictures, &Folders::videos, &Folders::music, &Folders::documents,
             &Folders::desktop, &Folders::home}) // the home folder takes what the others have left
        if (!(then.*folder).isEmpty() && !(now.*folder).isEmpty() && then.*folder != now.*folder)
            moved.emplace_back(now.*folder, then.*folder);
    auto& folders = *connection.Get<CDBFolderInterface>();
    // A disk may be mounted within another one now, such as one of its own for /home or for the pictures.
    std::vector<QString> mounts;
    for (const orv::Volume& volume : orv::GetAnsweringVolumes())
        if (CDBFolderRec covered; !disks.empty() || Succeeded(FindFolderOfPath(folders, volume.mountPoint, covered)))
            mounts.push_back(volume.mountPoint);
    if (disks.empty() && moved.empty() && mounts.empty())
        return {};

    const auto ask = [this](std::vector<OldDisk>& others) { // the person may have left meanwhile
        return Tell(RestoreStep::Catalog, 0.5) && m_host->AskForDisks(others);
    };
    if (!FindTheirPlaces(disks, ask)) {
        m_isCancelled = true;
        return {};
    }
    QStringList before, after;
    if (!Succeeded(connection.Disconnect()) || !Succeeded(staged.Check(before))
        || !Succeeded(connection.Connect(staged.GetPath(), CatalogAccess::Exclusive)))
        return failure;
    auto& upkeep = *connection.Get<CDBMaintenanceInterface>();
    for (const OldDisk& disk : disks)
        if (!disk.newPlace.isEmpty() && !Succeeded(upkeep.RebindFolderRoot(disk.rootID, disk.newPlace)))
            return failure;
    for (const QString& mount : mounts)
        if (!Succeeded(upkeep.RebindSpecialFolder(mount, mount)))
            return failure;
    for (const auto& [newPath, oldPath] : moved)
        if (!Succeeded(upkeep.RebindSpecialFolder(newPath, oldPath)))
            return failure;
    if (!Succeeded(connection.Disconnect())
        || !Succeeded(staged.Check(after, [this, checked = 0](const std::string&) mutable {
               return Tell(RestoreStep::Catalog, 0.5 + 0.5 * ++checked / TableCount);
           })))
        return m_isCancelled ? QString() : failure;
    after.removeIf([&](const QString& fault) { return before.contains(fault); });
    for (const QString& fault : after)
        qWarning("new in the restored catalog: %s", qPrintable(fault));
    return after.isEmpty() ? QString() : failure;
}

// --- Files

Result<> CRestore::RestorePicture(const CBackupAsset& asset, const Unit& unit)
{
    struct Piece {
        QString copy, target;
        QByteArray sum;
        bool isWanted = false;
    };
    const QString copy = unit.path + asset.sourcePath, target = asset.destinationPath;
    std::vector<Piece> pieces;
    const auto wasSaved = [&](const QString& path) {
        return orv::FileExists(path) || (unit.sums && unit.sums->Find(GetPlace(unit, path)));
    };
    for (const RelatedPath& related : FindRelatedPaths(copy, wasSaved)) // before the picture, which needs them
        if (const QString place = GetRelatedNewPath(related, copy, target);
            !place.isEmpty() && StaysInside(related.path, unit.path))
            pieces.push_back({related.path, place, {}});
    pieces.push_back({copy, target, {}});
    const bool isLost = !orv::FileExists(target);
    for (Piece& piece : pieces) {
        auto sum = GetProvedSum(unit, piece.copy);
        if (sum)
            piece.sum = std::move(*sum);
        else if (isLost && piece.copy != copy) // better the picture without its sidecar than none
            NoteFailure(piece.target, sum.error());
        else
            return tl::unexpected(sum.error());
    }
    std::erase_if(pieces, [](const Piece& piece) { return piece.sum.isEmpty(); });

    bool hasChanged = false;
    for (Piece& piece : pieces) {
        const auto here = orv::GetFileInfo(piece.target), there = orv::GetFileInfo(piece.copy);
        const auto sum = here && there && here->size == there->size ? orv::HashFile(piece.target)
                                                                    : Result<QByteArray>(QByteArray());
        piece.isWanted = !sum || *sum != piece.sum;
        hasChanged = hasChanged || piece.isWanted;
        if (!piece.isWanted)
            CountAsRestored(piece.target, m_selected.date);
    }
    for (const Piece& piece : pieces) {
        if (!piece.isWanted)
            continue;
        if (m_drives.HasLost(orv::GetParentPath(target)))
            return orv::Failure(Str(280001, "its disk isn't connected").toStdString());
        if (auto made = orv::CreateFolders(orv::GetParentPath(piece.target)); !made)
            return made;
        const auto copied = orv::FileExists(piece.target) ? orv::CopyFile(piece.copy, piece.target,
                                orv::IfThere::Replace, {}, [&] { return KeepInTrash(piece.target); })
                                                          : orv::CopyNewFile(piece.copy, piece.target);
        if (!copied)
            return copied;
    }
    // What the picture got later describes another state of it.
    for (const RelatedPath& later : FindRelatedPaths(target))
        if (!later.isShared && orv::FileExists(later.path) // else it has gone with the one before
            && std::ranges::none_of(pieces, [&](const Piece& piece) { return piece.target == later.path; })) {
            if (const auto aside = PutFileAside(later.path); !aside)
                NoteFailure(later.path, aside.error());
            hasChanged = true;
        }
    if (asset.flags & 1)
        static_cast<void>(orv::SetReadOnly(target, true));
    if (hasChanged) {
        const std::lock_guard guard(m_lock);
        m_report.restored << orv::ToDisplayName(target);
    }
    return {};
}

QString CRestore::RestoreFiles(CStagedCatalog& staged)
{
    CDBConnection connection;
    std::vector<CBackupInfo> units;
    if (!Succeeded(connection.Connect(staged.GetPath(), CatalogAccess::Shared))
        || !Succeeded(connection.Get<CDBMaintenanceInterface>()->GetBackupList(units)))
        return Str(6162, "The backup doesn't contain a list of backups, so");
    std::erase_if(units, [this](const CBackupInfo& unit) {
        return unit.rootID != m_selected.rootID || unit.unitID > m_selected.unitID;
    });
    if (std::ranges::none_of(
            units, [this](const CBackupInfo& unit) { return BackupSet::IsSameUnit(unit, m_selected); }))
        return Str(6179, "This backup isn't in the list of the backed up");
    std::map<int64_t, Unit> places;
    CDBIDVector unitIDs;
    for (const CBackupInfo& unit : units) {
        unitIDs.Add(unit.unitID);
        places[unit.unitID] = unit.unitID == m_selected.unitID ? OpenUnit(m_selected.backupPath) : FindUnit(unit);
    }
    std::vector<CBackupAsset> assets;
    if (!Succeeded(connection.Get<CDBMaintenanceInterface>()->GetRestoreAssets(unitIDs, assets)))
        return Str(6180, "The backup doesn't contain the list of its files,");
    static_cast<void>(connection.Disconnect());

    // Each file waits for the disk, so several go at once; those of one folder don't, since they may share sidecars and
    // try each other's names.
    std::map<QString, std::vector<const CBackupAsset*>> folders;
    for (const CBackupAsset& asset : assets) {
        const QString folder = orv::GetParentPath(asset.destinationPath);
        folders[folder].push_back(&asset);
        m_drives.NoteAsItIs(folder);
    }
    auto next = folders.begin();
    size_t done = 0;
    QString failure;
    orv::OnSeveralThreads(FoldersAtOnce, [&] {
        for (;;) {
            std::unique_lock guard(m_lock);
            if (next == folders.end())
                return;
            const auto& files = (next++)->second;
            guard.unlock();
            for (const CBackupAsset* const asset : files) {
                guard.lock();
                if (!failure.isEmpty() || !Tell(RestoreStep::Files, double(done++) / double(assets.size())))
                    return;
                guard.unlock();
                if (!RestoreAsset(*asset, places.at(asset->unitID))) {
                    guard.lock();
                    failure = Str(280014, "There isn't enough free space for the files.");
                    return;
                }
            }
        }
    });
    std::map<uint64_t, QString> disks; // what is new on them may still wait to be written
    for (const auto& [folder, files] : folders)
        if (const auto info = orv::GetFileInfo(folder))
            disks[info->device] = folder;
    for (const auto& [device, folder] : disks)
        if (!orv::SyncDisk(folder) && failure.isEmpty())
            failure = Str(6164, "At least one step failed. Check that there is");
    return failure;
}

bool CRestore::RestoreAsset(const CBackupAsset& asset, const Unit& unit)
{
    if (asset.destinationPath.isEmpty()) {
        NoteFailure(asset.sourcePath, Str(280012, "its disk isn't connected, or has no place here"));
    } else if (unit.path.isEmpty()) {
        NoteFailure(asset.destinationPath, Str(280013, "the folder of its backup can't be found"));
    } else if (GoesAstray(asset.destinationPath) || !StaysInside(unit.path + asset.sourcePath, unit.path)) {
        NoteFailure(asset.destinationPath, Str(280010, "the copy in the backup is damaged"));
    } else if (const auto restored = RestorePicture(asset, unit); !restored) {
        if (restored.error().code == ENOSPC || restored.error().code == EDQUOT)
            return false;
        NoteFailure(asset.destinationPath, restored.error());
    }
    return true;
}

// --- The whole

// Pictures may still come back from the trash. What another catalog notes has numbers of its own; one that can't be
// read any more is the one that needs its backup. After a step to an older day, only the backups of before are known to
// both.
void CRestore::KeepTrashNotes(const CStagedCatalog& staged) const
{
    if (!orv::FileExists(m_catalogPath))
        return;
    std::vector<CBackupInfo> present, restored;
    if (CDatabaseAccess(m_catalogPath).Insist(CDatabaseRequestManager::GetBackupList, present) == CatalogResult::Done) {
        CDBConnection connection;
        if (!Succeeded(connection.Connect(staged.GetPath(), CatalogAccess::Shared))
            || !Succeeded(connection.Get<CDBMaintenanceInterface>()->GetBackupList(restored)))
            return;
        static_cast<void>(connection.Disconnect());
        if (std::ranges::find_first_of(present, restored, BackupSet::IsSameUnit) == present.end())
            return;
    }
    if (const auto kept = TrashNotes::CopyAll(m_catalogPath, staged.GetPath(), m_selected.date); !kept)
        qWarning("ratings of deleted pictures stay with the old catalog: %s", kept.error().message.c_str());
}

QString CRestore::Work(CStagedCatalog& staged)
{
    if (!orv::AwaitVolumes([this] { return Tell(RestoreStep::Catalog, 0); }))
        return {};
    if (QString failure = UnpackCatalog(staged); !failure.isEmpty() || m_isCancelled)
        return failure;
    UnpackThumbnails(staged);
    if (QString failure = MoveToThisMachine(staged); !failure.isEmpty() || m_isCancelled)
        return failure;
    if (!(m_selected.rootFlags & BackupFlag::OnlyCatalog))
        if (QString failure = RestoreFiles(staged); !failure.isEmpty() || m_isCancelled)
            return failure;
    if (!Tell(RestoreStep::Replace, 0))
        return {};
    KeepTrashNotes(staged);
    const auto old = staged.TakePlace({});
    if (!old) {
        qWarning("the catalog wasn't replaced: %s", old.error().message.c_str());
        return Str(11493, "The catalog couldn't be replaced. Close other");
    }
    m_report.oldCatalog = *old;
    m_report.isDone = true;
    return {};
}

RestoreReport CRestore::Run(IRestoreHost& host)
{
    m_host = &host;
    if (auto there = BackupSet::ReadUnit(m_selected.backupPath)) // the catalog's list says less of it
        m_selected = std::move(*there);
    CStagedCatalog staged(m_catalogPath);
    if (const auto begun = staged.Begin(); !begun) {
        qWarning("no catalog can be restored: %s", begun.error().message.c_str());
        m_report.failure = Str(280016, "A catalog can't be made in “%1”.")
                               .arg(orv::ToDisplayName(orv::GetParentPath(m_catalogPath)));
        return m_report;
    }
    const FileTime begun = GetCurrentFileTime();
    m_report.failure = Work(staged);
    if (!(m_selected.rootFlags & BackupFlag::OnlyCatalog))
        NoteRestore({begun, GetCurrentFileTime(), m_selected.date});
    m_report.wasCancelled = m_isCancelled && !m_report.isDone;
    return m_report;
}
