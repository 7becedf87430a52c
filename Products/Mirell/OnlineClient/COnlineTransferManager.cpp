#include "Products/Mirell/OnlineClient/COnlineTransferManager.h"

#include "Products/Mirell/OnlineClient/Private/CTransferList.h"

struct COnlineTransferManager::Private {
    explicit Private(COnlineClientContext& context)
        : place(context)
    {
    }
    TransferPlace place;
    CTransferList<CUploadJob, CUploadAdmin> uploads{place};
    CTransferList<CDownloadJob, CDownloadAdmin> downloads{place};
};

COnlineTransferManager::COnlineTransferManager(COnlineClientContext& context)
    : m_d(std::make_unique<Private>(context))
{
}

COnlineTransferManager::~COnlineTransferManager()
{
    Stop();
}

void COnlineTransferManager::Stop()
{
    m_d->uploads.Stop();
    m_d->downloads.Stop();
}

bool COnlineTransferManager::AddUploadJobs(std::span<CUploadJob> jobs)
{
    return m_d->uploads.Add(jobs);
}

bool COnlineTransferManager::AddDownloadJobs(std::span<CDownloadJob> jobs)
{
    return m_d->downloads.Add(jobs);
}

void COnlineTransferManager::CancelUploadJobs(std::span<const uint64_t> keys)
{
    m_d->uploads.Cancel(keys);
}

void COnlineTransferManager::CancelDownloadJobs(std::span<const uint64_t> keys)
{
    m_d->downloads.Cancel(keys);
}

std::vector<CUploadJob> COnlineTransferManager::GetActiveUploads() const
{
    return m_d->uploads.GetActive();
}

std::vector<CDownloadJob> COnlineTransferManager::GetActiveDownloads() const
{
    return m_d->downloads.GetActive();
}

bool COnlineTransferManager::GetUploadJob(uint64_t key, CUploadJob& job) const
{
    return m_d->uploads.Get(key, job);
}

bool COnlineTransferManager::GetDownloadJob(uint64_t key, CDownloadJob& job) const
{
    return m_d->downloads.Get(key, job);
}

void COnlineTransferManager::SetTransfersRunning(bool running)
{
    m_d->place.isRunning = running;
    BeginWaitingJobs();
}

void COnlineTransferManager::BeginWaitingJobs()
{
    m_d->uploads.BeginWaiting();
    m_d->downloads.BeginWaiting();
}

void COnlineTransferManager::SetMaxUploads(int count)
{
    m_d->uploads.SetMost(count);
}

void COnlineTransferManager::SetMaxDownloads(int count)
{
    m_d->downloads.SetMost(count);
}

COnlineTransferManager::RateSample COnlineTransferManager::TakeUploadRateSample()
{
    return m_d->uploads.TakeRateSample();
}

COnlineTransferManager::RateSample COnlineTransferManager::TakeDownloadRateSample()
{
    return m_d->downloads.TakeRateSample();
}

void COnlineTransferManager::LoseConnection()
{
    m_d->uploads.LoseConnection();
    m_d->downloads.LoseConnection();
}

bool COnlineTransferManager::WaitForJobRemovals(std::chrono::milliseconds timeout) const
{
    const auto end = std::chrono::steady_clock::now() + timeout;
    return m_d->uploads.WaitForRemovals(end) && m_d->downloads.WaitForRemovals(end);
}

void COnlineTransferManager::SetJobDoneCallback(std::function<void(TransferError, OnlineProblem)> callback)
{
    const std::lock_guard guard(m_d->place.hookLock);
    m_d->place.hook = std::move(callback);
}
