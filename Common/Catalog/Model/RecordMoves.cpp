#include "Common/Catalog/Model/RecordMoves.h"

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/CScanPause.h"
#include "Common/Catalog/Browse/FileFacts.h"
#include "Common/Catalog/Browse/IFaceWork.h"
#include "Common/Catalog/Browse/ThumbnailMaker.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Folders/CVirtualFolder.h"
#include "Common/Catalog/Model/AssetFields.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Model/EmbedCatalogData.h"
#include "Common/Catalog/Model/TrashNotes.h"
#include "Common/Catalog/Records/WaitingName.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/KeptOriginals.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/PImage/GreyPattern.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/FindSpelling.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/SpecialFolders.h"

#include <QRegularExpression>
#include <QTransform>

#include <array>
#include <cerrno>
#include <limits>
#include <map>
#include <mutex>
#include <ranges>

using namespace Qt::StringLiterals;
using Request = CDatabaseRequestManager;
using Restored = TrashNotes::Restored;
using enum CatalogResult;

namespace {

DirEntryRefCountPtr GetEntry(CDataManager& dataManager, const CDBAssetRec& record)
{
    return dataManager.GetEntryFactory().GetChildEntry(
        dataManager.GetEntryForPlace(record.FolderRootID, record.FolderPath), record.NAME);
}

// A share whose server is gone would hold whoever looks for a file there, and all who wait for him. Copies of many
// pictures lie on one.
void LeaveOutSilent(CDataManager& dataManager, std::vector<CDBAssetRec>& alike)
{
    std::erase_if(alike, [&](const CDBAssetRec& record) {
        const DirEntryRefCountPtr entry = GetEntry(dataManager, record);
        return entry && orv::StaysSilent(orv::GetParentPath(entry->GetPath()));
    });
}

// Pictures that others have renamed: their records, by the names that they had.
std::mutex s_renamedLock;
std::map<QString, int64_t> s_renamed;

int64_t FindRenamed(const QString& from)
{
    const std::lock_guard lock(s_renamedLock);
    const auto renamed = s_renamed.find(from);
    return renamed == s_renamed.end() ? 0 : renamed->second;
}

void ForgetRename(const QString& from)
{
    const std::lock_guard lock(s_renamedLock);
    s_renamed.erase(from);
}

CDBAssetRec GetFacts(const IDirEntry& file)
{
    CDBAssetRec facts;
    facts.NAME = file.GetName();
    PutFileFacts(file, facts);
    return facts;
}

using Version = std::tuple<int64_t, uint64_t, uint64_t>; // of a file

Version GetVersion(const CDBAssetRec& facts)
{
    return {facts.SIZE, Milliseconds(facts.FTMODIFIED), Milliseconds(facts.FTCREATED)};
}

// Files that are still the pictures that their records mean, whatever their facts there say.
class CKnownVersions {
public:
    void Note(const IDirEntry& file)
    {
        constexpr size_t Most = 10000;
        const std::lock_guard lock(m_lock);
        if (m_versions.size() >= Most)
            m_versions.clear();
        m_versions[file.GetAssetID(LoadMode::Loaded)] = GetVersion(GetFacts(file));
    }
    [[nodiscard]] bool Has(const IDirEntry& file) const
    {
        const std::lock_guard lock(m_lock);
        const auto known = m_versions.find(file.GetAssetID(LoadMode::Loaded));
        return known != m_versions.end() && known->second == GetVersion(GetFacts(file));
    }

private:
    mutable std::mutex m_lock;
    std::map<int64_t, Version> m_versions; // by their records
};
CKnownVersions s_recognised; // others have altered them: each further word about them would look through their folder
CKnownVersions s_written;    // by us: a scan that had read them before may store what they were, until it looks again

// Pictures that others have copied before they moved them: whoever meets the copy first gives it the record, and the
// picture itself may be anywhere.
struct Copied {
    int64_t assetID = 0;
    QByteArray words; // as in `TrashNotes`: people may give the copy other stars, or delete it
};
std::mutex s_copiedLock;
std::map<Version, Copied> s_copied;

Copied FindCopied(const CDBAssetRec& facts)
{
    const std::lock_guard lock(s_copiedLock);
    const auto copied = s_copied.find(GetVersion(facts));
    return copied == s_copied.end() ? Copied() : copied->second;
}

void KeepWordsOfCopied(const CDBAssetRec& before, const DirEntryRefCountPtr& copy)
{
    const QByteArray words = TrashNotes(copy).GetOnly().value_or(QByteArray());
    const std::lock_guard lock(s_copiedLock);
    if (const auto copied = s_copied.find(GetVersion(before)); copied != s_copied.end())
        copied->second.words = words;
}

bool IsPictureName(const QString& name)
{
    return GetFormatFlags(name) != 0;
}

// The record as it was read, with its FOLDER_ID.
CatalogResult Move(CDBAssetRec record, const IDirEntry& entry)
{
    const int64_t folderID = entry.GetFolderID(true);
    if (std::exchange(record.FOLDER_ID, folderID) != folderID) {
        record.SORT_ORDER = -1; // was its place among others
        record.ChangedFields |= AssetField::SORT_ORDER;
    }
    record.NAME = entry.GetName();
    record.FILE_TP_ID = entry.GetFileTypeID();
    PutFileFacts(entry, record);
    return entry.GetDataManager()->GetDatabase()->Insist(Request::MoveAsset, record);
}

bool HasSameContents(const CDBAssetRec& one, const CDBAssetRec& other)
{
    return one.SIZE == other.SIZE && SameTimeInMilliseconds(one.FTMODIFIED, other.FTMODIFIED);
}

// Another record means what the file is now.
bool IsKnownFromElsewhere(const IDirEntry& file)
{
    const CDBAssetRec now = GetFacts(file);
    std::vector<std::vector<CDBAssetRec>> alike;
    return file.GetDataManager()->GetDatabase()->Insist(Request::FindAssetsLike, std::vector{now}, alike) == Done
        && std::ranges::any_of(alike[0], [&](const CDBAssetRec& other) {
               return other.ASSET_ID != file.GetAssetID(LoadMode::Loaded) && HasSameContents(other, now);
           });
}

// Some editors keep the old file under a new name, and write the new one under the old name. The record is that of the
// old one.
bool IsNewVersion(const IDirEntry& file, const CDBAssetRec& record, const QString& kept)
{
    if (!kept.contains(orv::ReplaceFileExtension(file.GetName(), {})))
        return false;
    const auto summary = ReadPictureSummary(file.GetPath());
    if (!summary)
        return false;
    if (summary->dateTaken == orv::FileTime::None || IsFileTimeEmpty(record.EXIFDATE))
        return IsNameOfSave(kept, file.GetName());
    if (!SameTimeInMilliseconds(summary->dateTaken, record.EXIFDATE))
        return false;
    return !IsKnownFromElsewhere(file); // of one second there may be several
}

// People correct dates, which leaves the parts of the second, and editors cut pictures: then these are smaller, and
// still of the same camera. Those of a burst have other parts, and look alike.
bool IsAnotherPicture(const IDirEntry& file, int64_t assetID, Others others, const std::stop_token& quit)
{
    CDBAssetRec record;
    constexpr AssetField::Mask fields = AssetField::EXIFDATE | AssetField::WIDTH | AssetField::HEIGHT;
    const auto summary = ReadPictureSummary(file.GetPath());
    if (!summary || summary->dateTaken == orv::FileTime::None
        || file.GetDataManager()->GetDatabase()->Insist(Request::GetAssetInfo, assetID, fields, CDBIDVector(), record)
            != Done
        || IsFileTimeEmpty(record.EXIFDATE))
        return false;
    const bool isSameSecond = SameTimeInMilliseconds(summary->dateTaken, record.EXIFDATE);
    if (others == Others::WereGone && !isSameSecond)
        return true;
    const auto now = ReadFileMetadata(file.GetPath(), 1U << orv::kExif);
    const QString partsOfSecond = now ? (*now)->GetExif().GetText(ExifTag::SubSecTimeOriginal) : QString();
    if (const std::optional<bool> isSameShot = IsSameShot(file, partsOfSecond))
        return !*isSameShot;
    if (isSameSecond)
        return false;
    QString model;
    if (MetadataValue value; file.GetMetadata(MDSF_EXIF_MODEL, value, LoadMode::CatalogAgain))
        value.GetText(model);
    const auto image = orv::OpenImageShared(file.GetPath());
    const bool isSmaller
        = int64_t(image->GetNativeWidth()) * image->GetNativeHeight() < int64_t(record.WIDTH) * record.HEIGHT;
    return !(isSmaller && model.trimmed() == summary->cameraModel) && LooksDifferent(file, file, quit);
}

// The record's file has become `file`, and another one has taken its name.
bool IsSucceeded(const CDBAssetRec& record, const IDirEntry& successor, const IDirEntry& file)
{
    if (!successor.Exists(true) || !(file.IsImage() || file.IsMedia()))
        return false;
    const CDBAssetRec moved = GetFacts(file), now = GetFacts(successor);
    if (!HasSameContents(record, moved) || !SameTimeInMilliseconds(record.FTCREATED, moved.FTCREATED)
        || HasItsPicture(successor)) // by its own time of change: the record's may have been rounded to that of `file`
        return false;
    if (!SameTimeInMilliseconds(record.FTCREATED, now.FTCREATED))
        return true;
    // Born in one moment, or the disk doesn't tell when: this one may be a copy that was made before the picture was
    // changed.
    return IsKnownFromElsewhere(successor) || IsAnotherPicture(successor, record.ASSET_ID, Others::MayBeThese, {});
}

// Others have moved the record's file, and copied it back.
bool HasCopyInItsPlace(const CDBAssetRec& record, const IDirEntry& place, const CDBAssetRec& facts)
{
    const CDBAssetRec there = place.Exists(true) ? GetFacts(place) : CDBAssetRec();
    return HasSameContents(record, facts) && HasSameContents(record, there)
        && SameTimeInMilliseconds(record.FTCREATED, facts.FTCREATED) && !IsFileTimeEmpty(there.FTCREATED)
        && !SameTimeInMilliseconds(there.FTCREATED, record.FTCREATED);
}

bool IsDescribed(const CDBAssetRec& record)
{
    return record.RATING > 0 || !record.LABEL.isEmpty() || record.InCategory || record.InCollection
        || record.HasKeywords;
}

// People have said something about the file, or the catalog doesn't tell.
bool HasWords(const IDirEntry& file)
{
    using namespace AssetField;
    constexpr Mask fields = ORVDBUPOFF | TAGGED | FACEEBDPD | RATING | LABEL | Memberships;
    CDBAssetRec record;
    return file.GetDataManager()->GetDatabase()->Insist(
               Request::GetAssetInfo, file.GetAssetID(LoadMode::Loaded), fields, CDBIDVector(), record)
        != Done
        || HoldsWork(record) || record.FACEEBDPD == TriState::Yes || IsDescribed(record);
}

// The record that has the file's name is about another file. It waits as an orphan: that one may turn up, too. So does
// its original, under `itsOriginal`, as soon as the one that comes has really come. What was said is forgotten only if
// it is also written in its file, and nobody can have overwritten that.
enum class IfWritten { Goes, Waits };
bool MakeRoomAt(
    const IDirEntry& file, QString& itsOriginal, int64_t comingID = 0, IfWritten ifWritten = IfWritten::Goes)
{
    const CDatabaseAccess& database = *file.GetDataManager()->GetDatabase();
    int64_t id = 0;
    if (const CatalogResult found = database.Insist(Request::GetAssetID, file.GetFolderID(true), file.GetName(), id);
        found != Done)
        return found == NotFound;
    if (id == comingID)
        return true; // its folder has just moved, with all its records
    CDBAssetRec record;
    constexpr AssetField::Mask fields = AssetField::FOLDER_ID | AssetField::ORVDBUPOFF | AssetField::TAGGED
        | AssetField::FACEEBDPD | AssetField::RATING | AssetField::LABEL | AssetField::Memberships | AssetField::SIZE
        | AssetField::FTMODIFIED | AssetField::FTCREATED;
    if (database.Insist(Request::GetAssetInfo, id, fields, CDBIDVector(), record) != Done)
        return false;
    // Others may be exchanging names: without its record, that file would seem new, and beside the sidecar of another
    // one it would get what people said of that.
    const CDBAssetRec now = GetFacts(file);
    constexpr uint64_t stepOfSticks = 2000; // ms, rounded down
    const bool wasBeingCopied = !IsFileTimeEmpty(now.FTCREATED)
        && SameTimeInMilliseconds(record.FTCREATED, now.FTCREATED)
        && Milliseconds(record.FTMODIFIED) + stepOfSticks > Milliseconds(record.FTCREATED); // it gets its old date last
    const bool isOfOther = comingID != 0 && record.SIZE > 0 && !wasBeingCopied && !HasSameContents(record, now);
    const QString path = file.GetPath(), original = GetOriginalPathOf(path);
    const bool hasOriginal = orv::FileExists(original) && !IsSurelyOriginalOf(original, path);
    const bool isKnownElsewhere = !isOfOther && !HoldsWork(record) && record.FACEEBDPD != TriState::Yes
        && !(IsDescribed(record) && ifWritten == IfWritten::Waits)
        && ReadSidecar(path).isEmpty(); // which may have stayed with the name, and not with the picture
    if (isKnownElsewhere && !hasOriginal)
        return database.Insist(Request::ReplaceAsset, comingID, id) == Done;
    record.NAME = GetWaitingName(file.GetName(), id);
    record.FILE_TP_ID = file.GetFileTypeID();
    if (database.Insist(Request::MoveAsset, record) != Done)
        return false;
    if (hasOriginal)
        itsOriginal = orv::PathCombine(orv::GetParentPath(path), record.NAME);
    return true;
}

bool CopyRecordTo(const DirEntryRefCountPtr& copy, int64_t assetID)
{
    CDataManager& dataManager = *copy->GetDataManager();
    const CDatabaseAccess* const database = dataManager.GetDatabase();
    CDBAssetRec record;
    bool faceThumbnailMissing = false;
    const auto add = [&] {
        return database->Insist(
            Request::CopyAsset, assetID, copy->GetFolderID(true), copy->GetName(), true, record, faceThumbnailMissing);
    };
    CatalogResult result = add();
    if (result == NoSuchRecord) { // another program has taken its folder out of the catalog
        copy->GetParent()->GetFolder()->ForgetRecord();
        result = add();
    }
    if (result == Done) {
        if (const CDBAssetRec facts = GetFacts(*copy); !IsFileTimeEmpty(facts.FTCREATED)) {
            record.FTCREATED = facts.FTCREATED; // by this it is known again when others rename it before a scan
            record.ChangedFields = AssetField::FTCREATED;
            static_cast<void>(database->Insist(Request::EditAsset, record)); // else that scan does it
        }
        copy->MergeRecord(record);
    } else if (result == AlreadyExists) {
        if (const int64_t ownID = copy->GetAssetID(LoadMode::CatalogAgain))
            result = database->Insist(Request::CompleteAsset, ownID, assetID);
    } else if (record.ASSET_ID != 0) { // only a part, for which no scan would look into the file
        static_cast<void>(database->Insist(Request::DeleteAsset, record.ASSET_ID));
        copy->ForgetRecord();
    }
    if (const auto faceWork = faceThumbnailMissing ? dataManager.GetFaceWork() : nullptr)
        faceWork->MakeThumbnails(copy);
    if (result != Done)
        qWarning("a copy didn't get what the catalog knows of its picture");
    return result == Done;
}

// A larger disk may have taken the place of one that isn't connected any more. That one may come back, so both keep
// what was said about the picture.
Restored CopyFromAbsentDisk(
    const DirEntryRefCountPtr& file, const CDBAssetRec& facts, const std::vector<CDBAssetRec>& alike)
{
    for (const CDBAssetRec& record : alike)
        if (GetFileName(record) == facts.NAME && HasSameContents(record, facts)
            && (HoldsWork(record) || record.FACEEBDPD == TriState::Yes)) // no search finds drawn faces again
            if (const DirEntryRefCountPtr old = GetEntry(*file->GetDataManager(), record);
                old && old->IsOnUnmountedVolume())
                return CopyRecordTo(file, record.ASSET_ID) ? Restored::Done : Restored::Refused;
    return Restored::Nothing;
}

// The sidecar that lies beside it may be that of the picture that had the name, and its own one may have stayed at
// `oldPath`. So what people said waits to be written again, also that nobody is there, and nothing is taken from there.
void DistrustSidecar(const DirEntryRefCountPtr& file, int64_t assetID, const QString& oldPath)
{
    CDatabaseAccess& database = *file->GetDataManager()->GetDatabase();
    std::vector<CDBFaceRec> faces;
    if ((ReadSidecar(file->GetPath()).isEmpty() && ReadSidecar(oldPath).isEmpty())
        || database.Insist(Request::GetAssetFaceList, assetID, faces) != Done)
        return;
    CDBAssetRec waiting{.ORVDBUPOFF = TriState::Yes, .ChangedFields = AssetField::ORVDBUPOFF};
    const auto ofFile = ReadFileMetadata(file->GetPath(), 1U << orv::kXmp);
    if (!faces.empty() || (ofFile && (*ofFile)->GetOwn().FindItem(OwnKey::Regions))) {
        waiting.FACEEBDPD = TriState::Yes;
        waiting.ChangedFields |= AssetField::FACEEBDPD;
    }
    if (database.ChangeAssets(CDBIDVector{assetID}, waiting))
        EndWaitingIfWritten(file);
}

// Nobody has said anything about the file, and it had its name for a moment only.
bool IsForgotten(CDataManager& dataManager, const CDBAssetRec& record)
{
    if (HoldsWork(record) || record.FACEEBDPD == TriState::Yes)
        return false;
    const DirEntryRefCountPtr entry = GetEntry(dataManager, record);
    if (entry && IsLost(*entry) && dataManager.GetDatabase()->Insist(Request::ReplaceAsset, 0, record.ASSET_ID) == Done)
        entry->ForgetRecord();
    return true;
}

// Uncompressed pictures of a series have one size, and several may have been made in one moment. When others have
// renamed one, it may be that of each record whose file is gone or has been altered since, and only the thumbnails in
// the catalog tell which. Of these records the likeliest stays, with those of its copies; none when nothing tells.
void KeepLikeliest(const IDirEntry& file, const CDBAssetRec& facts, std::vector<CDBAssetRec>& alike)
{
    constexpr int unlike = std::numeric_limits<int>::max();
    CDataManager& dataManager = *file.GetDataManager();
    std::map<int64_t, std::pair<int, bool>> rivals; // how different they look, and whether their files are still there
    for (const CDBAssetRec& record : alike)
        if (record.NAME != facts.NAME && SameTimeInMilliseconds(record.FTCREATED, facts.FTCREATED))
            if (const DirEntryRefCountPtr old = GetEntry(dataManager, record); old)
                if (const bool isThere = old->Exists(true);
                    isThere ? !HasSameContents(record, GetFacts(*old)) : IsLost(*old))
                    rivals[record.ASSET_ID] = {unlike, isThere};
    if (rivals.size() < 2)
        return;
    const QImage now = QImage::fromData(
        MakeStoredThumbnail(file, *orv::OpenImageShared(file.GetPath()), ThumbnailKind::Good, {}).bytes);
    for (auto& [assetID, rival] : rivals)
        if (CDBThumbnailRec stored;
            !now.isNull() && dataManager.GetDatabase()->Insist(Request::GetThumbnailInfo, 1, assetID, stored) == Done)
            if (const QImage before = QImage::fromData(stored.THUMBNAIL); !before.isNull())
                rival.first = orv::SumDifferences(before, now, {128, 128}); // those of a burst are almost the same
    auto likes = rivals | std::views::values;
    const bool looksTell = std::ranges::min(likes).first == 0 // whatever those look like that have no thumbnail yet
        || std::ranges::none_of(likes, [](const auto& rival) { return rival.first == unlike; });
    if (!looksTell)
        for (auto& [difference, isThere] : likes)
            difference = unlike;
    const auto best = std::ranges::min(likes);
    std::set<QString> names; // copies have one
    for (const CDBAssetRec& record : alike)
        if (const auto rival = rivals.find(record.ASSET_ID); rival != rivals.end() && rival->second == best)
            names.insert(record.NAME);
    const bool isClear = looksTell || names.size() == 1;
    std::erase_if(alike, [&](const CDBAssetRec& record) {
        const auto rival = rivals.find(record.ASSET_ID);
        return rival != rivals.end() && (!isClear || rival->second != best);
    });
}

// Refused: one of them is its own or that of its new version, but the catalog doesn't let go of the old place or has no
// room for a copy. What lies at the old place is then refused, too: its facts in that record would hide whose it is.
Restored AdoptRecord(const DirEntryRefCountPtr& file, CDirRefTable& refused)
{
    static std::mutex s_lock; // a row of renamed files may be in the hands of several threads
    const std::lock_guard lock(s_lock);
    CDataManager& dataManager = *file->GetDataManager();
    const CDBAssetRec facts = GetFacts(*file);
    std::vector<std::vector<CDBAssetRec>> alike;
    if (const CatalogResult found
        = dataManager.GetDatabase()->Insist(Request::FindAssetsLike, std::vector{facts}, alike);
        found != Done)
        return IsBusy(found) ? Restored::Refused : Restored::Nothing;
    LeaveOutSilent(dataManager, alike[0]);
    const auto isItsOwn = [&, folderID = file->GetFolderID(false)](const CDBAssetRec& record) {
        return record.FOLDER_ID == folderID && record.NAME == facts.NAME && HasSameContents(record, facts)
            && SameTimeInMilliseconds(record.FTCREATED, facts.FTCREATED);
    };
    if (std::ranges::any_of(alike[0], isItsOwn)) // from another thread, since this one looked
        return Restored::Nothing;
    const bool hasRecord = file->GetAssetID(LoadMode::Loaded) != 0;
    const bool hasWhole = hasRecord && !HasHalfRecord(*file);
    const bool isKnown = hasRecord || FindRenamed(file->GetPath()) != 0;
    const auto isInterim = [&](const CDBAssetRec& record) { // an editor has written it beside the picture
        return !IsPictureName(record.NAME) || (isKnown && IsNameOfSave(record.NAME, facts.NAME));
    };
    // A picture that gets the name of none is what an editor puts aside, or on its way to another name: its record
    // waits.
    std::erase_if(alike[0], [&](const CDBAssetRec& record) {
        return IsPictureName(facts.NAME) ? isInterim(record) && IsForgotten(dataManager, record)
                                         : IsPictureName(record.NAME);
    });
    KeepLikeliest(*file, facts, alike[0]);
    const auto agreement = [&](const CDBAssetRec& record) {
        return std::tuple(
            record.NAME == facts.NAME, SameTimeInMilliseconds(record.FTCREATED, facts.FTCREATED), HoldsWork(record));
    };
    std::ranges::stable_sort(alike[0], std::greater(), agreement);
    CDirRefTable waiting;
    for (const CDBAssetRec& record : alike[0]) {
        const DirEntryRefCountPtr old = GetEntry(dataManager, record);
        // The path is the same, but the disk isn't: it was mounted where the folder had been, with copies of its files.
        const bool isCovered = old == file && record.FOLDER_ID != file->GetFolderID(true);
        if (!old || (old == file && !isCovered) || (hasRecord && !HasSameContents(record, facts)))
            continue;
        // The disk was away for a while, and is back. That may just have unloaded the file's own record.
        if (isCovered && file->GetAssetID(LoadMode::Catalog) != 0 && !HasHalfRecord(*file) && HasWords(*file))
            continue;
        // Many disks have one time of birth for all files whose cameras wrote none, and one size for all RAW files.
        if (GetFileName(record) != facts.NAME && !HasSameContents(record, facts)
            && IsAnotherPicture(*file, record.ASSET_ID, Others::WereGone, {}))
            continue;
        CDirRefTable place({old});
        const CScanPause::CStep step(place);
        if (!step) // we are just moving it: it only looks lost, and its record follows it
            continue;
        const CPictureTurn::CMoment moment(old);
        // Or writing into it: files of one size and moment would pass for what it was. Others may have moved it all the
        // same, and put the next picture there.
        if (!isCovered && !moment && !IsLost(*old) && !IsAnotherPicture(*old, record.ASSET_ID, Others::MayBeThese, {}))
            continue;
        const bool isSucceeded = !isCovered && IsSucceeded(record, *old, *file);
        if (isSucceeded ? IsNewVersion(*old, record, facts.NAME) : HasCopyInItsPlace(record, *old, facts)) {
            if (hasWhole) // both have what was said
                continue;
            if (CopyRecordTo(file, record.ASSET_ID))
                return Restored::Done;
            refused.Add(old);
            return Restored::Refused;
        }
        QString itsOriginal;
        if (!isCovered && !isSucceeded && !IsLost(*old))
            continue;
        if (MakeRoomAt(*file, itsOriginal, record.ASSET_ID) && MoveRecord(record.ASSET_ID, *file)) {
            if (!itsOriginal.isEmpty())
                FollowPicture(file->GetPath(), itsOriginal);
            if (!isCovered) {
                FollowPicture(old->GetPath(), file->GetPath(),
                    record.IMGEDITED == TriState::Yes || record.DEVELOPED == TriState::Yes);
                NoteRename(old->GetPath(), file->GetPath(), record.ASSET_ID);
            }
            old->ForgetRecord();
            if (hasRecord)
                file->ForgetRecord();
            const QString madeRoom = u'~' + QString::number(record.ASSET_ID), oldPath = old->GetPath().remove(madeRoom);
            const auto haveSidecarsStayed
                = [&] { return !ReadSidecar(oldPath).isEmpty() && !ReadSidecar(file->GetPath()).isEmpty(); };
            if (orv::FileExists(old->GetPath()) || record.NAME.contains(madeRoom) || haveSidecarsStayed())
                DistrustSidecar(file, record.ASSET_ID, oldPath);
            if (!SameTimeInMilliseconds(record.FTCREATED, facts.FTCREATED))
                KeepWordsOfCopied(record, file);
            return Restored::Done;
        }
        CDBAssetRec now; // somebody may just be writing into it, or have joined it with another one
        if (dataManager.GetDatabase()->Insist(
                Request::GetAssetInfo, record.ASSET_ID, AssetField::NAME, CDBIDVector(), now)
            != NotFound)
            waiting.Add(old);
    }
    refused.AppendTable(waiting);
    return !waiting.IsEmpty() ? Restored::Refused
        : hasWhole            ? Restored::Nothing
                              : CopyFromAbsentDisk(file, facts, alike[0]);
}

Restored RestoreFromTrash(const DirEntryRefCountPtr& file)
{
    if (!TrashNotes::AreKeptFor(*file))
        return Restored::Nothing;
    // Two windows may show its folder, and the indexer may read it.
    const CAdditionLock turn(*file->GetDataManager()->GetDatabase());
    if (!TrashNotes::AreKeptFor(*file))
        return Restored::Done; // by another thread or program meanwhile
    if (file->GetAssetID(LoadMode::CatalogAgain) != 0 && !HasHalfRecord(*file)) {
        QString itsOriginal; // it came back over the picture that had replaced it
        if (!MakeRoomAt(*file, itsOriginal))
            return Restored::Refused;
        if (!itsOriginal.isEmpty())
            FollowPicture(file->GetPath(), itsOriginal);
    }
    return TrashNotes::Restore(file);
}

void CopyRelated(const QString& from, const QString& to)
{
    for (const RelatedPath& related : FindRelatedPaths(from))
        if (const QString target = GetRelatedNewPath(related, from, to); !related.isShared && !target.isEmpty()
            && !orv::FileExists(target)
            && !(orv::CreateFolders(orv::GetParentPath(target)) && orv::CopyFile(related.path, target)))
            qWarning("a picture didn't get %s", qUtf8Printable(related.path));
}

// An editor had put the old file aside, and we had followed it before the new one came.
Restored TakeFromRenamed(const DirEntryRefCountPtr& file)
{
    const int64_t assetID = FindRenamed(file->GetPath());
    if (assetID == 0)
        return Restored::Nothing;
    static std::mutex s_lock;
    const std::lock_guard lock(s_lock);
    CDataManager& dataManager = *file->GetDataManager();
    const CDatabaseAccess& database = *dataManager.GetDatabase();
    CDBAssetRec record, own;
    constexpr AssetField::Mask fields = AssetField::FOLDER_ID | AssetField::NAME | AssetField::EXIFDATE
        | AssetField::ORVDBUPOFF | AssetField::TAGGED | AssetField::FACEEBDPD;
    const bool hasWhole = file->GetAssetID(LoadMode::CatalogAgain) != 0 && !HasHalfRecord(*file);
    const int64_t ownID = hasWhole ? file->GetAssetID(LoadMode::Loaded) : 0; // half a one is completed
    for (const auto& [id, into] : {std::pair(assetID, &record), {ownID, &own}})
        if (const CatalogResult read
            = id == 0 ? Done : database.Insist(Request::GetAssetInfo, id, fields, CDBIDVector(), *into);
            read != Done)
            return read == NotFound ? Restored::Nothing : Restored::Refused;
    const DirEntryRefCountPtr kept
        = dataManager.GetEntryFactory().GetChildEntry(dataManager.GetEntryForFolderId(record.FOLDER_ID), record.NAME);
    if (HoldsWork(own) || own.FACEEBDPD == TriState::Yes) {
        ForgetRename(file->GetPath()); // people have spoken about the new one
        return Restored::Nothing;
    }
    if (!kept || kept == file || !IsNewVersion(*file, record, record.NAME))
        return Restored::Nothing; // it may be half written
    if (const CatalogResult gone = ownID == 0 ? Done : database.Insist(Request::ReplaceAsset, 0, ownID); gone != Done)
        return gone == InUse ? Restored::Nothing : Restored::Refused;
    file->ForgetRecord();
    const QString from = kept->GetPath(), to = file->GetPath();
    if (IsLost(*kept)) { // deleted as soon as the new one was whole
        if (!MoveRecord(assetID, *file))
            return Restored::Refused;
        kept->ForgetRecord();
        FollowPicture(from, to);
    } else {
        if (!CopyRecordTo(file, assetID))
            return Restored::Refused;
        CopyRelated(from, to);
    }
    ForgetRename(to);
    return Restored::Done;
}

// Its record has gone to a copy of it.
Restored TakeFromCopy(const DirEntryRefCountPtr& file)
{
    const bool hasWhole = file->GetAssetID(LoadMode::Loaded) != 0 && !HasHalfRecord(*file);
    const auto [assetID, words] = hasWhole ? Copied() : FindCopied(GetFacts(*file));
    if (assetID == 0)
        return Restored::Nothing;
    CDBAssetRec record;
    const bool isThere = file->GetDataManager()->GetDatabase()->Insist(Request::GetAssetInfo, assetID,
                             AssetField::NAME | AssetField::FolderPath, CDBIDVector(), record)
        == Done;
    const Restored restored = !words.isEmpty() ? TrashNotes::Restore(file, words)
        : !isThere                             ? Restored::Nothing
        : CopyRecordTo(file, assetID)          ? Restored::Done
                                               : Restored::Refused;
    if (const DirEntryRefCountPtr copy = isThere ? GetEntry(*file->GetDataManager(), record) : DirEntryRefCountPtr();
        copy && restored == Restored::Done)
        CopyRelated(copy->GetPath(), file->GetPath());
    return restored;
}

// Of files that were copied together, several may be born in one millisecond: those that stayed are still themselves.
bool HasOwnRecord(const IDirEntry& file)
{
    CDBAssetRec record;
    constexpr AssetField::Mask facts = AssetField::SIZE | AssetField::FTMODIFIED | AssetField::FTCREATED;
    const int64_t assetID = file.GetAssetID(LoadMode::Loaded);
    const CatalogResult read = assetID == 0
        ? NotFound
        : file.GetDataManager()->GetDatabase()->Insist(Request::GetAssetInfo, assetID, facts, CDBIDVector(), record);
    return read == Done && HasSameContents(record, GetFacts(file))
        && SameTimeInMilliseconds(record.FTCREATED, file.GetCreatedTime(LoadMode::Loaded));
}

bool SetApart(const DirEntryRefCountPtr& file, int64_t fromID)
{
    QString itsOriginal;
    if (file->GetAssetID(LoadMode::CatalogAgain) != fromID || !MakeRoomAt(*file, itsOriginal, 0, IfWritten::Waits))
        return false;
    if (!itsOriginal.isEmpty())
        FollowPicture(file->GetPath(), itsOriginal);
    file->ForgetRecord();
    return true;
}

// Another picture got its name, its file didn't turn up, and nobody had said anything: others delete the last of a row
// again and again when they give new names to all.
bool WaitsForNothing(const IDirEntry& entry, const CDBAssetRec& record)
{
    const QString path = entry.GetPath(), name = GetFileName(record);
    return record.NAME != name && !HoldsWork(record) && record.FACEEBDPD != TriState::Yes && !IsDescribed(record)
        && ReadSidecar(orv::PathCombine(orv::GetParentPath(path), name)).isEmpty()
        && !orv::FileExists(GetOriginalPathOf(path));
}

bool MoveToCopy(CDataManager& dataManager, const CDBAssetRec& lost)
{
    std::vector<std::vector<CDBAssetRec>> alike;
    CDBAssetRec facts = lost;
    facts.EXIFDATE = orv::FileTime::None; // not its edited versions
    if (!HoldsWork(lost)
        || dataManager.GetDatabase()->Insist(Request::FindAssetsLike, std::vector{facts}, alike) != Done)
        return false;
    LeaveOutSilent(dataManager, alike[0]);
    for (const CDBAssetRec& other : alike[0]) {
        const DirEntryRefCountPtr copy = GetEntry(dataManager, other);
        // Pictures of two cards may have one name and size, and disks round the time of change.
        const bool isAnother = !IsFileTimeEmpty(lost.EXIFDATE) && !IsFileTimeEmpty(other.EXIFDATE)
            && !SameTimeInMilliseconds(lost.EXIFDATE, other.EXIFDATE);
        if (other.ASSET_ID == lost.ASSET_ID || other.NAME != GetFileName(lost) || isAnother || !copy
            || !copy->Exists(true))
            continue;
        // Others moved the file itself, and somebody spoke about it while our work in its old folder held its record.
        // The record of a copy may have the birth of the original.
        const bool isSameFile = !IsFileTimeEmpty(lost.FTCREATED)
            && SameTimeInMilliseconds(lost.FTCREATED, GetFacts(*copy).FTCREATED) && HasSameContents(lost, other);
        if (HoldsWork(other) && !isSameFile)
            continue;
        const bool moved = HoldsWork(other)
            ? dataManager.GetDatabase()->Insist(Request::ReplaceAsset, other.ASSET_ID, lost.ASSET_ID) == Done
            : MoveRecord(lost.ASSET_ID, *copy);
        if (const DirEntryRefCountPtr old = moved ? GetEntry(dataManager, lost) : DirEntryRefCountPtr())
            FollowPicture(old->GetPath(), copy->GetPath());
        copy->ForgetRecord();
        copy->GetAssetID(LoadMode::Catalog);
        return moved;
    }
    return false;
}

} // namespace

bool IsLost(const IDirEntry& entry)
{
    if (entry.IsOnUnmountedVolume())
        return false;
    const auto info = orv::GetFileInfo(entry.GetPath());
    return !info && (info.error().code == ENOENT || info.error().code == ENOTDIR);
}

bool HasHalfRecord(const IDirEntry& file)
{
    CDBAssetRec record;
    const CatalogResult read = file.GetDataManager()->GetDatabase()->Insist(Request::GetAssetInfo,
        file.GetAssetID(LoadMode::Loaded), AssetField::SIZE | AssetField::FTMODIFIED, CDBIDVector(), record);
    return read == Done && record.SIZE == 0 && IsFileTimeEmpty(record.FTMODIFIED);
}

std::optional<bool> IsSameShot(const IDirEntry& known, const QString& partsOfSecond)
{
    QString before;
    if (MetadataValue value; known.GetMetadata(MDSF_EXIF_SUBSECTIMEORIGINAL, value, LoadMode::CatalogAgain))
        value.GetText(before);
    const QString was = before.trimmed(), is = partsOfSecond.trimmed();
    static const QRegularExpression s_zeros(u"^0*|0*$"_s);
    const QString one = QString(was).remove(s_zeros), other = QString(is).remove(s_zeros);
    if (one.isEmpty() || other.isEmpty()) // some cameras only write 0
        return {};
    constexpr qsizetype DigitsToMillisecond = 3; // no burst is faster, and editors write 332000 for 332084
    if (was.size() == is.size())                 // in a burst, 50 is followed by 55
        return was.left(DigitsToMillisecond) == is.left(DigitsToMillisecond);
    return one.startsWith(other) || other.startsWith(one); // editors write fewer digits
}

bool LooksDifferent(const IDirEntry& known, const IDirEntry& file, const std::stop_token& quit)
{
    constexpr double Alike = 0.8; // so is one of 100 pairs of photographs
    orv::CDIBPtr stored;
    if (!known.GetCatalogThumbnail(stored))
        return false;
    const QImage before = orv::ToQImage(stored), now = MakeThumbnail(file, before.size(), quit);
    if (before.isNull() || now.isNull())
        return false;
    const orv::GreyPattern pattern(before);
    const QImage grey = orv::ToGrey(now);
    const auto isAlike = [&](int quarters) {
        const orv::GreyPattern other(grey.transformed(QTransform().rotate(90 * quarters)), {});
        return std::max(pattern.spread, other.spread) < orv::GreyPattern::LeastSpread
            || Compare(pattern, other) >= Alike;
    };
    return std::ranges::none_of(std::array{0, 1, 2, 3}, isAlike);
}

bool IsAsCataloged(const IDirEntry& entry)
{
    const CDatabaseAccess* const database = entry.GetDataManager()->GetDatabase();
    const int64_t assetID = database ? entry.GetAssetID(LoadMode::Catalog) : 0;
    CDBAssetRec record;
    return assetID == 0 || !entry.Exists(true)
        || (database->Insist(
                Request::GetAssetInfo, assetID, AssetField::SIZE | AssetField::FTMODIFIED, CDBIDVector(), record)
                == Done
            && HasSameContents(record, GetFacts(entry)));
}

bool HasItsPicture(const IDirEntry& entry)
{
    return IsAsCataloged(entry) || s_written.Has(entry); // in this order: the first looks at the file again
}

void NoteWritten(const IDirEntry& entry)
{
    s_written.Note(entry);
}

QString GetKnownPath(CDataManager& dataManager, const QString& path)
{
    const DirEntryRefCountPtr entry = dataManager.GetEntryForPath(path);
    const bool isKnown
        = !entry || entry->GetFolderID(false) == 0 || entry->GetAssetID(LoadMode::Catalog) != 0; // or none is there
    return isKnown ? path : orv::GetSpelledPath(path);
}

void NoteRename(const QString& from, const QString& to, int64_t assetID)
{
    constexpr size_t Most = 10000;
    const std::lock_guard lock(s_renamedLock);
    if (s_renamed.size() >= Most)
        s_renamed.clear();
    s_renamed.erase(to);
    s_renamed[from] = assetID;
}

void NoteCopied(const CDBAssetRec& before)
{
    constexpr size_t Most = 10000;
    if (IsFileTimeEmpty(before.FTCREATED)) // by this the picture is known
        return;
    const std::lock_guard lock(s_copiedLock);
    if (s_copied.size() >= Most)
        s_copied.clear();
    s_copied[GetVersion(before)] = {before.ASSET_ID, {}};
}

bool IsNameOfSave(const QString& name, const QString& ofPicture)
{
    static const QRegularExpression s_added(u"^[\\W_]+(original|orig|old|backup|bak|new|temp|tmp)?[\\W_]*$"_s,
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    const QString stem = orv::ReplaceFileExtension(ofPicture, {}), other = orv::ReplaceFileExtension(name, {});
    return other.startsWith(stem) && s_added.match(other.mid(stem.size())).hasMatch();
}

bool IsSavedOverRenamed(const IDirEntry& file, const QString& to)
{
    const int64_t renamed = FindRenamed(to);
    return renamed != 0 && renamed != file.GetAssetID(LoadMode::Loaded)
        && IsNameOfSave(file.GetName(), orv::GetFileNamePart(to));
}

bool MoveRecord(int64_t assetID, const IDirEntry& entry)
{
    const CDatabaseAccess& database = *entry.GetDataManager()->GetDatabase();
    CatalogResult result = RecordChanged;
    const auto isOutdated
        = [&] { return result == RecordChanged || result == AlreadyExists || result == NoSuchRecord; };
    for (int attempt = 0; attempt < 10 && isOutdated(); ++attempt) {
        if (const DirEntryRefCountPtr folder = result == NoSuchRecord ? entry.GetParent() : DirEntryRefCountPtr())
            folder->GetFolder()->ForgetRecord(); // it has just been replaced by that of a moved folder
        if (int64_t other = 0; result == AlreadyExists
            && database.Insist(Request::GetAssetID, entry.GetFolderID(true), entry.GetName(), other) == Done
            && other != assetID)
            static_cast<void>(database.Insist(Request::ReplaceAsset, assetID, other)); // the next attempt tells
        using namespace AssetField;
        CDBAssetRec record;
        result = database.Insist(
            Request::GetAssetInfo, assetID, FOLDER_ID | SIZE | FTMODIFIED | FTCREATED, CDBIDVector(), record);
        if (result == Done)
            result = Move(record, entry);
        if (result == Done && !SameTimeInMilliseconds(record.FTCREATED, GetFacts(entry).FTCREATED))
            NoteCopied(record);
    }
    return result == Done;
}

RecordCopy CopyRecord(const IDirEntry& source, const DirEntryRefCountPtr& copy)
{
    using namespace AssetField;
    const CDatabaseAccess* const database = copy->GetDataManager()->GetDatabase();
    if (!database || source.IsLink() || copy->IsExcluded())
        return RecordCopy::Nothing;
    const CCatalogAnswers answers;
    const int64_t assetID = source.GetAssetID(LoadMode::Catalog);
    if (assetID == 0)
        return answers.AreComplete() ? RecordCopy::Nothing : RecordCopy::Refused;
    if (CopyRecordTo(copy, assetID))
        return RecordCopy::Done;
    CDBAssetRec record;
    const CatalogResult read
        = database->Insist(Request::GetAssetInfo, assetID, ORVDBUPOFF | TAGGED | FACEEBDPD, CDBIDVector(), record);
    const bool isInFile = read == NotFound || (read == Done && !HoldsWork(record) && record.FACEEBDPD != TriState::Yes);
    const bool hasPart = copy->GetAssetID(LoadMode::CatalogAgain) != 0; // which couldn't be deleted
    return isInFile && !hasPart ? RecordCopy::Nothing : RecordCopy::Refused;
}

CDirRefTable FindBornAt(const CDirRefTable& files, const std::set<uint64_t>& times, const std::stop_token& quit)
{
    if (times.empty() || !LoadFileFacts(files, quit))
        return {};
    CDirRefTable found = files.Filter([&](const IDirEntry& entry) {
        return !entry.IsFolder() && times.contains(Milliseconds(entry.GetCreatedTime(LoadMode::Loaded)));
    });
    if (!found.IsEmpty())
        found.LoadRecords(*found[0]->GetDataManager(), AssetField::NAME);
    return found.Filter([](const IDirEntry& entry) { return !HasOwnRecord(entry); });
}

CDirRefTable AdoptRecords(const CDirRefTable& files, const std::stop_token& quit, CDirRefTable* pRefused)
{
    CDirRefTable adopted, refused;
    if (files.IsEmpty())
        return adopted;
    CDataManager& dataManager = *files[0]->GetDataManager();
    std::vector<CDBAssetRec> facts;
    for (const DirEntryRefCountPtr& file : files)
        facts.push_back(GetFacts(*file));
    std::vector<std::vector<CDBAssetRec>> alike;
    const CDatabaseAccess* const database = dataManager.GetDatabase(); // none while no catalog can be opened
    const CatalogResult found = database ? database->Insist(Request::FindAssetsLike, facts, alike) : NotSupported;
    if (found != Done) {
        if (pRefused && IsBusy(found)) // it may take new records in a moment
            *pRefused = files;
        return adopted;
    }

    for (size_t i = 0; i < facts.size() && !quit.stop_requested(); ++i) {
        const DirEntryRefCountPtr& file = files[static_cast<int>(i)];
        const int64_t ownID = file->IsFolder() ? 0 : file->GetAssetID(LoadMode::Loaded);
        const bool hasOthers
            = std::ranges::any_of(alike[i], [=](const CDBAssetRec& record) { return record.ASSET_ID != ownID; });
        if (file->IsFolder())
            continue;
        Restored restored = RestoreFromTrash(file);
        if (restored == Restored::Nothing && hasOthers)
            restored = AdoptRecord(file, refused);
        if (restored == Restored::Nothing)
            restored = TakeFromRenamed(file);
        if (restored == Restored::Nothing)
            restored = TakeFromCopy(file);
        if (restored == Restored::Done)
            adopted.Add(file);
        else if (restored == Restored::Refused)
            refused.Add(file);
    }
    if (pRefused)
        *pRefused = std::move(refused);
    if (const auto faceWork = adopted.IsEmpty() ? nullptr : dataManager.GetFaceWork())
        faceWork->OnFilesChanged({}, adopted);
    return adopted;
}

CDirRefTable SetApartFromOthers(const CDirRefTable& files, Others others, const std::stop_token& quit)
{
    CDirRefTable apart;
    for (const DirEntryRefCountPtr& file : files) {
        const int64_t assetID = file->GetAssetID(LoadMode::Loaded);
        if (!IsAnotherPicture(*file, assetID, others, quit))
            continue;
        const CScanPause::CStep step(quit, file.Get()); // we may have moved the right one there meanwhile
        if (!step)
            break;
        if (SetApart(file, assetID))
            apart.Add(file);
    }
    return apart;
}

void SetApartFromLost(const DirEntryRefCountPtr& place)
{
    QString itsOriginal;
    if (place->GetAssetID(LoadMode::Catalog) != 0 && MakeRoomAt(*place, itsOriginal) && !itsOriginal.isEmpty()
        && HasOriginalOfAnother(place->GetPath()))
        FollowPicture(place->GetPath(), itsOriginal);
}

// Others have taken its file away, and may have put another one there.
static bool MayHaveGone(const CDBAssetRec& record, const IDirEntry& file)
{
    if (!file.Exists(true))
        return IsLost(file);
    const CDBAssetRec now = GetFacts(file);
    return !HasSameContents(record, now) && !SameTimeInMilliseconds(record.FTCREATED, now.FTCREATED);
}

orv::Result<> KeepWorkOnLost(const DirEntryRefCountPtr& entry)
{
    CDataManager& dataManager = *entry->GetDataManager();
    const CDatabaseAccess* const database = entry->IsLink() ? nullptr : dataManager.GetDatabase();
    if (!database || !(entry->IsFolder() || IsLost(*entry)))
        return {};
    using namespace AssetField;
    constexpr Mask fields = NAME | FolderPath | ORVDBUPOFF | TAGGED | FACEEBDPD | SIZE | FTMODIFIED | FTCREATED;
    const auto refused
        = orv::Failure(orv::Str(215016, "The ratings and keywords of pictures that another").toStdString());
    CollectionClass<CDBAssetRec> records;
    if (const auto folder = entry->GetFolder())
        folder->ForgetRecord(); // another program may have taken it out of the catalog, and in again
    const CCatalogAnswers answers;
    const int64_t folderID = entry->IsFolder() ? entry->GetCatalogFolderID(false) : 0;
    const int64_t assetID = folderID == 0 && answers.AreComplete() ? entry->GetAssetID(LoadMode::Catalog) : 0;
    if (!answers.AreComplete()) // it may know the entry all the same, but none of a stick
        return entry->IsExcluded() ? orv::Result<>() : refused;
    if (folderID != 0) {
        CDBSearchCriteria below{.masks = u""_s, .folderIDs = {folderID}, .resultFields = fields};
        below.flags = SearchFlag::WithSubfolders | SearchFlag::SkipFolders;
        if (database->Insist(Request::GetAssetList, below, records) != Done)
            return refused;
    } else if (assetID != 0) {
        CDBAssetRec own;
        if (const CatalogResult read = database->Insist(Request::GetAssetInfo, assetID, fields, CDBIDVector(), own);
            read != Done)
            return read == NotFound ? orv::Result<>() : refused;
        records.Add(assetID, std::move(own));
    }
    for (const CDBAssetRec& record : records) {
        const DirEntryRefCountPtr file = GetEntry(dataManager, record);
        if (!file || !MayHaveGone(record, *file))
            continue;
        const bool losesSidecar
            = !ReadSidecar(file->GetPath()).isEmpty(); // others left it, and it goes with the folder
        if (!HoldsWork(record) && record.FACEEBDPD != TriState::Yes && !losesSidecar)
            continue;
        if (file->Exists() && !IsAnotherPicture(*file, record.ASSET_ID, Others::MayBeThese, {})) // may decode it: last
            continue;
        CDBAssetRec waiting;
        const CatalogResult read
            = database->Insist(Request::GetAssetInfo, record.ASSET_ID, FOLDER_ID, CDBIDVector(), waiting);
        if (read == NotFound) // another program has joined it with that of a copy
            continue;
        if (read != Done)
            return refused;
        waiting.FOLDER_ID = dataManager.GetEntryForPlace(record.FolderRootID, {})->GetCatalogFolderID(true);
        waiting.NAME = GetWaitingName(GetFileName(record), record.ASSET_ID);
        waiting.ISREMOTE = TriState::Yes;
        waiting.ChangedFields |= ISREMOTE;
        if (losesSidecar) {
            waiting.ORVDBUPOFF = TriState::Yes;
            waiting.ChangedFields |= ORVDBUPOFF;
        }
        waiting.FILE_TP_ID = file->GetFileTypeID();
        if (database->Insist(Request::MoveAsset, waiting) != Done)
            return refused;
        file->ForgetRecord();
    }
    return {};
}

bool SetApartBeforeScan(const CDirRefTable& files)
{
    CDirRefTable altered
        = files.Filter([](const IDirEntry& file) { return !HasItsPicture(file) && !s_recognised.Has(file); });
    const CScanPause::CStep step(altered);
    if (!step) // those that we are just moving are told apart by the scan
        return true;
    CDirRefTable folders;
    std::set<uint64_t> replaced;
    for (const DirEntryRefCountPtr& file : altered) {
        CDBAssetRec record;
        const CatalogResult read = file->GetDataManager()->GetDatabase()->Insist(
            Request::GetAssetInfo, file->GetAssetID(LoadMode::Loaded), AssetField::FTCREATED, CDBIDVector(), record);
        if (read != Done && read != NotFound)
            return false;
        if (read == NotFound || SameTimeInMilliseconds(record.FTCREATED, file->GetCreatedTime(LoadMode::Loaded)))
            continue;
        replaced.insert(Milliseconds(record.FTCREATED));
        folders.MergeNew(CDirRefTable({file->GetParent()}));
    }
    for (const DirEntryRefCountPtr& folder : folders)
        if (CDirRefTable others; CBrowseAndScanManager::BrowseEntry(folder, others, false))
            AdoptRecords(FindBornAt(others, replaced));
    CDirRefTable refused;
    altered.RemoveEntries(AdoptRecords(altered, {}, &refused));
    altered.RemoveEntries(refused);
    const CDirRefTable strangers = altered.Filter([](const IDirEntry& file) { // may be thousands, which are decoded
        return IsAnotherPicture(file, file.GetAssetID(LoadMode::Loaded), Others::MayBeThese, {});
    });
    altered.RemoveEntries(strangers);
    for (const DirEntryRefCountPtr& file : altered)
        s_recognised.Note(*file);
    for (const DirEntryRefCountPtr& file : strangers)
        SetApart(file, file->GetAssetID(LoadMode::Loaded));
    return refused.IsEmpty();
}

CDirRefTable MarkOrphans(const CDirRefTable& entries, const std::stop_token& quit)
{
    using namespace AssetField;
    constexpr Mask fields = FOLDER_ID | NAME | SIZE | FTMODIFIED | FTCREATED | EXIFDATE | ORVDBUPOFF | TAGGED | ISORPHAN
        | FACEEBDPD | RATING | LABEL | Memberships;
    CDirRefTable orphans;
    for (const DirEntryRefCountPtr& entry : entries) {
        const CScanPause::CStep step(quit); // a file that we are just moving isn't lost
        if (!step)
            break;
        const int64_t assetID = entry->IsLink() ? 0 : entry->GetAssetID(LoadMode::Loaded);
        if (assetID == 0 || !IsLost(*entry))
            continue;
        CDataManager& dataManager = *entry->GetDataManager();
        const CDatabaseAccess& database = *dataManager.GetDatabase();
        CDBAssetRec record;
        if (database.Insist(Request::GetAssetInfo, assetID, fields, CDBIDVector(), record) != Done)
            continue;
        const int64_t folderID = entry->GetFolderID(false); // of a folder that is gone, too, it may not be known
        const bool isInFolder = folderID != 0 ? folderID == record.FOLDER_ID
                                              : dataManager.GetEntryForFolderId(record.FOLDER_ID) == entry->GetParent();
        const bool hasMoved = !isInFolder || record.NAME != entry->GetName();
        if (hasMoved || MoveToCopy(dataManager, record)
            || (WaitsForNothing(*entry, record) && database.Insist(Request::ReplaceAsset, 0, assetID) == Done)) {
            entry->ForgetRecord();
            continue;
        }
        CDBAssetRec mark = record;
        mark.ISORPHAN = TriState::Yes;
        mark.ChangedFields = ISORPHAN;
        mark.FILE_TP_ID = entry->GetFileTypeID();
        if (record.ISORPHAN == TriState::Yes
            || database.Insist(Request::EditAsset, mark) == Done) { // else the next scan does it
            entry->MergeRecord(mark);
            orphans.Add(entry);
        }
    }
    return orphans;
}
