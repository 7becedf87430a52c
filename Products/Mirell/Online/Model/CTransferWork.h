// CTransferWork: what the client's workers do for a transfer: they build packages before an upload, and unpack them
// after a download. What they have done waits here for the window's thread.
#pragma once

#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Online/Model/COnlineTransferQueue.h"
#include "Products/Mirell/Online/Packages/COnlineUploadPackager.h"
#include "Products/Mirell/OnlineClient/TransferJobs.h"

#include <atomic>
#include <mutex>

struct EndedTransfer {
    TransferKind kind;
    uint32_t id;
    CUploadJob job;      // of a download, what both kinds have
    QString packagePath; // that was sent; or of a download, as the service calls it
    QString message;     // why it failed, if it failed here
    QString builtFrom{}; // see COnlineTransferEntry
};

class CTransferWork : public std::enable_shared_from_this<CTransferWork> {
public:
    CTransferWork(CDataManager& dataManager, std::function<void()> hasNews)
        : m_dataManager(dataManager)
        , m_hasNews(std::move(hasNews))
    {
    }

    [[nodiscard]] CUploadJob MakeUpload(uint32_t id, const COnlineTransferEntry& entry, const QString& workFolder,
        const COnlineUploadPackager& packager);
    [[nodiscard]] CDownloadJob MakeDownload(
        uint32_t id, const COnlineTransferEntry& entry, const COnlineUploadPackager& packager);

    [[nodiscard]] std::vector<EndedTransfer> TakeEnded();
    void Stop() { m_isStopping = true; } // packages that are being built are given up

private:
    struct Upload;
    class CArrival;
    [[nodiscard]] bool Prepare(CUploadJob& job, Upload& upload);
    [[nodiscard]] OnlineProblem FindPlace(const CUploadJob& job, Upload& upload);
    [[nodiscard]] static bool HasArrived(const CUploadJob& job); // in an earlier attempt
    [[nodiscard]] static QString FindFreeName(const QString& path);
    static void TakeName(Upload& upload, const QString& path);
    void Arrive(CUploadJob& job, Upload& upload);
    [[nodiscard]] orv::Result<> Place(
        const QString& package, const QString& target, uint64_t drive, const COnlineUploadPackager& packager) const;
    void End(EndedTransfer ended);

    CDataManager& m_dataManager;
    const std::function<void()> m_hasNews;
    std::atomic<bool> m_isStopping = false;
    std::mutex m_naming; // two uploads mustn't find the same free name
    std::mutex m_lock;   // guards what follows
    std::vector<EndedTransfer> m_ended;
};
