#include "Products/Mirell/Backup/Engine/CBackup.h"

#include "Common/Archives/CZipReader.h"
#include "Common/Archives/CZipWriter.h"
#include "Common/Catalog/Browse/CatalogDescriptor.h"
#include "Common/Catalog/Browse/CStagedCatalog.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Tables/CatalogCheck.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/CTemporaryFolder.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/CRunDrives.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Backup/Engine/BackupList.h"
#include "Products/Mirell/Backup/Engine/BackupSet.h"
#include "Products/Mirell/Backup/Engine/CProvedCopies.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <ranges>

using namespace Qt::StringLiterals;
using orv::Result;
using orv::Str;
using Request = CDatabaseRequestManager;

namespace {

struct FileState {
    uint64_t size = 0;
    FileTime modified{}, changed{}; // the contents; the contents, name or rights
    int error = 0;
};

FileState LookAt(const QString& path)
{
    struct stat data = {};
    if (stat(orv::ToFileBytes(path).c_str(), &data) != 0)
        return {.error = errno};
    return {static_cast<uint64_t>(data.st_size), orv::ToFileTime(data.st_mtim), orv::ToFileTime(data.st_ctim),
        S_ISREG(data.st_mode) ? 0 : EINVAL};
}

// Whatever is written later than the backup has a later `changed`.
bool IsCopyOf(const FileState& copy, const FileState& file, FileTime copied, bool hasLocalTimes)
{
    // Some disks keep dates in steps of two seconds, and some in local time: in summer all of them seem an hour off.
    constexpr int64_t step = 2 * 10'000'000, quarterHour = 900 * 10'000'000ll, day = 96 * quarterHour;
    const int64_t difference = std::abs(static_cast<int64_t>(copy.modified) - static_cast<int64_t>(file.modified));
    const bool isShifted = hasLocalTimes && difference <= day && (difference + step) % quarterHour <= 2 * step;
    return copy.error == 0 && copy.size == file.size && (difference <= step || isShifted) && file.changed <= copied;
}

// Whether the copies of a series are still what their files are.
class CCopyCheck {
public:
    CCopyCheck(const CBackupInfo& series, const std::map<int64_t, CBackupInfo>& units)
        : m_restores(GetRestores())
    {
        // Only those of this series: another one may have had another state of the files.
        std::erase_if(m_restores, [&](const RestoreTime& restore) {
            return std::ranges::none_of(units | std::views::values, [&](const CBackupInfo& unit) {
                return unit.rootID == series.rootID && SameTimeInMilliseconds(unit.date, restore.unit);
            });
        });
        // All units of the series lie on one disk, but for moved ones.
        const auto volume = orv::FindVolume(series.backupPath);
        m_hasLocalTimes = volume && volume->fileSystem == u"vfat";
    }

    [[nodiscard]] bool IsGood(const QString& copy, FileState file, FileTime copied) const
    {
        // The restore of this copy has written it, and nobody has changed it since.
        if (std::ranges::any_of(m_restores, [&](const RestoreTime& restore) {
                return restore.begin <= file.changed && file.changed <= restore.end && copied <= restore.unit;
            }))
            file.changed = FileTime::None;
        return IsCopyOf(LookAt(copy), file, copied, m_hasLocalTimes);
    }

private:
    std::vector<RestoreTime> m_restores;
    bool m_hasLocalTimes = false;
};

tl::unexpected<orv::Error> CatalogFailure()
{
    return orv::Failure(Str(280007, "The catalog doesn't say which files to save.").toStdString());
}

// Then the copy lies in the unit's own folder, under the asset's number.
bool IsNameRefused(int error)
{
    return error == EEXIST || error == EINVAL || error == EILSEQ || error == ENAMETOOLONG || error == ENOTDIR
        || error == EISDIR;
}

QString DescribeLostDrive(const QString& folder)
{
    return Str(280009, "The drive with “%1” isn't there any more.").arg(orv::ToDisplayName(folder));
}

QString NameByNumber(int64_t assetID, const QString& path)
{
    constexpr qsizetype longestExtension = 4;
    const QString extension = orv::GetExtension(path);
    return QString::number(assetID)
        + (extension.isEmpty() || extension.size() > longestExtension ? QString() : u'.' + extension);
}

} // namespace

CBackup::CBackup(CDatabaseAccess& database, CBackupInfo info, int64_t updates)
    : m_database(database)
    , m_info(std::move(info))
    , m_updates(updates)
{
}

bool CBackup::Tell(BackupStep step, double part)
{
    if (m_progress && !m_progress(step, part))
        m_isCancelled = true;
    return !m_isCancelled;
}

void CBackup::NoteFailure(const QString& path, const orv::Error& error)
{
    m_report.notSaved << BackupSet::DescribeFailure(path, error);
}

// --- What has to be saved

// In a unit that is complete. One without its description holds nothing.
std::optional<CBackup::Copy> CBackup::FindCopy(const CBackupAsset& asset)
{
    if (asset.unitID == 0)
        return {};
    auto unit = m_units.find(asset.unitID);
    if (unit == m_units.end()) {
        std::optional<CBackupInfo> there;
        const CBackupInfo& known = m_knownUnits[asset.unitID];
        const QString beside = orv::PathCombine(m_info.backupPath, orv::GetFileNamePart(known.backupPath)); // all moved
        for (const QString& place : {beside, known.backupPath})
            if (auto read = BackupSet::ReadUnit(place); read && BackupSet::IsSameUnit(*read, known) && !there)
                there = std::move(*read);
        unit = m_units.emplace(asset.unitID, std::move(there)).first;
    }
    if (!unit->second)
        return {};
    return Copy{unit->second->backupPath + asset.destinationPath, unit->second->date};
}

// What counts for all files of one look at them.
struct CBackup::Look {
    CCopyCheck copies;
    CRunDrives drives = {};  // one that is taken away meanwhile must not count as a deletion
    QStringList silent = {}; // people believe that these are there, but an earlier copy may be older than the file
};

Result<BackupSize> CBackup::LookAtFiles(const std::stop_token& stop)
{
    m_pictures.clear();
    m_gone.clear();
    m_report = {};
    m_size = {};
    if (!m_database.Do(Request::GetBackupSize, m_info.rootFlags, m_size.catalog, m_size.thumbnails))
        return CatalogFailure();
    if (m_info.rootFlags & BackupFlag::OnlyCatalog)
        return m_size;

    if (!orv::AwaitVolumes([&] { return !stop.stop_requested() && Tell(BackupStep::Prepare, 0); }))
        return orv::Failure("stopped", ECANCELED);
    if ((m_info.rootFlags & BackupFlag::FromFolder) && orv::StaysSilent(m_info.rootFolderPath))
        return orv::Failure(DescribeLostDrive(m_info.rootFolderPath).toStdString());
    const Result<std::vector<CBackupAsset>> assets = ListAssets();
    if (!assets)
        return tl::unexpected(assets.error());

    Look look{.copies = {m_info, m_knownUnits}};
    for (const CBackupAsset& asset : *assets)
        if (!asset.sourcePath.isEmpty() && !asset.isDiskAbsent)
            look.drives.Note(orv::GetParentPath(asset.sourcePath));
    for (const orv::Volume& volume : orv::GetVolumes())
        if (orv::StaysSilent(volume.mountPoint))
            look.silent << volume.mountPoint;

    constexpr size_t fewAssets = 256;
    size_t looked = 0;
    for (const CBackupAsset& asset : *assets) {
        if (stop.stop_requested()
            || (++looked % fewAssets == 0 && !Tell(BackupStep::Prepare, double(looked) / double(assets->size()))))
            return orv::Failure("stopped", ECANCELED);
        LookAtFile(asset, look);
    }
    m_size.fileCount = static_cast<int>(m_pictures.size());
    return m_size;
}

// All that the backup is about, and the units that are known.
Result<std::vector<CBackupAsset>> CBackup::ListAssets()
{
    std::vector<CBackupInfo> units;
    std::vector<CBackupAsset> assets;
    if (!m_database.Do(Request::GetBackupList, units))
        return CatalogFailure();
    const CatalogResult found = m_database.Ask(Request::GetBackupAssets, m_info, assets);
    if (found == CatalogResult::NotFound)
        return orv::Failure(Str(280008, "The catalog doesn't know the folder “%1”.")
                                .arg(orv::ToDisplayName(m_info.rootFolderPath))
                                .toStdString());
    if (found != CatalogResult::Done)
        return CatalogFailure();
    for (CBackupInfo& unit : units)
        m_knownUnits[unit.unitID] = std::move(unit);
    return assets;
}

// Notes the picture when it has no good copy yet.
void CBackup::LookAtFile(const CBackupAsset& asset, Look& look)
{
    if (asset.sourcePath.isEmpty())
        return m_gone.push_back({.id = asset.id});
    if (BackupSet::IsInUnit(asset.sourcePath))
        return;
    const auto copy = FindCopy(asset);
    const FileState file = asset.isDiskAbsent ? FileState() : LookAt(asset.sourcePath);
    if (asset.isDiskAbsent || (file.error == ENOENT && look.drives.HasLost(orv::GetParentPath(asset.sourcePath)))) {
        const auto isOn = [&](const QString& disk) { return orv::IsBelowFolder(asset.sourcePath, disk); };
        if (!copy)
            NoteFailure(asset.sourcePath, {Str(280001, "its disk isn't connected").toStdString()});
        else if (const auto disk = std::ranges::find_if(look.silent, isOn); disk != look.silent.end()) {
            NoteFailure(*disk, {Str(280001, "its disk isn't connected").toStdString()});
            look.silent.erase(disk);
        }
        return;
    }
    if (file.error == ENOENT || file.error == ENOTDIR)
        return; // the catalog will hear of it, or it lies in an archive, which is a file of its own
    if (file.error != 0)
        return NoteFailure(asset.sourcePath, {{}, file.error});

    Picture picture{asset.id, asset.sourcePath, {}, file.size};
    bool isSaved = copy && look.copies.IsGood(copy->path, file, copy->date);
    const std::vector<RelatedPath> related = FindRelatedPaths(asset.sourcePath);
    for (const RelatedPath& each : related) {
        const FileState state = LookAt(each.path);
        picture.related << each.path;
        picture.bytes += state.size;
        isSaved
            = isSaved && look.copies.IsGood(GetRelatedNewPath(each, asset.sourcePath, copy->path), state, copy->date);
    }
    if (isSaved && FindRelatedPaths(copy->path).size() <= related.size())
        return;
    m_size.files += picture.bytes;
    m_pictures.push_back(std::move(picture));
}

// --- Copying

Result<QString> CBackup::CopyPicture(CProvedCopies& copies, const Picture& picture, const QString& place)
{
    const orv::BytesDone done = [this](uint64_t bytes) {
        m_bytesDone += bytes; // each is read twice
        return Tell(
            BackupStep::Files, std::min(1.0, 0.5 * double(m_bytesDone) / double(std::max(m_size.files, uint64_t{1}))));
    };
    QStringList placed;
    const auto copy = [&](const QString& source, const QString& target) -> Result<> {
        if (const auto owner = m_owners.find(target); owner != m_owners.end() && owner->second.source == source)
            return {}; // two pictures share it
        if (auto copied = copies.Copy(source, target, done); !copied)
            return copied;
        m_owners[target] = {picture.assetID, source};
        placed << target;
        return {};
    };
    Result<> copied = copy(picture.path, place);
    for (const RelatedPath& related : FindRelatedPaths(picture.path))
        if (const QString target = GetRelatedNewPath(related, picture.path, u'/' + place); copied && !target.isEmpty())
            copied = copy(related.path, target.mid(1));
    if (copied)
        return place;
    for (const QString& each : placed) {
        copies.Remove(each);
        m_owners.erase(each);
    }
    return tl::unexpected(copied.error());
}

void CBackup::CopyPictures(CProvedCopies& copies)
{
    const auto folders = BackupSet::UserFolders::Present();
    for (const Picture& picture : m_pictures) {
        if (m_isCancelled)
            return;
        Result<QString> place
            = CopyPicture(copies, picture, BackupSet::GetPlaceInUnit(picture.path, m_info.rootFolderPath, folders));
        if (!place && IsNameRefused(place.error().code))
            place = CopyPicture(copies, picture, NameByNumber(picture.assetID, picture.path));
        if (!place && place.error().code == ESTALE) // just being saved
            place = CopyPicture(copies, picture, NameByNumber(picture.assetID, picture.path));
        if (!place && !copies.IsThere())
            return;
        if (place)
            m_saved.push_back({.id = picture.assetID, .destinationPath = orv::ToStoredPath(u'/' + *place)});
        else if (place.error().code == ENOSPC || place.error().code == EDQUOT || place.error().code == EROFS) {
            m_report.failure = Str(11495, "There isn't enough free space for the backup.");
            return;
        } else if (place.error().code != ECANCELED)
            NoteFailure(picture.path, place.error());
    }
}

void CBackup::DropWhatIsBad(const QStringList& bad)
{
    for (const QString& place : bad) {
        const int64_t assetID = m_owners[place].assetID;
        NoteFailure(place, {Str(280002, "the disk doesn't give the copy back as it was written").toStdString()});
        std::erase_if(m_saved, [&](const CBackupAsset& saved) { return saved.id == assetID; });
    }
}

// --- The catalog

QString CBackup::SaveCatalog(CProvedCopies& copies)
{
    if (!Tell(BackupStep::Catalog, 0)) // before the catalog is ours alone
        return {};
    const orv::CTemporaryFolder temporary;
    QString failure;
    const auto take = [&](const std::vector<CDBMaintenanceInterface::CatalogFile>& files) {
        orv::CZipWriter zip;
        uint64_t tables = 0, thumbnails = 0, done = 0;
        for (const auto& file : files) {
            (file.isThumbnails ? thumbnails : tables) += file.size;
            if (!file.isThumbnails)
                zip.AddFile(orv::GetFileNamePart(file.path), file.path);
        }
        const double all = double(tables + thumbnails) + 1;
        const QString descriptor = GetDescriptorPath(m_database.GetPath());
        if (orv::FileExists(descriptor))
            zip.AddFile(orv::GetFileNamePart(descriptor), descriptor);
        Result<> saved = zip.WriteLarge(orv::PathCombine(m_info.backupPath, BackupSet::Archive),
            [&](double part) { return Tell(BackupStep::Catalog, part * double(tables) / all); });
        for (const auto& file : files)
            if (file.isThumbnails && saved)
                saved = copies.Copy(file.path, orv::GetFileNamePart(file.path), [&](uint64_t bytes) {
                    done += bytes;
                    return Tell(BackupStep::Catalog, std::min(1.0, double(tables + done) / all));
                });
        if (saved)
            return CatalogResult::Success;
        failure = saved.error().code == ENOSPC || saved.error().code == EDQUOT
            ? Str(11495, "There isn't enough free space for the backup.")
            : Str(11483, "The backup file couldn't be completed.");
        qWarning("the catalog wasn't saved: %s", saved.error().message.c_str());
        return CatalogResult::SystemError;
    };
    if (m_database.Insist(Request::BackupCatalog, m_info.rootFlags, temporary.GetPath(), take) == CatalogResult::Done)
        return {};
    return failure.isEmpty() ? Str(11482, "The catalog couldn't be copied.") : failure;
}

// Unpacked, opened and held against itself. Faults that the catalog already has are copied faithfully.
QString CBackup::ProveCatalog(CProvedCopies& copies)
{
    if (!Tell(BackupStep::Proof, 0))
        return {};
    const QString failure = Str(280003, "The copy of the catalog can't be opened, so it isn't");
    if (auto read = copies.Add(BackupSet::Archive); !read)
        return failure;
    orv::CZipReader zip;
    CStagedCatalog unpacked(m_database.GetPath());
    if (const auto begun = unpacked.Begin();
        !begun || !zip.Open(orv::PathCombine(m_info.backupPath, BackupSet::Archive)))
        return failure;
    int done = 0;
    for (const auto& member : zip.GetMembers()) {
        if (const auto extracted = zip.Extract(member, orv::PathCombine(unpacked.GetPath(), member.name)); !extracted) {
            qWarning("the archive of a backup is bad: %s", extracted.error().message.c_str());
            return extracted.error().code == ENOSPC
                ? Str(280004, "There isn't enough free space beside the catalog to prove")
                : failure;
        }
        if (!Tell(BackupStep::Proof, 0.5 * ++done / double(zip.GetMembers().size())))
            return {};
    }
    QStringList faults;
    int checked = 0;
    constexpr int tableCount = 60; // about
    const CatalogResult result = unpacked.Check(faults,
        [&](const std::string&) { return Tell(BackupStep::Proof, std::min(1.0, 0.5 + 0.5 * ++checked / tableCount)); });
    if (result == CatalogResult::Cancelled)
        return {};
    if (!Succeeded(result))
        return failure;
    if (faults.isEmpty())
        return {};
    CDBConnectionCore original;
    CatalogFindings known;
    if (!Succeeded(original.Connect(m_database.GetPath(), CatalogAccess::ReadOnly))
        || !Succeeded(CheckCatalog(original.Tables(), known)))
        return failure;
    faults.removeIf([&](const QString& fault) { return known.faults.contains(fault); });
    for (const QString& fault : faults)
        qWarning("new in the backup: %s", qPrintable(fault));
    return faults.isEmpty() ? QString() : failure;
}

// --- The whole

void CBackup::RemoveUnfinished(CDatabaseAccess& database)
{
    RemoveLostBackup();
    std::vector<CBackupInfo> units;
    if (!database.Do(Request::GetBackupList, units))
        return;
    for (const CBackupInfo& unit : units)
        if (CProvedCopies::DiscardUnfinished(unit.backupPath)) {
            database.Do(Request::RemoveBackupUnit, unit.unitID);
            NoteUnfinishedBackup(unit.backupPath, false);
        }
}

QString CBackup::Work(CProvedCopies& copies)
{
    CopyPictures(copies);
    if (m_isCancelled || !m_report.failure.isEmpty() || !copies.IsThere())
        return m_report.failure;
    const auto proving = [this](uint64_t bytes) {
        m_bytesDone += bytes;
        return Tell(
            BackupStep::Files, std::min(1.0, 0.5 * double(m_bytesDone) / double(std::max(m_size.files, uint64_t{1}))));
    };
    const QStringList bad = copies.Prove(proving);
    if (m_isCancelled || !copies.IsThere())
        return {}; // what wasn't read back any more isn't bad
    DropWhatIsBad(bad);
    m_report.fileCount = static_cast<int>(m_saved.size());
    m_saved.insert(m_saved.end(), m_gone.begin(), m_gone.end());
    if (m_database.Insist(Request::AddBackupAssetInfo, m_info.unitID, m_saved) != CatalogResult::Done)
        return Str(11487, "The list of the copied files couldn't be added");

    if (QString failure = SaveCatalog(copies); !failure.isEmpty() || m_isCancelled)
        return failure;
    if (!copies.Prove().isEmpty())
        return Str(280005, "The disk doesn't give the thumbnails back as they were");
    if (QString failure = ProveCatalog(copies); !failure.isEmpty() || m_isCancelled)
        return failure;

    // The list has the description, too, which makes the backup one: so that is written behind it.
    const QByteArray descriptor = BackupSet::ToDescriptor(m_info);
    orv::CSha256 hash;
    hash.Add(descriptor);
    orv::ChecksumList sums = copies.GetChecksums();
    sums.Set(BackupSet::Descriptor, hash.Finish());
    if (!copies.Write(BackupSet::Checksums, sums.ToBytes()) || !copies.Write(BackupSet::Descriptor, descriptor))
        return Str(11486, "Files can't be saved in the backup folder.");
    return {};
}

BackupReport CBackup::Run(const BackupProgress& progress)
{
    m_progress = progress;
    const auto fail = [this](const QString& text) {
        m_report.wasCancelled = m_isCancelled;
        m_report.failure = m_isCancelled ? QString() : text;
        return m_report;
    };
    RemoveUnfinished(m_database);
    const QString base = m_info.backupPath;
    if (orv::IsBelowFolder(base, m_database.GetPath()))
        return fail(Str(280006, "A backup can't lie in the folder of the catalog."));
    m_report.lostDrive = orv::StaysSilent(base) || orv::IsDiskAway(base);
    if (m_report.lostDrive)
        return fail(DescribeLostDrive(base));
    std::stop_source stop;
    if (!Tell(BackupStep::Prepare, 0))
        return fail({});
    if (const auto looked = LookAtFiles(stop.get_token()); !looked)
        return fail(QString::fromStdString(looked.error().message));
    if (auto made = orv::CreateFolders(base); !made)
        return fail(Str(11486, "Files can't be saved in the backup folder."));
    if (const auto space = orv::GetDiskSpace(base); space && space->free < m_size.Total())
        return fail(Str(11495, "There isn't enough free space for the backup."));
    m_info.backupPath = BackupSet::MakeUnitPath(base);
    CProvedCopies copies(m_info.backupPath);
    if (m_info.backupPath.isEmpty() || !copies.Begin())
        return fail(Str(11486, "Files can't be saved in the backup folder."));

    BackupSet::UserFolders::Present().StoreIn(m_info);
    m_info.unitID = 0;
    NoteUnfinishedBackup(m_info.backupPath, true);
    if (m_database.Insist(Request::AddBackupUnit, m_updates, m_info) != CatalogResult::Done) {
        NoteUnfinishedBackup(m_info.backupPath, false);
        copies.Discard();
        return fail(Str(11480, "The backup couldn't be added to the catalog."));
    }
    m_report.failure = Work(copies);
    if (m_isCancelled) // to stop looks like a failure to some steps
        m_report.failure.clear();
    const bool isGone = !copies.IsThere();
    if (m_isCancelled || isGone || !m_report.failure.isEmpty()) {
        copies.Discard();
        // A drive that was just pulled out still seems to be there, but deletes nothing.
        if (isGone || copies.IsThere()) {
            m_report.lostDrive = true;
            m_report.failure = DescribeLostDrive(base);
            NoteLostBackup(m_info.backupPath);
        }
        if (m_database.Insist(Request::RemoveBackupUnit, m_info.unitID) != CatalogResult::Done)
            qWarning("the catalog keeps the record of a backup that wasn't made");
        else
            NoteUnfinishedBackup(m_info.backupPath, false);
        m_report.wasCancelled = m_isCancelled;
        return m_report;
    }
    copies.Keep();
    NoteUnfinishedBackup(m_info.backupPath, false);
    m_report.isDone = true;
    m_report.unit = m_info;
    return m_report;
}
