// COnlineTransferManager: owns every upload and download while it waits or runs.
//
// Any thread may call it, and never waits. A job that was added ends exactly once, by its callback. One that is paused
// is cancelled, and added again later with the blocks that it had.
#pragma once

#include "Products/Mirell/OnlineClient/TransferJobs.h"

#include <chrono>
#include <memory>
#include <span>
#include <vector>

class COnlineClientContext;

class COnlineTransferManager {
public:
    explicit COnlineTransferManager(COnlineClientContext& context);
    ~COnlineTransferManager();
    COnlineTransferManager(const COnlineTransferManager&) = delete;
    COnlineTransferManager& operator=(const COnlineTransferManager&) = delete;

    // Each gets its key and its state, Waiting or Active. False when nobody is signed in or there are too many (20,000
    // may wait); those without a key weren't taken.
    bool AddUploadJobs(std::span<CUploadJob> jobs);
    bool AddDownloadJobs(std::span<CDownloadJob> jobs);

    // Returns at once; the jobs end soon. Unknown keys are passed over.
    void CancelUploadJobs(std::span<const uint64_t> keys);
    void CancelDownloadJobs(std::span<const uint64_t> keys);

    // Copies, in the order in which they began. Waiting ones aren't among them.
    [[nodiscard]] std::vector<CUploadJob> GetActiveUploads() const;
    [[nodiscard]] std::vector<CDownloadJob> GetActiveDownloads() const;
    // Any that hasn't ended. False for an unknown key.
    bool GetUploadJob(uint64_t key, CUploadJob& job) const;
    bool GetDownloadJob(uint64_t key, CDownloadJob& job) const;

    // Without it nothing that waits is begun; what runs goes on. Jobs also wait while their user isn't signed in.
    void SetTransfersRunning(bool running);
    void BeginWaitingJobs(); // after signing in; the client does it
    // How many run at a time, from the next end of a job; 3 at first.
    void SetMaxUploads(int count);
    void SetMaxDownloads(int count);

    struct RateSample {
        double bytes = 0;
        std::chrono::steady_clock::time_point since{}; // the last sample
    };
    RateSample TakeUploadRateSample();
    RateSample TakeDownloadRateSample();

    // True when no cancelled job is still ending.
    [[nodiscard]] bool WaitForJobRemovals(std::chrono::milliseconds timeout) const;

    // Hears of each end, on a worker, before the job's callback. The client listens: connections that fail tell it the
    // state of the network.
    void SetJobDoneCallback(std::function<void(TransferError, OnlineProblem)> callback);
    void LoseConnection(); // nobody answers any more: what runs fails with NoConnection
    void Stop();           // cancels all jobs, waits for their callbacks, and takes nothing any more

private:
    struct Private;
    const std::unique_ptr<Private> m_d;
};
