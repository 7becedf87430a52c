// Tools that correct dates write new files, and many people have these named after them: nothing of a file stays then
// but what is seen in it, to the last point of its thumbnail. Of a picture that was edited before it or its folder got
// another name, there stays the moment in which it was taken, and its own name or its file's birth.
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

static std::vector<QByteArray> GetOrigins(const IDirEntry& file)
{
    const CDBAssetRec record = ReadRecord(file);
    if (IsFileTimeEmpty(record.EXIFDATE))
        return {};
    const QByteArray taken = QByteArray::number(qulonglong(Milliseconds(record.EXIFDATE))) + ' ';
    std::vector<QByteArray> origins{taken + GetFileName(record).toUtf8()};
    if (!IsFileTimeEmpty(record.FTCREATED))
        origins.push_back(taken + QByteArray::number(qulonglong(Milliseconds(record.FTCREATED))));
    return origins;
}

CDirRefTable FollowRewritten(const CDirRefTable& lost, const CDirRefTable& added, const std::stop_token& quit)
{
    const CDirRefTable come = added.Filter(&IDirEntry::IsImage);
    if (!MayBeThese(come, lost))
        return {};
    using Look = std::tuple<int64_t, QString, QByteArray>; // type and size, too: smaller versions are for others
    const auto getLook = [](const IDirEntry& file, const QByteArray& thumbnailOrOrigin) {
        return Look(file.GetFileTypeID(), file.GetPixelSizeText(LoadMode::Catalog), thumbnailOrOrigin);
    };
    struct Alike {
        CDirRefTable lost, come;
    };
    std::map<Look, Alike> alike;
    for (const DirEntryRefCountPtr& file : lost) {
        if (quit.stop_requested() || !file->IsImage() || !HoldsWork(*file))
            continue;
        for (const QByteArray& origin : GetOrigins(*file))
            alike[getLook(*file, origin)].lost.Add(file);
        if (CDBThumbnailRec thumbnail; file->GetDataManager()->GetDatabase()->Do(
                                           Request::GetThumbnailInfo, 1, file->GetAssetID(LoadMode::Catalog), thumbnail)
            && orv::GreyPattern(QImage::fromData(thumbnail.THUMBNAIL)).spread >= orv::GreyPattern::LeastSpread)
            alike[getLook(*file, thumbnail.THUMBNAIL)].lost.Add(file);
    }
    std::mutex lock;
    const auto look = [&](int first, int end) {
        for (int i = first; i < end && !quit.stop_requested(); ++i) {
            bool isFound = false;
            for (const QByteArray& origin : GetOrigins(*come[i]))
                if (const auto found = alike.find(getLook(*come[i], origin)); found != alike.end()) {
                    const std::lock_guard guard(lock);
                    found->second.come.Add(come[i]);
                    isFound = true;
                }
            if (isFound)
                continue;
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
