#include "Products/Mirell/Online/Model/CTransferWork.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/CFileToTempFileManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"
#include "Products/Mirell/Online/Model/COnlineDataTree.h"
#include "Products/Mirell/OnlineClient/COnlineStorageManager.h"
#include "Products/Mirell/OnlineClient/OnlineText.h"

#include <cerrno>
#include <thread>

using namespace Qt::StringLiterals;

namespace {

// One of the same time is this very picture, whose arrival nobody has heard of.
bool IsTaken(const QString& path, const QString& modified)
{
    const COnlineDataTree& tree = COnlineDataTree::Get();
    const QString folder = orv::GetParentPath(path), taken = tree.FindTaken(folder, orv::GetFileNamePart(path));
    const OnlineItem there = tree.Find(orv::PathCombine(folder, taken)).value_or(OnlineItem());
    const bool isOnItsWay = !there.isFolder && there.modified == orv::FileTime::None;
    return !taken.isEmpty() && !isOnItsWay && FormatFileTimeAsOnlineTime(there.modified) != modified;
}

// After other problems with a listing, the folder isn't there yet: the upload makes it.
bool IsUnanswered(OnlineProblem problem)
{
    using enum OnlineProblem;
    return problem == Unreachable || problem == SessionExpired || problem == Cancelled;
}

} // namespace

struct CTransferWork::Upload {
    [[nodiscard]] bool HasFolder() const { return arrivals.endsWith(u'/'); }
    [[nodiscard]] QString GetArrival() const // where it travels to, beside its place
    {
        const QString arrival = orv::PathCombine(orv::GetParentPath(onlinePath), arrivals);
        return HasFolder() ? orv::PathCombine(arrival, orv::GetFileNamePart(onlinePath)) : arrival;
    }

    QString localPath, onlinePath, packagePath, builtFrom, workFolder, message;
    UploadType type;
    QString replaces, arrivals; // see COnlineTransferEntry
    COnlineUploadPackager packager;
};

bool CTransferWork::HasArrived(const CUploadJob& job)
{
    return job.blocks.GetCount() > 0 && job.blocks.CountDone() == job.blocks.GetCount();
}

CUploadJob CTransferWork::MakeUpload(
    uint32_t id, const COnlineTransferEntry& entry, const QString& workFolder, const COnlineUploadPackager& packager)
{
    const auto upload = std::make_shared<Upload>(Upload{entry.localPath, entry.onlinePath, entry.packagePath,
        entry.builtFrom, workFolder, {}, entry.uploadType, entry.replaces, entry.arrivals, packager});
    CUploadJob job;
    job.jobId = int(id);
    job.localPath = entry.localPath;
    job.onlinePath = entry.onlinePath;
    job.blocks = entry.blocks;
    job.callback = [self = shared_from_this(), upload, id](CUploadJob& at) {
        if (at.state == TransferState::Active) {
            if (!self->Prepare(at, *upload))
                return false;
            at.onlinePath = upload->GetArrival();
            if (HasArrived(at)) {
                at.state = TransferState::Completed; // it only has to be put in its place
                at.fileSize = at.bytesDone = orv::GetFileInfo(at.localPath).value_or(orv::FileInfo()).size;
            }
            return true;
        }
        if (at.state == TransferState::Completed)
            self->Arrive(at, *upload);
        at.onlinePath = upload->onlinePath; // also when it was stopped while it was prepared
        self->End({TransferKind::Upload, id, at, upload->packagePath, upload->message, upload->builtFrom});
        return true;
    };
    return job;
}

QString CTransferWork::FindFreeName(const QString& path)
{
    const QString folder = orv::GetParentPath(path);
    return orv::MakeUniqueName(path, u' ', [&](const QString& one) {
        return COnlineDataTree::Get().FindTaken(folder, orv::GetFileNamePart(one)).isEmpty();
    });
}

void CTransferWork::TakeName(Upload& upload, const QString& path)
{
    COnlineDataTree& tree = COnlineDataTree::Get();
    tree.Remove(tree.FromClientPath(upload.onlinePath)); // it showed the picture from here
    upload.onlinePath = tree.ToClientPath(path);
    tree.Put(path, {.work = OnlineWork::Uploading, .source = upload.localPath});
    tree.Load(orv::GetParentPath(path), COnlineDataTree::Listing::IsNew, [](OnlineProblem) {});
}

// While it waited for its turn, another computer may have put a file of this name there: then both stay.
OnlineProblem CTransferWork::FindPlace(const CUploadJob& job, Upload& upload)
{
    COnlineDataTree& tree = COnlineDataTree::Get();
    const QString path = tree.FromClientPath(upload.onlinePath);
    const OnlineProblem problem = tree.LoadAndWait(
        orv::GetParentPath(path), COnlineDataTree::Listing::IsRecent, [this] { return !m_isStopping; });
    if (IsUnanswered(problem))
        return problem;
    const std::lock_guard lock(m_naming);
    if (IsTaken(path, job.modified))
        TakeName(upload, FindFreeName(path));
    return OnlineProblem::None;
}

// The end of an upload: the file, which has come up beside its place, goes there. One that is uploaded to its place at
// once would replace whatever came there since. One that is moved or renamed doesn't: the service refuses it, and both
// stay.
class CTransferWork::CArrival {
public:
    CArrival(CTransferWork& work, CUploadJob& job, Upload& upload)
        : m_work(work)
        , m_job(job)
        , m_upload(upload)
        , m_place(upload.onlinePath)
    {
    }
    ~CArrival()
    {
        using enum COSAItem::Operation;
        if (!m_aside.isEmpty())
            Request(m_job.state == TransferState::Completed ? COSAItem{DeleteMultiOnlineAssets, {m_aside}}
                                                            : COSAItem{RenameOnlineAsset, {m_aside}, m_place});
    }
    CArrival(const CArrival&) = delete;
    CArrival& operator=(const CArrival&) = delete;

    void Run();

private:
    void Fail(OnlineProblem problem);
    void StartAgain() // next time
    {
        m_job.blocks = {};
        Fail(OnlineProblem::Answer);
    }
    [[nodiscard]] bool GoesOn() const { return !m_work.m_isStopping; }
    COSAccessResults Repeat(const std::function<COSAccessResults()>& ask) const;
    COSAccessResults Request(const COSAItem& wanted) const
    {
        return Repeat([&] { return m_tree.Request(wanted, [this] { return GoesOn(); }); });
    }
    [[nodiscard]] OnlineProblem List(const QString& folder, COnlineDataTree::Listing listing) const
    {
        return m_tree.LoadAndWait(folder, listing, [this] { return GoesOn(); });
    }
    COSAccessResults TakePlace(const QString& arrival, const QString& path);

    CTransferWork& m_work;
    CUploadJob& m_job;
    Upload& m_upload;
    const QString m_place;
    COnlineDataTree& m_tree = COnlineDataTree::Get();
    // Renaming can't replace, so the old one steps aside. People see it there: if all ends meanwhile, nothing is lost.
    QString m_aside;
};

void CTransferWork::CArrival::Fail(OnlineProblem problem)
{
    using enum OnlineProblem;
    m_job.state = problem == Cancelled ? TransferState::Cancelled : TransferState::Failed;
    m_job.problem = problem;
    m_job.error = problem == Answer ? TransferError::BlockFailed
        : problem == Refused        ? TransferError::Refused
                                    : TransferError::NoConnection;
}

// An answer may get lost, as those of blocks do. What was done already is refused then.
COSAccessResults CTransferWork::CArrival::Repeat(const std::function<COSAccessResults()>& ask) const
{
    COSAccessResults results = ask();
    for (int tries = 1; tries < 10 && results.problem == OnlineProblem::Answer && GoesOn(); ++tries) {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        results = ask();
    }
    return results;
}

COSAccessResults CTransferWork::CArrival::TakePlace(const QString& arrival, const QString& path)
{
    using enum COSAItem::Operation;
    using enum COnlineDataTree::Listing;
    const auto list = [&](COnlineDataTree::Listing listing) {
        const auto ask = [&]() -> COSAccessResults { return {.problem = List(orv::GetParentPath(path), listing)}; };
        return Repeat(ask).problem;
    };
    const auto isOld
        = [&](const QString& one) { return m_tree.Find(one).value_or(OnlineItem()).GetVersion() == m_upload.replaces; };
    const OnlineProblem problem = m_upload.replaces.isEmpty() ? OnlineProblem::None : list(IsCurrent);
    if (IsUnanswered(problem))
        return {.problem = problem};
    const bool replaces = problem == OnlineProblem::None && isOld(path);
    if (m_upload.HasFolder())
        return Request({MoveMultiOnlineAssets, {arrival}, orv::GetParentPath(m_upload.onlinePath), {}, replaces});
    if (replaces) {
        const QString free = FindFreeName(path);
        const auto moved = Request({RenameOnlineAsset, {m_upload.onlinePath}, m_tree.ToClientPath(free)}).status;
        if (moved == OnlineStatus::Succeeded
            || (moved == OnlineStatus::Refused && list(IsAskedNow) == OnlineProblem::None && isOld(free)))
            m_aside = m_tree.ToClientPath(free);
    }
    return Request({RenameOnlineAsset, {arrival}, m_upload.onlinePath});
}

void CTransferWork::CArrival::Run()
{
    using enum COSAItem::Operation;
    for (;;) {
        const QString arrival = m_upload.GetArrival(), path = m_tree.FromClientPath(m_upload.onlinePath);
        const COSAccessResults moved = TakePlace(arrival, path);
        if (moved.status == OnlineStatus::Succeeded)
            return;
        if (moved.status != OnlineStatus::Refused)
            return Fail(moved.problem);

        const COSAccessResults arrivals = Request({GetAssetsOnly, {orv::GetParentPath(arrival)}});
        if (IsUnanswered(arrivals.problem))
            return Fail(arrivals.problem);
        const OnlineProblem problem = List(orv::GetParentPath(path), COnlineDataTree::Listing::IsAskedNow);
        if (problem != OnlineProblem::None) // the folder is gone, or has another name now
            return IsUnanswered(problem) || arrivals.status == OnlineStatus::Succeeded ? Fail(problem) : StartAgain();
        const auto ours = std::ranges::find(arrivals.assets, arrival, &COnlineAssetRec::path);
        {
            const std::lock_guard lock(m_work.m_naming);
            const bool isTaken = IsTaken(path, {});
            if (ours == arrivals.assets.end()) // an earlier attempt has moved it, or somebody has taken it away
                return isTaken && !IsTaken(path, m_upload.builtFrom) ? void() : StartAgain();
            if (!isTaken)
                return Fail(OnlineProblem::Refused);
            if (m_tree.Find(path).value_or(OnlineItem()).GetVersion() == COnlineDataTree::GetVersion(*ours))
                return; // two computers have the same picture
            TakeName(m_upload, FindFreeName(path));
        }
        if (m_upload.HasFolder()
            && m_tree.Request({RenameOnlineAsset, {arrival}, m_upload.GetArrival()}, [this] { return GoesOn(); }).status
                != OnlineStatus::Succeeded)
            return StartAgain();
    }
}

void CTransferWork::Arrive(CUploadJob& job, Upload& upload)
{
    CArrival(*this, job, upload).Run();
}

// A package of an earlier attempt is good as long as the picture is the same.
bool CTransferWork::Prepare(CUploadJob& job, Upload& upload)
{
    const auto info = orv::GetFileInfo(upload.localPath);
    if (!info) {
        upload.message = orv::Str(295506, "The file isn't there any more.");
        return false;
    }
    job.modified = FormatFileTimeAsOnlineTime(GetLastChange(upload.localPath));
    if (upload.replaces.isEmpty() && !HasArrived(job))
        if (const OnlineProblem problem = FindPlace(job, upload); problem != OnlineProblem::None) {
            job.problem = problem;
            return false;
        }
    const auto known = upload.packagePath.isEmpty() ? orv::Result<orv::FileInfo>(orv::Failure({}))
                                                    : orv::GetFileInfo(upload.packagePath);
    if (!known || upload.builtFrom != job.modified) {
        if (known)
            static_cast<void>(orv::DeleteFile(upload.packagePath));
        const bool wasSentItself = upload.packagePath.isEmpty() && upload.builtFrom == job.modified;
        const BlockStateArray done = wasSentItself ? job.blocks : BlockStateArray();
        upload.packagePath.clear();
        job.blocks = {};
        const DirEntryRefCountPtr entry = m_dataManager.GetEntryForPath(upload.localPath);
        const auto sendItself = [&] {
            upload.builtFrom = job.modified;
            job.blocks = done;
            return true;
        };
        if (!entry->IsImage() && !entry->IsVideo())
            return sendItself();
        const auto package = upload.packager.BuildPackage(
            entry, upload.type, upload.workFolder, [this](int, int) { return !m_isStopping; });
        // A film that nothing here can show, or a private one that is too large to be packed in memory.
        const int error = package ? 0 : package.error().code;
        if (entry->IsVideo()
            && (error == EBADMSG || (error == ENOSPC && orv::CFileToTempFileManager::Get().IsSecret(upload.localPath))))
            return sendItself();
        if (!package) {
            upload.message = QString::fromStdString(package.error().message);
            job.problem = package.error().code == ENOSPC ? OnlineProblem::DiskFull
                : package.error().code == EBUSY          ? OnlineProblem::Unreachable // it goes on by itself
                                                         : OnlineProblem::LocalFile;
            return false;
        }
        upload.packagePath = package->path;
        upload.builtFrom = job.modified;
    }
    job.localPath = upload.packagePath;
    return true;
}

CDownloadJob CTransferWork::MakeDownload(
    uint32_t id, const COnlineTransferEntry& entry, const COnlineUploadPackager& packager)
{
    CDownloadJob job;
    job.jobId = int(id);
    job.localPath = entry.packagePath;
    job.onlinePath = entry.onlinePath;
    job.packagePath = entry.servicePackage;
    job.blocks = entry.servicePackage.isEmpty() ? BlockStateArray() : entry.blocks;
    job.callback
        = [self = shared_from_this(), id, target = entry.localPath, drive = entry.drive, packager](CDownloadJob& at) {
              if (at.state == TransferState::Active)
                  return bool(orv::CreateFolders(orv::GetParentPath(at.localPath)));
              EndedTransfer ended{TransferKind::Download, id, {}, at.packagePath, {}};
              static_cast<TransferJob&>(ended.job) = at;
              if (at.state == TransferState::Completed)
                  if (const orv::Result<> placed = self->Place(at.localPath, target, drive, packager); !placed) {
                      ended.job.state = TransferState::Failed;
                      ended.job.error = TransferError::NotStarted;
                      ended.message = QString::fromStdString(placed.error().message);
                  }
              self->End(std::move(ended));
              return true;
          };
    return job;
}

// A package that is whole stays until its picture has its place: a full disk or a drive that was taken away doesn't
// mean that all has to come once more.
orv::Result<> CTransferWork::Place(
    const QString& package, const QString& target, uint64_t drive, const COnlineUploadPackager& packager) const
{
    const QString folder = orv::GetParentPath(target);
    const auto info = orv::GetFileInfo(folder + u"/."_s);
    if (!info || (drive != 0 && info->device != drive)) // else it would land beneath an empty mount point
        return orv::Failure(
            orv::Str(120100, "The folder “%1” isn't there any more.").arg(orv::ToDisplayName(folder)).toStdString(),
            ENOENT);
    if (orv::IsFolder(target))
        return orv::Failure(orv::Str(295510, "A folder has this name here.").toStdString(), EISDIR);
    const auto file = packager.UnpackDownloadedPackage(package, target, m_dataManager);
    if (auto* const engine = CBackgroundEngine::Instance(); engine && file)
        engine->AddMissingPreviews(CDirRefTable({*file}), {});
    if (file || file.error().code == EBADMSG || file.error().code == EIO)
        static_cast<void>(orv::DeleteFile(package));
    return file ? orv::Result<>() : tl::unexpected(file.error());
}

void CTransferWork::End(EndedTransfer ended)
{
    {
        const std::lock_guard lock(m_lock);
        m_ended.push_back(std::move(ended));
    }
    m_hasNews();
}

std::vector<EndedTransfer> CTransferWork::TakeEnded()
{
    const std::lock_guard lock(m_lock);
    return std::exchange(m_ended, {});
}
