#include "Products/Mirell/OnlineClient/Private/CTransferAdmin.h"

#include <cerrno>
#include <thread>

using namespace Qt::StringLiterals;
using namespace COnlineStorageAccessProtocol;
using std::chrono::milliseconds;
using std::chrono::steady_clock;

namespace {

constexpr int s_mostTries = 10;
constexpr milliseconds s_timeout{60'000}, s_connectTimeout{5'000}, s_pause{100};

void WaitFor(milliseconds time, const std::stop_token& stop)
{
    std::mutex lock;
    std::unique_lock guard(lock);
    std::condition_variable_any().wait_for(guard, stop, time, [] { return false; });
}

} // namespace

CTransferAdmin::CTransferAdmin(Surroundings surroundings)
    : m_surroundings(std::move(surroundings))
    , m_endpoint{.host = m_surroundings.service.upload,
          .path = MakeRequestPath(u"/client/otm.php"_s, m_surroundings.session.sessionId),
          .key = m_surroundings.session.secret,
          .certificateFile = m_surroundings.service.certificateFile,
          .onSilence = m_surroundings.onSilence,
          .isKnown = m_surroundings.service.upload.name == m_surroundings.service.api.name}
{
}

bool CTransferAdmin::Fail(TransferError error, OnlineProblem problem)
{
    {
        const std::lock_guard guard(m_lock);
        if (!m_failure)
            m_failure = TransferEnd{TransferState::Failed, error, problem};
    }
    m_stop.request_stop();
    return false;
}

bool CTransferAdmin::FailLocally(const orv::Error& error)
{
    return Fail(TransferError::NotStarted, error.code == ENOSPC ? OnlineProblem::DiskFull : OnlineProblem::LocalFile);
}

bool CTransferAdmin::Exchange(CSocketConnection& connection, const TransferPayload& request, const Take& take)
{
    const QByteArray bytes = request.Serialize();
    for (int unreached = 0, failed = 0; !m_stop.stop_requested(); WaitFor(s_pause, m_stop.get_token())) {
        const CSocketConnection::BytesReply reply = connection.PostBinary(m_endpoint, bytes, m_stop.get_token());
        OnlineProblem problem = reply.problem;
        if (problem == OnlineProblem::None) {
            const std::optional<TransferPayload> answer = TransferPayload::Parse(reply.bytes);
            if (answer && take(*answer))
                return true;
            problem = OnlineProblem::Answer;
        }
        if (m_stop.stop_requested())
            break;
        if (problem == OnlineProblem::SessionExpired)
            return Fail(TransferError::NotStarted, problem);
        if (IsFinal(problem) || (problem == OnlineProblem::Unreachable && ++unreached == s_mostTries))
            return Fail(TransferError::NoConnection, problem);
        if (problem != OnlineProblem::Unreachable && ++failed == s_mostTries)
            return Fail(TransferError::BlockFailed, problem);
    }
    return false;
}

void CTransferAdmin::NoteBegin()
{
    m_begin = steady_clock::now();
    m_surroundings.update([this](TransferJob& job) {
        job.state = TransferState::Transferring;
        job.blocks = m_file.GetStates();
        job.fileSize = m_file.Length();
        job.bytesDone = std::min(job.blocks.CountDone() * BlockStateArray::BlockSize, job.fileSize);
        job.elapsedSeconds = 0;
    });
}

void CTransferAdmin::NoteDone(size_t block)
{
    const uint64_t size = m_file.BlockSize(block);
    m_surroundings.update([&](TransferJob& job) {
        if (!job.blocks.IsDone(block))
            job.bytesDone = std::min(job.bytesDone + size, job.fileSize);
        job.blocks.MarkDone(block);
        job.elapsedSeconds = static_cast<int>((steady_clock::now() - m_begin) / std::chrono::seconds(1));
    });
    m_surroundings.count(size);
}

void CTransferAdmin::MoveBlocks(CSocketConnection& connection)
{
    const auto work = [this](CSocketConnection& own) {
        while (!m_stop.stop_requested()) {
            const std::optional<size_t> block = m_file.NextBlock(m_sideBySide);
            if (!block || !MoveBlock(own, *block))
                return;
        }
    };
    std::vector<std::jthread> others;
    for (int i = 1; i < m_workers && static_cast<size_t>(i) < m_sideBySide; ++i) {
        others.emplace_back([&] {
            std::unique_ptr<CSocketConnection> own = m_surroundings.connections.Take();
            own->SetTimeout(s_timeout, s_connectTimeout);
            work(*own);
            if (!m_stop.stop_requested())
                m_surroundings.connections.Give(std::move(own));
        });
    }
    work(connection);
}

TransferEnd CTransferAdmin::Run()
{
    const std::stop_callback cancelled(m_surroundings.stop, [this] { m_stop.request_stop(); });
    const std::stop_callback lost(m_surroundings.lost, [this] {
        if (!m_isFinishing)
            Fail(TransferError::NoConnection, OnlineProblem::Unreachable);
    });
    std::unique_ptr<CSocketConnection> connection = m_surroundings.connections.Take();
    connection->SetTimeout(s_timeout, s_connectTimeout);
    bool isDone = Begin(*connection);
    if (isDone) {
        MoveBlocks(*connection);
        isDone = !m_stop.stop_requested() && Finish(*connection);
    }
    CleanUp(*connection);

    if (isDone) {
        m_surroundings.connections.Give(std::move(connection));
        return {TransferState::Completed};
    }
    const std::lock_guard guard(m_lock);
    if (m_failure)
        return *m_failure;
    return {TransferState::Cancelled, TransferError::Cancelled, OnlineProblem::Cancelled};
}

CUploadAdmin::CUploadAdmin(Surroundings surroundings, CUploadJob job)
    : CTransferAdmin(std::move(surroundings))
    , m_job(std::move(job))
{
    m_workers = 2;
}

bool CUploadAdmin::Begin(CSocketConnection& connection)
{
    if (auto opened = m_file.OpenForReading(m_job.localPath, m_job.blocks); !opened)
        return FailLocally(opened.error());
    if (m_file.BlockCount() == 0)
        return Fail(TransferError::NotStarted, OnlineProblem::EmptyFile);
    m_job.blocks = m_file.GetStates();
    const std::optional<QString> request = BuildCreateUpload(m_job, GetPlan(), m_surroundings.session);
    if (!request)
        return Fail(TransferError::NotStarted, OnlineProblem::Name);
    const auto take = [this](const TransferPayload& payload) {
        const std::optional<CreateUploadAnswer> answer = ParseCreateUpload(payload.text);
        if (!answer)
            return false;
        if (answer->startsAgain)
            m_file.StartAgain();
        m_surroundings.update([&](TransferJob& job) { static_cast<CUploadJob&>(job).uploadId = answer->uploadId; });
        return true;
    };
    if (!Exchange(connection, {*request, {}}, take))
        return false;
    NoteBegin();
    m_sideBySide = m_file.BlockCount() - 1; // the last one goes alone: the answer to it completes the upload
    return true;
}

bool CUploadAdmin::MoveBlock(CSocketConnection& connection, size_t block)
{
    const bool isLast = block == m_file.BlockCount() - 1;
    TransferPayload request{.bytes = m_file.ReadBlock(block)};
    if (request.bytes.isEmpty())
        return Fail(
            TransferError::NotStarted, m_file.IsUnchanged() ? OnlineProblem::LocalFile : OnlineProblem::FileChanged);
    request.text = *BuildUploadBlock(m_job, GetPlan(), m_surroundings.session, block, isLast);
    return Exchange(connection, request, [&](const TransferPayload& payload) {
        const std::optional<UploadBlockAnswer> answer = ParseUploadBlock(payload.text);
        const int result = answer ? answer->result : 0;
        if (result == -1 || result == -2)
            return Fail(
                result == -1 ? TransferError::Refused : TransferError::RefusedOtherwise, OnlineProblem::Refused);
        if (result != 1 && result != 2)
            return false;
        m_file.MarkDone(block);
        NoteDone(block);
        if (result == 2) {
            m_isComplete = true;
            m_surroundings.update([&](TransferJob& job) {
                auto& upload = static_cast<CUploadJob&>(job);
                upload.profile = answer->profile;
                upload.parentFolderId = answer->parentFolderId;
            });
        }
        return true;
    });
}

bool CUploadAdmin::Finish(CSocketConnection& connection)
{
    const auto startAgainNextTime
        = [this] { m_surroundings.update([this](TransferJob& job) { job.blocks.Reset(m_file.BlockCount()); }); };
    if (!m_file.IsUnchanged()) {
        startAgainNextTime();
        return Fail(TransferError::NotStarted, OnlineProblem::FileChanged);
    }
    // The service puts a large file together before it answers.
    constexpr uint64_t bytesPerSecond = 20 << 20;
    m_isFinishing = true;
    connection.SetTimeout(s_timeout + std::chrono::seconds(m_file.Length() / bytesPerSecond), s_connectTimeout);
    if (!MoveBlock(connection, m_file.BlockCount() - 1)) // also when an earlier attempt sent it: the answer counts
        return false;
    if (m_isComplete)
        return true;
    startAgainNextTime(); // the service misses something
    return Fail(TransferError::BlockFailed, OnlineProblem::Answer);
}

CDownloadAdmin::CDownloadAdmin(Surroundings surroundings, CDownloadJob job)
    : CTransferAdmin(std::move(surroundings))
    , m_job(std::move(job))
{
    m_workers = 3;
}

bool CDownloadAdmin::Begin(CSocketConnection& connection)
{
    const std::optional<QString> request
        = BuildDownloadRequest(OsapOperation::CreateDownload, m_job, {}, m_surroundings.session);
    if (!request)
        return Fail(TransferError::NotStarted, OnlineProblem::Name);
    CreateDownloadAnswer package;
    const auto take = [&](const TransferPayload& payload) {
        const std::optional<CreateDownloadAnswer> answer = ParseCreateDownload(payload.text);
        if (answer)
            package = *answer;
        return answer.has_value();
    };
    if (!Exchange(connection, {*request, {}}, take))
        return false;
    m_hasPackage = true;
    const bool isSame = m_job.packagePath.isEmpty() || m_job.packagePath == package.packagePath;
    m_job.packagePath = package.packagePath;
    if (auto opened = m_file.OpenForWriting(m_job.localPath, isSame ? m_job.blocks : BlockStateArray(), package.size);
        !opened)
        return FailLocally(opened.error());
    m_surroundings.update([&](TransferJob& job) { static_cast<CDownloadJob&>(job).packagePath = package.packagePath; });
    NoteBegin();
    m_sideBySide = m_file.BlockCount();
    return true;
}

bool CDownloadAdmin::MoveBlock(CSocketConnection& connection, size_t block)
{
    const TransferPayload request{
        *BuildDownloadRequest(OsapOperation::DownloadBlock, m_job, GetPlan(), m_surroundings.session, block), {}};
    return Exchange(connection, request, [&](const TransferPayload& payload) {
        const std::optional<DownloadBlockAnswer> answer = ParseDownloadBlock(payload.text);
        if (!answer || answer->result != 1)
            return false;
        const QByteArray& bytes = payload.bytes.isEmpty() ? answer->bytes : payload.bytes;
        if (static_cast<uint64_t>(bytes.size()) != m_file.BlockSize(block))
            return false; // a part of it is nothing
        errno = 0;
        if (!m_file.WriteBlock(block, bytes))
            return FailLocally({"the block can't be written", errno});
        NoteDone(block);
        return true;
    });
}

bool CDownloadAdmin::Finish(CSocketConnection& /*connection*/)
{
    return m_file.GetStates().CountDone() == m_file.BlockCount()
        || Fail(TransferError::BlockFailed, OnlineProblem::Answer);
}

void CDownloadAdmin::CleanUp(CSocketConnection& connection)
{
    if (!m_hasPackage)
        return;
    // Also for a job that was cancelled, but nobody waits long for it.
    constexpr milliseconds patience(2000);
    connection.SetTimeout(patience, patience);
    const TransferPayload request{
        *BuildDownloadRequest(OsapOperation::RemoveDownload, m_job, GetPlan(), m_surroundings.session), {}};
    connection.PostBinary(m_endpoint, request.Serialize(), {});
}
