#include "Products/Mirell/Online/Model/COnlineTransferController.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/CTemporaryFolder.h"
#include "Common/Platform/FileName.h"
#include "Common/Settings/COnlineOptions.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/ShortList.h"
#include "Products/Mirell/Online/Model/COnlineAccountInfo.h"
#include "Products/Mirell/Online/Model/COnlineDataTree.h"
#include "Products/Mirell/Online/Model/COnlineFile.h"
#include "Products/Mirell/Online/Model/CTransferWork.h"

#include <QTimer>
#include <QTimerEvent>
#include <QUuid>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using enum OnlineTransferState;
using orv::Str;

namespace {

constexpr int s_lookMs = 500, s_saveMs = 3000;
constexpr int s_ahead = 2; // jobs that the client has beside those that travel; the others can still be changed here
constexpr int s_mostRetries = 3;
constexpr int s_looksAtNetwork = 6; // each of them tries what waits for it
constexpr auto s_patience = 5s;     // with transfers that end, when the program does

COnlineDataTree& Tree()
{
    return COnlineDataTree::Get();
}

using Items = COnlineDataTree::Items;
constexpr TransferKind s_kinds[] = {TransferKind::Upload, TransferKind::Download};

// What a killed program has left: packages that no transfer needs. New ones come meanwhile.
void DeleteLeftovers(const QString& folder, const std::vector<COnlineTransferEntry>& entries, orv::FileTime before)
{
    for (orv::CFolderReader reader(folder); reader.Next();) {
        const QString path = orv::PathCombine(folder, reader.Name());
        const auto info = orv::GetFileInfo(path);
        if (info && info->kind == orv::FileKind::File && info->modified < before
            && std::ranges::find(entries, path, &COnlineTransferEntry::packagePath) == entries.end())
            static_cast<void>(orv::DeleteFile(path));
    }
}

} // namespace

COnlineTransferController::COnlineTransferController(
    COnlineAccountInfo& account, CDataManager& dataManager, COnlineItemOperations& operations)
    : m_account(account)
    , m_dataManager(dataManager)
    , m_operations(operations)
{
    m_files.setMaxThreadCount(1);
    connect(&account, &COnlineAccountInfo::ConnectionLost, this, [this] { Client().SetTransfersRunning(false); });
    connect(&account, &COnlineAccountInfo::ConnectionRestored, this, [this] {
        Client().SetTransfersRunning(true);
        TryWaitingForNetwork();
    });
}

COnlineTransferController::~COnlineTransferController()
{
    m_port.Close();
    m_files.waitForDone();
}

COnlineTransferManager& COnlineTransferController::Client() const
{
    return m_account.Client().GetTransfers();
}

// ---- the person whose queues these are

QString COnlineTransferController::GetWorkFolder(TransferKind kind) const
{
    return orv::PathCombine(m_account.Options().Get<orv::COnlineOptions>()->GetTempFolder(),
        u"%1/%2-%3"_s.arg(kind == TransferKind::Upload ? u"UploadCache"_s : u"DownloadCache"_s,
            m_account.Client().GetService().GetKey(), m_user));
}

QString COnlineTransferController::GetFile(TransferKind kind) const
{
    const QString name = kind == TransferKind::Upload ? u"UploadTransferQueue"_s : u"DownloadTransferQueue"_s;
    return orv::PathCombine(m_account.Options().Get<orv::COnlineOptions>()->GetTempFolder(),
        u"%1-%2-%3.dat"_s.arg(name, m_account.Client().GetService().GetKey(), m_user));
}

void COnlineTransferController::Open()
{
    if (m_closed) // the session was lost a moment ago
        std::exchange(m_closed, {})();
    m_work
        = std::make_shared<CTransferWork>(m_dataManager, [this, port = m_port] { port.Post([this] { TakeEnded(); }); });
    m_user = m_account.Client().GetLogin().GetUserId();
    m_isClosing = m_hasTold = false;
    ++m_session;
    m_loading = 0;
    Client().SetTransfersRunning(true);
    for (const TransferKind kind : s_kinds)
        Load(kind);
    m_looking.start(s_lookMs, this);
    m_saving.start(s_saveMs, this);
}

void COnlineTransferController::Load(TransferKind kind)
{
    ++m_loading;
    m_files.start([=, this, port = m_port, session = m_session, path = GetFile(kind), folder = GetWorkFolder(kind),
                      now = orv::ToFileTime(QDateTime::currentDateTimeUtc())] {
        const auto bytes = ReadOnlineFile(path);
        const Saved entries = bytes ? COnlineTransferQueue::FromBytes(kind, *bytes) : std::nullopt;
        if (!entries)
            static_cast<void>(orv::RenameFile(path, path + u".damaged"_s, orv::IfThere::Replace));
        if (entries)
            DeleteLeftovers(folder, *entries, now);
        port.Post([=, this] {
            if (session == m_session)
                TakeSaved(kind, path, entries);
        });
    });
}

void COnlineTransferController::TakeSaved(TransferKind kind, const QString& path, const Saved& entries)
{
    --m_loading;
    if (!entries)
        Q_EMIT Problem(Str(295507, "The list of paused transfers was damaged. It was put aside as “%1”.")
                           .arg(orv::GetFileNamePart(path) + u".damaged"_s));
    for (COnlineTransferEntry entry : entries.value_or(std::vector<COnlineTransferEntry>())) {
        m_batch = std::max(m_batch, entry.batch);
        entry.isFromBefore = entry.tellsFailure = true; // nobody else looks at it any more
        At(kind).queue.Add(entry);
    }
    if (m_loading > 0)
        return;
    for (const TransferKind each : s_kinds)
        for (const auto& [id, entry] : At(each).queue.GetAll())
            if (m_goesOn.contains({entry.localPath, entry.onlinePath}))
                Apply(each, {id}, entry.state == Paused ? TransferAction::Resume : TransferAction::Retry);
    m_goesOn.clear();
}

void COnlineTransferController::Save()
{
    if (m_user.isEmpty() || m_loading > 0)
        return;
    if (const std::pair now(GetRevision(), GetFile(TransferKind::Upload)); std::exchange(m_saved, now) == now)
        return;
    for (const TransferKind kind : s_kinds)
        m_files.start([this, port = m_port, path = GetFile(kind), bytes = At(kind).queue.ToBytes()] {
            if (const auto saved = WriteOnlineFile(path, bytes); !saved)
                port.Post([this] { TellOnce(); });
        });
}

void COnlineTransferController::TellOnce()
{
    if (!std::exchange(m_hasTold, true))
        Q_EMIT Problem(Str(295508, "The list of transfers can't be kept: the disk is full, or the work folder is"));
}

void COnlineTransferController::Close(bool waits, bool goesOn, std::function<void()> then)
{
    if (m_user.isEmpty())
        return then();
    m_goesOn.clear();
    for (const TransferKind kind : s_kinds)
        for (const auto& [id, entry] : At(kind).queue.GetAll())
            if (goesOn && (entry.state == Waiting || entry.state == Transferring || entry.waitsForNetwork))
                m_goesOn.emplace(entry.localPath, entry.onlinePath);
    m_isClosing = true;
    m_looking.stop();
    m_saving.stop();
    m_work->Stop();
    TakeProgress();
    for (const TransferKind kind : s_kinds)
        Apply(kind, At(kind).queue.GetIdsIn({Waiting, Transferring}), TransferAction::Pause);
    const auto end = [this, then = std::move(then)] {
        TakeEnded();
        Save();
        m_user.clear();
        ++m_session;
        for (const TransferKind kind : s_kinds) {
            Remove(kind, At(kind).queue.GetIds());
            At(kind).finished = 0;
        }
        then();
    };
    if (waits) {
        static_cast<void>(Client().WaitForJobRemovals(s_patience));
        end();
        m_files.waitForDone();
        return;
    }
    m_closed = end;
    QTimer::singleShot(s_patience, this, [this] {
        if (m_closed)
            std::exchange(m_closed, {})();
    });
    TakeEnded();
}

// ---- running them

// A folder for all, or a file for each when the account may have hardly any more folders. Nobody else has their names:
// what failed earlier may still wait in another folder, under the same names.
void COnlineTransferController::ChooseArrivals(std::vector<COnlineTransferEntry>& entries) const
{
    std::set<QString> folders;
    for (const COnlineTransferEntry& entry : entries)
        folders.insert(orv::GetParentPath(entry.onlinePath));
    const COnlineAccountProfile& account = m_account.GetProfile();
    const bool hasRoom = account.folderCount + 2 * int(folders.size()) <= account.mostFolders; // they may be new, too
    const auto makeName = [] { return OnlineArrivals.toString() + QUuid::createUuid().toString(QUuid::WithoutBraces); };
    const QString folder = makeName() + u'/';
    for (COnlineTransferEntry& entry : entries)
        entry.arrivals = hasRoom ? folder : orv::AppendExtension(makeName(), orv::GetExtension(entry.onlinePath));
}

std::vector<uint32_t> COnlineTransferController::Queue(TransferKind kind, std::vector<COnlineTransferEntry> entries)
{
    Side& side = At(kind);
    ++m_batch;
    if (kind == TransferKind::Upload)
        ChooseArrivals(entries);
    const COnlineTransferQueue::Unfinished unfinished = side.queue.GetUnfinished();
    std::vector<uint32_t> ids;
    for (COnlineTransferEntry& entry : entries) {
        entry.batch = m_batch;
        const auto same = unfinished.find({entry.localPath, entry.onlinePath});
        COnlineTransferEntry* const known = same == unfinished.end() ? nullptr : side.queue.Find(same->second);
        if (!known) {
            ids.push_back(side.queue.Add(entry));
        } else {
            ids.push_back(same->second); // one that runs goes on, and the others begin where they stopped
            if (known->jobKey == 0 && std::exchange(known->uploadType, entry.uploadType) != entry.uploadType)
                GiveUp(*known); // its package holds another size
            if (!entry.replaces.isEmpty())
                known->replaces = entry.replaces;
            known->tellsFailure = entry.tellsFailure;
            known->drive = entry.drive;
            Apply(kind, {same->second}, known->state == Paused ? TransferAction::Resume : TransferAction::Retry);
        }
        if (kind == TransferKind::Upload)
            ShowComing(entry);
    }
    BeginWaiting();
    Save(); // the program may be killed at any moment
    return ids;
}

bool COnlineTransferController::IsRunning() const
{
    return std::ranges::any_of(s_kinds, [this](TransferKind kind) {
        return At(kind).queue.CountIn({Waiting, Transferring, Pausing, Cancelling}) > 0;
    });
}

std::vector<uint32_t> COnlineTransferController::GetLeft(TransferKind kind, OnlineTransferState state) const
{
    std::vector<uint32_t> ids = At(kind).queue.GetIdsIn({state});
    std::erase_if(ids, [&](uint32_t id) { return !At(kind).queue.GetAll().at(id).isFromBefore; });
    return ids;
}

bool COnlineTransferController::HasLeft() const
{
    return std::ranges::any_of(s_kinds,
        [this](TransferKind kind) { return !GetLeft(kind, Paused).empty() || !GetLeft(kind, Failed).empty(); });
}

void COnlineTransferController::ResumeLeft()
{
    for (const TransferKind kind : s_kinds) {
        Apply(kind, GetLeft(kind, Paused), TransferAction::Resume);
        Apply(kind, GetLeft(kind, Failed), TransferAction::Retry);
    }
}

void COnlineTransferController::BeginWaiting()
{
    if (m_user.isEmpty() || m_isClosing || m_account.IsOffline() || !m_account.IsSignedIn())
        return;
    const auto options = m_account.Options().Get<orv::COnlineOptions>();
    for (const TransferKind kind : s_kinds) {
        const int most = s_ahead + (kind == TransferKind::Upload ? options->uploadsAtOnce : options->downloadsAtOnce);
        int running = int(
            std::ranges::count_if(At(kind).queue.GetAll(), [](const auto& entry) { return entry.second.jobKey != 0; }));
        for (const auto& [id, entry] : At(kind).queue.GetAll()) {
            if (running >= most)
                break;
            if (entry.state == Waiting && entry.jobKey == 0) {
                Begin(kind, id);
                ++running;
            }
        }
    }
}

COnlineUploadPackager COnlineTransferController::MakePackager() const
{
    const bool isOneBest = m_account.Options().Get<orv::COnlineOptions>()->ratingConversion == 0;
    return COnlineUploadPackager(
        isOneBest ? COnlineMetadataXml::Ratings::OneIsBest : COnlineMetadataXml::Ratings::FiveIsBest);
}

void COnlineTransferController::Begin(TransferKind kind, uint32_t id)
{
    COnlineTransferEntry& entry = *At(kind).queue.Find(id);
    bool isTaken = false;
    if (kind == TransferKind::Upload) {
        CUploadJob job = m_work->MakeUpload(id, entry, GetWorkFolder(kind), MakePackager());
        isTaken = Client().AddUploadJobs({&job, 1});
        entry.jobKey = job.key;
    } else {
        if (entry.packagePath.isEmpty())
            entry.packagePath
                = orv::PathCombine(GetWorkFolder(kind), QUuid::createUuid().toString(QUuid::WithoutBraces) + u".zip"_s);
        CDownloadJob job = m_work->MakeDownload(id, entry, MakePackager());
        isTaken = Client().AddDownloadJobs({&job, 1});
        entry.jobKey = job.key;
    }
    if (!isTaken) { // signed out just now
        entry.jobKey = 0;
        entry.state = Failed;
        entry.waitsForNetwork = true;
    }
    At(kind).queue.Touch();
}

void COnlineTransferController::Apply(TransferKind kind, const std::vector<uint32_t>& ids, TransferAction action)
{
    COnlineTransferQueue& queue = At(kind).queue;
    std::vector<uint64_t> keys;
    for (const uint32_t id : ids) {
        COnlineTransferEntry* const entry = queue.Find(id);
        if (!entry || !Allows(entry->state, action))
            continue;
        const bool runs = entry->jobKey != 0;
        if (runs)
            keys.push_back(entry->jobKey);
        const bool goesOnByItself = std::exchange(entry->waitsForNetwork, false);
        switch (action) {
        case TransferAction::Pause:
            entry->state = runs ? Pausing : Paused;
            break;
        case TransferAction::Cancel:
            entry->state = runs ? Cancelling : Cancelled;
            if (!runs)
                GiveUp(*entry);
            break;
        case TransferAction::Resume:
        case TransferAction::Retry:
            entry->state = Waiting;
            entry->retries = 0;
            if (!goesOnByItself) // else it says what it waits for until it has it
                entry->message.clear();
            break;
        }
        if (kind == TransferKind::Upload)
            entry->state == Waiting ? ShowComing(*entry) : HideComing(*entry);
    }
    queue.Touch();
    if (!keys.empty())
        kind == TransferKind::Upload ? Client().CancelUploadJobs(keys) : Client().CancelDownloadJobs(keys);
    BeginWaiting();
}

void COnlineTransferController::RemoveFinished(TransferKind kind)
{
    Remove(kind, At(kind).queue.GetIdsIn({Finished, Cancelled}));
}

void COnlineTransferController::Remove(TransferKind kind, const std::vector<uint32_t>& ids)
{
    Side& side = At(kind);
    for (const uint32_t id : ids) {
        OnlineTransfer& removed = side.removed[id] = Get(kind, id);
        removed.state = removed.state == Finished ? Finished : Cancelled;
        side.queue.Remove(id);
    }
}

// Nothing of it is needed any more.
void COnlineTransferController::GiveUp(COnlineTransferEntry& entry)
{
    if (const QString package = std::exchange(entry.packagePath, {}); !package.isEmpty())
        m_files.start([package] { static_cast<void>(orv::DeleteFile(package)); });
    entry.servicePackage.clear();
    entry.blocks = {};
    if (entry.state == Cancelled)
        entry.doneBytes = 0;
    if (entry.state == Finished || entry.state == Cancelled)
        LeaveArrivals(entry);
}

// The last one takes the folder away. A file is only there when it hasn't taken its place.
void COnlineTransferController::LeaveArrivals(const COnlineTransferEntry& entry) const
{
    const QString folder = orv::GetParentPath(entry.onlinePath);
    const auto mayNeedIt = [&](const auto& other) {
        return other.second.state != Finished && other.second.state != Cancelled
            && other.second.arrivals == entry.arrivals && orv::GetParentPath(other.second.onlinePath) == folder;
    };
    const QString arrivals = orv::PathCombine(folder, entry.arrivals);
    if (entry.arrivals.isEmpty() || std::ranges::any_of(m_uploads.queue.GetAll(), mayNeedIt))
        return; // a download has none
    if (entry.arrivals.endsWith(u'/'))
        m_account.Client().GetStorage().DeleteOnlineFolder(arrivals, {});
    else
        m_account.Client().GetStorage().DeleteMultiOnlineAssets({arrivals}, {});
}

// ---- what has become of them

void COnlineTransferController::TakeEnded()
{
    for (const EndedTransfer& ended : m_work ? m_work->TakeEnded() : std::vector<EndedTransfer>())
        TakeEnded(ended);
    const auto runs = [](const auto& entry) { return entry.second.jobKey != 0; };
    if (m_closed && std::ranges::none_of(s_kinds, [&](TransferKind kind) {
            return std::ranges::any_of(At(kind).queue.GetAll(), runs);
        }))
        std::exchange(m_closed, {})();
    BeginWaiting();
    if (!m_failed.isEmpty() && !IsRunning())
        TellFailures();
}

void COnlineTransferController::TellFailures()
{
    Q_EMIT Problem(Str(295535, "These files weren't transferred. Try again in the list of transfers.") + u"\n\n"_s
        + orv::ShortList(std::exchange(m_failed, {})));
}

QString COnlineTransferController::Explain(
    TransferKind kind, const COnlineTransferEntry& entry, const TransferJob& job) const
{
    using enum OnlineProblem;
    const QString file = orv::ToDisplayName(orv::GetFileNamePart(entry.localPath));
    if (job.problem == Refused && kind == TransferKind::Download)
        return Str(292, "Refused by the online storage");
    if (job.problem == Refused) { // the service doesn't say why
        const COnlineAccountProfile& account = m_account.GetProfile();
        return account.totalSpace > 0 && entry.totalBytes > account.totalSpace - account.usedSpace
            ? DescribeOnlineProblem(AccountFull, file)
            : Str(295541, "Refused by the online storage. It may be full.");
    }
    if (job.problem == Answer) // by then the service has answered others rightly
        return Str(295536, "It broke off on its way several times.");
    const bool isAboutFile
        = std::ranges::count(std::array{LocalFile, FileChanged, EmptyFile, DiskFull, Name}, job.problem);
    return DescribeOnlineProblem(job.problem, isAboutFile ? file : m_account.Client().GetService().upload.name);
}

void COnlineTransferController::TakeEnded(const EndedTransfer& ended)
{
    Side& side = At(ended.kind);
    COnlineTransferEntry* const entry = side.queue.Find(ended.id);
    if (!entry)
        return;
    const CUploadJob& job = ended.job;
    const bool isUpload = ended.kind == TransferKind::Upload;
    entry->jobKey = 0;
    entry->speed = {};
    (isUpload ? entry->packagePath : entry->servicePackage) = ended.packagePath;
    entry->builtFrom = ended.builtFrom;
    entry->blocks = job.blocks;
    if (isUpload)
        entry->onlinePath = job.onlinePath; // its name may have been taken meanwhile
    if (job.fileSize > 0)
        entry->totalBytes = int64_t(job.fileSize);
    entry->doneBytes = int64_t(job.bytesDone);

    const bool isWanted = entry->state == Waiting || entry->state == Transferring;
    if (job.state == TransferState::Completed) {
        entry->state = Finished;
        entry->doneBytes = entry->totalBytes;
        ++side.finished;
    } else if (!isWanted || job.state == TransferState::Cancelled) {
        entry->state = entry->state == Cancelling ? Cancelled : Paused;
    } else if (job.error == TransferError::NoConnection || job.problem == OnlineProblem::SessionExpired
        || job.problem == OnlineProblem::Unreachable) {
        using enum OnlineProblem;
        const bool isUntrusted = job.problem == Certificate || job.problem == CertificateFile; // all windows say so
        entry->state = Failed;
        entry->waitsForNetwork = isUntrusted || job.problem == Unreachable || job.problem == SessionExpired;
        entry->message = !entry->waitsForNetwork || isUntrusted ? Explain(ended.kind, *entry, job)
            : ended.message.isEmpty()                           ? Str(342, "Waiting for the connection…")
                                                                : ended.message;
    } else if (job.error == TransferError::BlockFailed && entry->retries < s_mostRetries) {
        ++entry->retries;
        entry->state = Waiting;
    } else {
        entry->state = Failed;
        entry->message = !ended.message.isEmpty() ? ended.message : Explain(ended.kind, *entry, job);
        if (job.problem == OnlineProblem::Refused)
            m_account.ReadProfileAgain(); // it may be full since a moment ago
    }
    const OnlineTransferState state = entry->state;
    if (state == Failed && !entry->waitsForNetwork && entry->tellsFailure) {
        const QString name = orv::ToDisplayName(orv::GetFileNamePart(entry->localPath));
        m_failed << (entry->message.contains(name) ? QString() : name + u": "_s) + entry->message;
    }
    // The packages of private pictures are there, and hundreds that wait for a person would fill it.
    const bool isInMemory = orv::IsBelowFolder(entry->packagePath, orv::GetFolderInMemory());
    if (state == Finished || state == Cancelled || (isInMemory && state == Failed && !entry->waitsForNetwork))
        GiveUp(*entry);
    side.queue.Touch();
    if (isUpload)
        state == Finished ? NoteUpload(*entry, job) : state == Waiting ? void() : HideComing(*entry);
    if (state == Finished || state == Cancelled || (state == Failed && !entry->waitsForNetwork))
        Q_EMIT Ended(ended.kind, ended.id);
}

void COnlineTransferController::FollowFolder(const QString& from, const QString& to)
{
    const QString old = Tree().ToClientPath(from), now = Tree().ToClientPath(to);
    for (const TransferKind kind : s_kinds) {
        for (const uint32_t id : At(kind).queue.GetIds())
            if (COnlineTransferEntry& entry = *At(kind).queue.Find(id); orv::IsBelowFolder(entry.onlinePath, old))
                entry.onlinePath = now + entry.onlinePath.mid(old.size());
        At(kind).queue.Touch();
    }
}

// ---- how far they are

void COnlineTransferController::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_saving.timerId())
        Save();
    else if (event->timerId() == m_looking.timerId()) {
        TakeProgress();
        if (++m_looks % s_looksAtNetwork == 0)
            TryWaitingForNetwork();
    }
}

void COnlineTransferController::TryWaitingForNetwork()
{
    if (m_account.IsOffline() || !m_account.IsSignedIn())
        return;
    for (const TransferKind kind : s_kinds)
        for (const auto& [id, entry] : At(kind).queue.GetAll())
            if (entry.waitsForNetwork)
                Apply(kind, {id}, TransferAction::Retry);
    BeginWaiting();
}

void COnlineTransferController::TakeProgress()
{
    for (const CUploadJob& job : Client().GetActiveUploads()) {
        TakeProgress(m_uploads, job);
        if (COnlineTransferEntry* const entry = m_uploads.queue.Find(uint32_t(job.jobId));
            entry && entry->jobKey == job.key && !job.modified.isEmpty()) {
            if (job.localPath != entry->localPath)
                entry->packagePath = job.localPath; // a killed program shall find it
            entry->builtFrom = job.modified;
        }
    }
    for (const CDownloadJob& job : Client().GetActiveDownloads()) {
        TakeProgress(m_downloads, job);
        if (COnlineTransferEntry* const entry = m_downloads.queue.Find(uint32_t(job.jobId)))
            entry->servicePackage = job.packagePath;
    }
    const auto smooth = [](Side& side, const COnlineTransferManager::RateSample& sample) {
        const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - sample.since;
        side.speed.Add(sample.bytes, passed.count());
        if (side.queue.CountIn({Waiting, Transferring}) == 0) {
            side.speed = {};
            side.finished = 0;
        }
    };
    smooth(m_uploads, Client().TakeUploadRateSample());
    smooth(m_downloads, Client().TakeDownloadRateSample());
}

void COnlineTransferController::TakeProgress(Side& side, const TransferJob& job)
{
    COnlineTransferEntry* const entry = side.queue.Find(uint32_t(job.jobId));
    if (!entry || entry->jobKey != job.key || job.state != TransferState::Transferring)
        return;
    if (entry->state == Waiting) {
        entry->state = Transferring;
        entry->message.clear();
    }
    if (entry->state != Transferring)
        return;
    entry->speed.Add(double(std::max<int64_t>(0, int64_t(job.bytesDone) - entry->doneBytes)), s_lookMs / 1000.0);
    entry->totalBytes = int64_t(job.fileSize);
    entry->doneBytes = int64_t(job.bytesDone);
    entry->blocks = job.blocks;
    side.queue.Touch();
}

uint64_t COnlineTransferController::GetRevision() const
{
    return m_uploads.queue.GetRevision() + m_downloads.queue.GetRevision();
}

std::vector<OnlineTransfer> COnlineTransferController::GetAll(TransferKind kind) const
{
    std::vector<OnlineTransfer> all;
    for (const uint32_t id : At(kind).queue.GetIds())
        all.push_back(Get(kind, id));
    return all;
}

OnlineTransfer COnlineTransferController::Get(TransferKind kind, uint32_t id) const
{
    const Side& side = At(kind);
    const auto found = side.queue.GetAll().find(id);
    if (found == side.queue.GetAll().end()) {
        const auto removed = side.removed.find(id);
        return removed != side.removed.end() ? removed->second : OnlineTransfer{.id = id, .state = Cancelled};
    }
    const COnlineTransferEntry& entry = found->second;
    const int64_t left = entry.totalBytes - entry.doneBytes;
    return {.id = id,
        .state = entry.state,
        .name
        = orv::ToDisplayName(orv::GetFileNamePart(kind == TransferKind::Upload ? entry.onlinePath : entry.localPath)),
        .localPath = entry.localPath,
        .onlinePath = Tree().FromClientPath(entry.onlinePath).mid(Tree().GetRoot().size() + 1),
        .totalBytes = entry.totalBytes,
        .doneBytes = std::min(entry.doneBytes, entry.totalBytes),
        .secondsLeft = entry.state == Transferring && entry.speed.Get() > 1 ? int(double(left) / entry.speed.Get()) : 0,
        .bytesPerSecond = entry.speed.Get(),
        .message = entry.message,
        .goesOnByItself = entry.waitsForNetwork};
}

TransferTotals COnlineTransferController::GetTotals(TransferKind kind) const
{
    const Side& side = At(kind);
    TransferTotals totals{.finished = side.finished, .bytesPerSecond = side.speed.Get()};
    for (const auto& [id, entry] : side.queue.GetAll())
        if (entry.state == Waiting || entry.state == Transferring) {
            ++totals.count;
            totals.totalBytes += entry.totalBytes;
            totals.doneBytes += std::min(entry.doneBytes, entry.totalBytes);
        }
    if (totals.bytesPerSecond > 1)
        totals.secondsLeft = int(double(totals.totalBytes - totals.doneBytes) / totals.bytesPerSecond);
    return totals;
}

// ---- uploads in the online folder

void COnlineTransferController::ShowComing(const COnlineTransferEntry& entry) const
{
    const QString path = Tree().FromClientPath(entry.onlinePath);
    QStringList missing;
    for (QString folder = orv::GetParentPath(path); !folder.isEmpty() && !Tree().Find(folder);
         folder = orv::GetParentPath(folder))
        missing.prepend(folder);
    if (path.isEmpty() || (!missing.isEmpty() && missing[0].size() <= Tree().GetRoot().size()))
        return;
    for (const QString& folder : missing)
        if (Tree().IsKnown(orv::GetParentPath(folder))) // else nobody has looked there
            Tree().Put(folder, {.isFolder = true, .work = OnlineWork::Uploading});
    if (Tree().Find(path))
        Tree().SetWork(path, OnlineWork::Uploading);
    else if (Tree().IsKnown(orv::GetParentPath(path)))
        Tree().Put(
            path, {.size = uint64_t(entry.totalBytes), .work = OnlineWork::Uploading, .source = entry.localPath});
}

void COnlineTransferController::HideComing(const COnlineTransferEntry& entry) const
{
    QString path = Tree().FromClientPath(entry.onlinePath);
    const auto item = Tree().Find(path);
    if (!item || item->work != OnlineWork::Uploading)
        return;
    if (item->source.isEmpty()) // the old one stays
        return Tree().SetWork(path, OnlineWork::None);
    Tree().Remove(path);
    for (path = orv::GetParentPath(path);; path = orv::GetParentPath(path)) {
        const auto folder = Tree().Find(path);
        if (!folder || folder->work != OnlineWork::Uploading || !Tree().GetChildren(path).value_or(Items()).empty())
            return;
        Tree().Remove(path);
    }
}

void COnlineTransferController::NoteUpload(const COnlineTransferEntry& entry, const CUploadJob& job)
{
    const QString path = Tree().FromClientPath(entry.onlinePath), folder = orv::GetParentPath(path);
    Tree().SetWork(path, OnlineWork::None);
    for (QString above = folder; Tree().Find(above).value_or(OnlineItem()).work == OnlineWork::Uploading;
         above = orv::GetParentPath(above))
        Tree().SetWork(above, OnlineWork::None);
    const auto isComing = [&](const auto& other) {
        return (other.second.state == Waiting || other.second.state == Transferring)
            && orv::GetParentPath(other.second.onlinePath) == orv::GetParentPath(entry.onlinePath);
    };
    if (std::ranges::none_of(m_uploads.queue.GetAll(), isComing)) { // the service knows sizes, times and folders
        QStringList changed{folder, orv::GetParentPath(folder)};
        const auto isNew = [root = Tree().GetRoot()](const QString& path) {
            const auto item = Tree().Find(path);
            return item && path != root && item->folderId == 0;
        };
        while (isNew(changed.last()))
            changed << orv::GetParentPath(changed.last());
        for (const QString& each : changed)
            if (Tree().IsKnown(each))
                Tree().Load(each, COnlineDataTree::Listing::IsAskedNow, [](OnlineProblem) {});
    }
    if (!job.profile.isEmpty())
        m_account.TakeProfile(job.profile);
    if ((job.profile.isEmpty() || !entry.replaces.isEmpty()) // which still took its space then
        && m_uploads.queue.CountIn({Waiting, Transferring}) == 0)
        m_account.ReadProfileAgain();
}
