// Tools that correct dates write new files, and many people have these named after them: nothing of a file stays then
// but what is seen in it, to the last point of its thumbnail. Of a picture that was edited before it or its folder got
// another name, there stays the moment in which it was taken, and its file's birth or its own name.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/CScanPause.h"
#include "Common/Catalog/Browse/ThumbnailMaker.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Catalog/Records/WaitingName.h"
#include "Common/Metadata/KeptOriginals.h"
#include "Common/PImage/GreyPattern.h"
#include "Common/Threads/Parallel.h"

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

static CDBAssetRec ReadRecord(const IDirEntry& file)
{
    using namespace AssetField;
    CDBAssetRec record;
    if (!file.GetDataManager()->GetDatabase()->Do(Request::GetAssetInfo, file.GetAssetID(LoadMode::Catalog),
            NAME | EXIFDATE | FTCREATED | ORVDBUPOFF | TAGGED | FACEEBDPD, CDBIDVector(), record))
        return {};
    return record;
}

static bool HoldsWork(const IDirEntry& file)
{
    const CDBAssetRec record = ReadRecord(file);
    return HoldsWork(record) || record.FACEEBDPD == TriState::Yes;
}

enum class Sign { Look, Birth, Name }; // the surest first

static std::map<Sign, QByteArray> GetOrigins(const IDirEntry& file)
{
    const CDBAssetRec record = ReadRecord(file);
    if (IsFileTimeEmpty(record.EXIFDATE))
        return {};
    const QByteArray taken = QByteArray::number(qulonglong(Milliseconds(record.EXIFDATE))) + ' ';
    std::map<Sign, QByteArray> origins{{Sign::Name, taken + GetFileName(record).toUtf8()}};
    if (!IsFileTimeEmpty(record.FTCREATED))
        origins[Sign::Birth] = taken + QByteArray::number(qulonglong(Milliseconds(record.FTCREATED)));
    return origins;
}

static bool MoveWords(const IDirEntry& lost, const IDirEntry& come)
{
    const bool wasEdited = lost.IsImageEdited(LoadMode::Catalog) || lost.IsDeveloped(LoadMode::Catalog);
    if (!MoveRecord(lost.GetAssetID(LoadMode::Catalog), come))
        return false;
    FollowPicture(lost.GetPath(), come.GetPath(), wasEdited);
    return true;
}

// The lost one may only have gone to where nobody has looked yet, and this be what somebody has made of it.
static bool CopyWords(const IDirEntry& lost, const DirEntryRefCountPtr& come)
{
    if (come->GetDataManager()->GetDatabase()->Insist(Request::ReplaceAsset, 0, come->GetAssetID(LoadMode::Catalog))
        != CatalogResult::Done)
        return false;
    come->ForgetRecord();
    return CopyRecord(lost, come) == RecordCopy::Done;
}

CDirRefTable FollowRewritten(
    const CDirRefTable& lost, const CDirRefTable& added, Signs signs, const std::stop_token& quit)
{
    const CDirRefTable come = added.Filter(&IDirEntry::IsImage);
    if (!MayBeThese(come, lost))
        return {};
    using Look = std::tuple<Sign, int64_t, QString, QByteArray>; // type and size, too: smaller versions are for others
    const auto getLook = [](const IDirEntry& file, Sign sign, const QByteArray& bytes) {
        return Look(sign, file.GetFileTypeID(), file.GetPixelSizeText(LoadMode::Catalog), bytes);
    };
    struct Alike {
        CDirRefTable lost, come;
    };
    std::map<Look, Alike> alike;
    for (const DirEntryRefCountPtr& file : lost) {
        if (quit.stop_requested() || !file->IsImage() || !HoldsWork(*file))
            continue;
        for (const auto& [sign, origin] : GetOrigins(*file))
            alike[getLook(*file, sign, origin)].lost.Add(file);
        if (CDBThumbnailRec thumbnail; signs == Signs::All
            && file->GetDataManager()->GetDatabase()->Do(
                Request::GetThumbnailInfo, 1, file->GetAssetID(LoadMode::Catalog), thumbnail)
            && orv::GreyPattern(QImage::fromData(thumbnail.THUMBNAIL)).spread >= orv::GreyPattern::LeastSpread)
            alike[getLook(*file, Sign::Look, thumbnail.THUMBNAIL)].lost.Add(file);
    }
    std::mutex lock;
    const auto isFound = [&](const DirEntryRefCountPtr& file, Sign sign, const QByteArray& bytes) {
        const auto found = alike.find(getLook(*file, sign, bytes));
        if (found == alike.end())
            return false;
        const std::lock_guard guard(lock);
        found->second.come.Add(file);
        return true;
    };
    const auto look = [&](int first, int end) {
        for (int i = first; i < end && !quit.stop_requested(); ++i) {
            const auto hasLook = [&](ThumbnailKind kind) {
                const auto image = orv::OpenImageShared(come[i]->GetPath());
                return isFound(come[i], Sign::Look, MakeStoredThumbnail(*come[i], *image, kind, quit).bytes);
            };
            if (signs == Signs::InCatalog || (!hasLook(ThumbnailKind::Quick) && !hasLook(ThumbnailKind::Good)))
                for (const auto& [sign, origin] : GetOrigins(*come[i]))
                    isFound(come[i], sign, origin);
        }
    };
    const bool isComplete = !alike.empty()
        && orv::ParallelRows(come.GetCount(), 1, look, [&](int, int) { return !quit.stop_requested(); })
        && !quit.stop_requested();

    CDirRefTable followed;
    for (const auto& [shared, files] : alike) {
        const CScanPause::CStep step(quit);
        if (!isComplete || !step)
            break;
        if (files.lost.GetCount() != 1 || files.come.GetCount() != 1)
            continue;
        const DirEntryRefCountPtr gone = files.lost[0], here = files.come[0];
        const Sign sign = std::get<Sign>(shared);
        if (!HoldsWork(*gone) || HoldsWork(*here) || !IsLost(*gone)       // they may have found others by a surer sign
            || (sign != Sign::Look && LooksDifferent(*gone, *here, quit)) // some clocks were never set
            || !(sign == Sign::Name ? CopyWords(*gone, here) : MoveWords(*gone, *here)))
            continue;
        gone->ForgetRecord();
        here->ForgetRecord();
        here->ClearScanTime(); // such tools can leave the time of change as it was
        followed.Add(here);
    }
    return followed;
}
