// Tools that correct dates write new files, and many people have these named after them: nothing of a file stays then
// but what is seen in it, to the last point of its thumbnail. Of a picture that was edited before it or its folder got
// another name, there stays the moment in which it was taken, and its file's birth, its own name, or the parts of the
// second, which most cameras write.
#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/CScanPause.h"
#include "Common/Catalog/Browse/ThumbnailMaker.h"
#include "Common/Catalog/Model/CatalogValues.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Catalog/Records/WaitingName.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/KeptOriginals.h"
#include "Common/PImage/GreyPattern.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Threads/Parallel.h"
#include "Common/Utils/PathUtils.h"

#include <map>
#include <mutex>

using Request = CDatabaseRequestManager;

// Who corrects dates brings about as many files as are lost. All of a full card would be decoded for one picture that
// was deleted.
static bool MayBeThese(const CDirRefTable& come, const CDirRefTable& lost)
{
    constexpr int Few = 20;
    return !come.IsEmpty() && come.GetCount() <= 2 * lost.GetCount() + Few;
}

static bool HoldsWork(const IDirEntry& file)
{
    CDBAssetRec record;
    return file.GetDataManager()->GetDatabase()->Insist(Request::GetAssetInfo, file.GetAssetID(LoadMode::Catalog),
               AssetField::ORVDBUPOFF | AssetField::TAGGED | AssetField::FACEEBDPD, CDBIDVector(), record)
        == CatalogResult::Done
        && (HoldsWork(record) || record.FACEEBDPD == TriState::Yes);
}

// Another picture may have its place by now, and not only its next version.
static bool HasLeft(const IDirEntry& known, const CDBAssetRec& now, bool isSameFile)
{
    if (IsLost(known))
        return true;
    const auto there = orv::GetFileInfo(known.GetPath());
    const bool isBornThen = there && isSameFile && SameTimeInMilliseconds(there->created, now.FTCREATED);
    if (!there || isBornThen || HasItsPicture(known))
        return false;
    const auto summary = ReadPictureSummary(known.GetPath());
    return summary && !IsFileTimeEmpty(summary->dateTaken) && !SameTimeInMilliseconds(summary->dateTaken, now.EXIFDATE);
}

// No scan has read it yet, but somebody has spoken about it, or we have written into it.
static bool WaitsForScan(const IDirEntry& file)
{
    using namespace AssetField;
    CDBAssetRec record;
    return file.GetDataManager()->GetDatabase()->Insist(Request::GetAssetInfo, file.GetAssetID(LoadMode::CatalogAgain),
               SIZE | LMTSCNCMPL | HASORVDBSC, CDBIDVector(), record)
        == CatalogResult::Done
        && record.SIZE > 0 && IsFileTimeEmpty(record.LMTSCNCMPL) && record.HASORVDBSC == TriState::Unset;
}

// Its record is completed then, and what was said about it stays. The scan that asks for it brings these facts again.
static bool MakeHalfRecord(const IDirEntry& file)
{
    return file.GetDataManager()->GetDatabase()->ChangeAssets(
        {file.GetAssetID(LoadMode::Loaded)}, {.ChangedFields = AssetField::SIZE | AssetField::FTMODIFIED});
}

RecordCopy FollowEdited(const DirEntryRefCountPtr& file, const CDBAssetRec& now, const std::stop_token& quit)
{
    if (!file->IsImage() || IsFileTimeEmpty(now.EXIFDATE))
        return RecordCopy::Nothing;
    if (file->GetAssetID(LoadMode::Loaded) != 0 && !HasHalfRecord(*file) && !WaitsForScan(*file))
        return RecordCopy::Nothing;
    CDataManager& dataManager = *file->GetDataManager();
    CDBAssetRec facts = now;
    facts.NAME = file->GetName();
    std::vector<std::vector<CDBAssetRec>> alike;
    if (const CatalogResult found
        = dataManager.GetDatabase()->Insist(Request::FindAssetsLike, std::vector{facts}, alike);
        found != CatalogResult::Done)
        return IsBusy(found) ? RecordCopy::Refused : RecordCopy::Nothing;
    QString partsOfSecond;
    if (MetadataValue value;
        ReadFieldValue(dataManager.GetFieldDefinition(MDSF_EXIF_SUBSECTIMEORIGINAL), now.FieldValues, value))
        value.GetText(partsOfSecond);
    struct Signs {
        bool isSameFile = false, isSameName = false, isSameShot = false; // the surest first
        auto operator<=>(const Signs&) const = default;
    };
    std::map<Signs, CDirRefTable> lost;
    for (const CDBAssetRec& record : alike[0]) {
        if (!SameTimeInMilliseconds(record.EXIFDATE, now.EXIFDATE)
            || std::minmax(record.WIDTH, record.HEIGHT) != std::minmax(now.WIDTH, now.HEIGHT)) // may be for the web
            continue;
        const bool isSameFile
            = !IsFileTimeEmpty(now.FTCREATED) && SameTimeInMilliseconds(record.FTCREATED, now.FTCREATED);
        const bool isSameName = GetFileName(record) == facts.NAME;
        const bool holdsWork = HoldsWork(record) || record.FACEEBDPD == TriState::Yes;
        const DirEntryRefCountPtr gone = CRecordEntries(dataManager).GetEntry(record);
        if (!gone || gone == file || !(isSameFile || isSameName || holdsWork)) // may be all of an unset clock
            continue;
        const std::optional<bool> isSameShot = IsSameShot(*gone, partsOfSecond);
        if (!isSameShot.value_or(isSameFile || isSameName))
            continue;
        if (orv::StaysSilent(orv::GetParentPath(gone->GetPath()))) // a share whose server is gone would hold the scan
            continue;
        const bool hasLeft = HasLeft(*gone, now, isSameFile);
        if (!hasLeft && record.SIZE == now.SIZE)
            return RecordCopy::Nothing; // it is a copy of that one
        if (hasLeft && holdsWork && gone->GetFileTypeID() == file->GetFileTypeID())
            lost[{isSameFile, isSameName, isSameShot == true}].Add(gone);
    }
    if (lost.empty())
        return RecordCopy::Nothing;
    const auto& [signs, likeliest] = *lost.rbegin();
    const bool isSameFile = signs.isSameFile, isNamed = signs.isSameName || signs.isSameShot;
    const CDirRefTable versions = likeliest.Filter(
        [&](const IDirEntry& known) { return !LooksDifferent(known, *file, quit); }); // some clocks were never set
    if (versions.IsEmpty() || (versions.GetCount() > 1 && !isNamed)) // of a burst that was copied in one moment
        return RecordCopy::Nothing;
    const auto getID = [](const DirEntryRefCountPtr& known) { return known->GetAssetID(LoadMode::Loaded); };
    const DirEntryRefCountPtr gone = *std::ranges::max_element(versions, {}, getID); // the last that was made of it

    const CScanPause::CStep step(quit, file.Get());
    const CPictureTurn::CMoment moment(gone); // what we are writing into it makes it look like another one
    const int64_t assetID = gone->GetAssetID(LoadMode::Loaded);
    if (!step || !(moment || IsLost(*gone)) || !HasLeft(*gone, now, isSameFile)
        || gone->GetAssetID(LoadMode::CatalogAgain) != assetID)
        return RecordCopy::Nothing; // we have moved it meanwhile
    // The moved record gets the file's facts. Until then they would tell the two apart: what somebody is saying about
    // the file just now would wait for another one, without what was said before.
    if ((isSameFile || WaitsForScan(*file)) && !MakeHalfRecord(isSameFile ? *gone : *file))
        return RecordCopy::Refused;
    if (!isSameFile) { // that may only have gone to where nobody has looked yet, and this be what somebody has made of
                       // it
        RecordCopy copied = CopyRecord(*gone, file);
        for (int attempt = 0; attempt < 10 && copied == RecordCopy::Done && WaitsForScan(*file); ++attempt)
            copied = MakeHalfRecord(*file) ? CopyRecord(*gone, file) : RecordCopy::Refused; // spoken about just now
        return copied;
    }
    const bool wasEdited = gone->IsImageEdited(LoadMode::Catalog) || gone->IsDeveloped(LoadMode::Catalog);
    if (!MoveRecord(assetID, *file))
        return RecordCopy::Refused;
    FollowPicture(gone->GetPath(), file->GetPath(), wasEdited);
    gone->ForgetRecord();
    file->ForgetRecord();
    return RecordCopy::Done;
}

CDirRefTable FollowRewritten(const CDirRefTable& lost, const CDirRefTable& added, const std::stop_token& quit)
{
    const CDirRefTable come = added.Filter(&IDirEntry::IsImage);
    if (!MayBeThese(come, lost))
        return {};
    using Look = std::tuple<int64_t, QString, QByteArray>; // type and size, too: smaller versions are for others
    const auto getLook = [](const IDirEntry& file, const QByteArray& thumbnail) {
        return Look(file.GetFileTypeID(), file.GetPixelSizeText(LoadMode::Catalog), thumbnail);
    };
    struct Alike {
        CDirRefTable lost, come;
    };
    std::map<Look, Alike> alike;
    for (const DirEntryRefCountPtr& file : lost)
        if (CDBThumbnailRec thumbnail; !quit.stop_requested() && file->IsImage() && HoldsWork(*file)
            && file->GetDataManager()->GetDatabase()->Insist(
                   Request::GetThumbnailInfo, 1, file->GetAssetID(LoadMode::Catalog), thumbnail)
                == CatalogResult::Done
            && orv::GreyPattern(QImage::fromData(thumbnail.THUMBNAIL)).spread >= orv::GreyPattern::LeastSpread)
            alike[getLook(*file, thumbnail.THUMBNAIL)].lost.Add(file);
    std::mutex lock;
    const auto look = [&](int first, int end) {
        for (int i = first; i < end && !quit.stop_requested(); ++i)
            for (const auto kind : {ThumbnailKind::Quick, ThumbnailKind::Good}) {
                const auto image = orv::OpenImageShared(come[i]->GetPath());
                const auto found
                    = alike.find(getLook(*come[i], MakeStoredThumbnail(*come[i], *image, kind, quit).bytes));
                if (found == alike.end())
                    continue;
                const std::lock_guard guard(lock);
                found->second.come.Add(come[i]);
                break;
            }
    };
    const bool isComplete = !alike.empty()
        && orv::ParallelRows(come.GetCount(), 1, look, [&](int, int) { return !quit.stop_requested(); })
        && !quit.stop_requested();

    CDirRefTable followed;
    for (const auto& [thumbnail, files] : alike) {
        const CScanPause::CStep step(quit);
        if (!isComplete || !step)
            break;
        if (files.lost.GetCount() != 1 || files.come.GetCount() != 1 || HoldsWork(*files.come[0])
            || !IsLost(*files.lost[0]))
            continue;
        const bool wasEdited
            = files.lost[0]->IsImageEdited(LoadMode::Catalog) || files.lost[0]->IsDeveloped(LoadMode::Catalog);
        if (!MoveRecord(files.lost[0]->GetAssetID(LoadMode::Catalog), *files.come[0]))
            continue;
        FollowPicture(files.lost[0]->GetPath(), files.come[0]->GetPath(), wasEdited);
        files.lost[0]->ForgetRecord();
        files.come[0]->ForgetRecord();
        files.come[0]->ClearScanTime(); // such tools can leave the time of change as it was
        followed.Add(files.come[0]);
    }
    return followed;
}
