// COnlineTransferController: brings files up and down: plans and asks, keeps the two queues that people see, hands
// their entries to the client a few at a time, and decides what follows when one has ended. TransferWishes.cpp plans
// and asks.
//
// User-interface thread only. Packages are built and unpacked by the client's workers, in CTransferWork.
#pragma once

#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Online/Model/COnlineItemOperations.h"
#include "Products/Mirell/Online/Model/COnlineTransferQueue.h"
#include "Products/Mirell/Online/Model/TransferPlans.h"
#include "Products/Mirell/Online/Packages/COnlineUploadPackager.h"
#include "Products/Mirell/OnlineClient/COnlineTransferManager.h"

#include <QBasicTimer>
#include <QObject>
#include <QThreadPool>

#include <set>

class CDataManager;
class CTransferWork;
struct EndedTransfer;

class COnlineTransferController final
    : public QObject
    , public IOnlineTransfers {
    Q_OBJECT

public:
    COnlineTransferController(
        COnlineAccountInfo& account, CDataManager& dataManager, COnlineItemOperations& operations);
    ~COnlineTransferController() override;

    // The queues of whoever has signed in are read, and those that only a lost session has stopped go on.
    void Open();
    // What runs is paused and kept. `then` comes when nothing runs any more, and soon in any case; with `waits`, before
    // this returns. With `goesOn` the next Open takes up what ran now.
    void Close(bool waits, bool goesOn, std::function<void()> then);

    // Who doesn't look at his transfers has their failures told, when all have ended.
    enum class Failures { AreTold, AreLookedAt };
    // Both ask about names that are taken, and tell what can't be transferred. They answer the numbers of the transfers
    // in their queue; none: nothing was begun, and the person knows why.
    std::vector<uint32_t> UploadEntries(
        QWidget* owner, const CDirRefTable& entries, const QString& folder, UploadType type, Failures failures);
    std::vector<uint32_t> DownloadEntries(QWidget* owner, const QStringList& paths, const QString& localFolder);
    // Without any question.
    std::vector<uint32_t> QueueUploads(
        const UploadPlan& plan, const QString& folder, Failures failures = Failures::AreLookedAt);
    std::vector<uint32_t> QueueDownloads(const DownloadPlan& plan, Failures failures = Failures::AreLookedAt);
    [[nodiscard]] QString GetRefusal(TransferKind kind) const; // empty: the account allows it
    [[nodiscard]] UploadRules GetUploadRules(UploadType type) const;
    [[nodiscard]] UploadType GetUsualUploadType() const;

    [[nodiscard]] bool IsRunning() const;                          // also what only waits
    [[nodiscard]] bool IsLoading() const { return m_loading > 0; } // the queues of who has just signed in
    [[nodiscard]] bool HasLeft() const; // something that the last sign-out or end of the program has stopped
    void ResumeLeft();
    // An online folder has another place or name: what was paused or has failed there goes on in it.
    void FollowFolder(const QString& from, const QString& to);

    // IOnlineTransfers
    [[nodiscard]] uint64_t GetRevision() const override;
    [[nodiscard]] std::vector<OnlineTransfer> GetAll(TransferKind kind) const override;
    [[nodiscard]] OnlineTransfer Get(TransferKind kind, uint32_t id) const override;
    [[nodiscard]] TransferTotals GetTotals(TransferKind kind) const override;
    void Apply(TransferKind kind, const std::vector<uint32_t>& ids, TransferAction action) override;
    void RemoveFinished(TransferKind kind) override;

Q_SIGNALS:
    void Problem(const QString& why);           // a list that couldn't be read or kept
    void Ended(TransferKind kind, uint32_t id); // finished, failed for good or cancelled

protected:
    void timerEvent(QTimerEvent* event) override;

private:
    struct Side { // uploads or downloads
        explicit Side(TransferKind kind)
            : queue(kind)
        {
        }
        COnlineTransferQueue queue;
        std::map<uint32_t, OnlineTransfer> removed; // from the list
        int finished = 0;                           // since the run began
        CTransferSpeed speed;
    };
    [[nodiscard]] Side& At(TransferKind kind) { return kind == TransferKind::Upload ? m_uploads : m_downloads; }
    [[nodiscard]] const Side& At(TransferKind kind) const
    {
        return kind == TransferKind::Upload ? m_uploads : m_downloads;
    }
    [[nodiscard]] COnlineTransferManager& Client() const;

    [[nodiscard]] std::vector<uint32_t> GetLeft(TransferKind kind, OnlineTransferState state) const;
    std::vector<uint32_t> Queue(TransferKind kind, std::vector<COnlineTransferEntry> entries);
    void Remove(TransferKind kind, const std::vector<uint32_t>& ids); // from the list
    void BeginWaiting();                                              // as many as the client may have
    [[nodiscard]] COnlineUploadPackager MakePackager() const;
    void Begin(TransferKind kind, uint32_t id);
    void TakeEnded(); // what the workers have left
    void TakeEnded(const EndedTransfer& ended);
    [[nodiscard]] QString Explain(TransferKind kind, const COnlineTransferEntry& entry, const TransferJob& job) const;
    void GiveUp(COnlineTransferEntry& entry);
    void ChooseArrivals(std::vector<COnlineTransferEntry>& entries) const;
    void LeaveArrivals(const COnlineTransferEntry& entry) const;
    void TakeProgress();
    void TakeProgress(Side& side, const TransferJob& job);
    void TryWaitingForNetwork();

    // In the online folder, an upload is seen from its beginning.
    void ShowComing(const COnlineTransferEntry& entry) const;
    void HideComing(const COnlineTransferEntry& entry) const;
    void NoteUpload(const COnlineTransferEntry& entry, const CUploadJob& job);

    bool AskAboutTaken(QWidget* owner, UploadPlan& plan, const QString& folder) const;
    bool AskAboutTaken(QWidget* owner, DownloadPlan& plan) const;

    [[nodiscard]] QString GetFile(TransferKind kind) const; // of this person at this address
    [[nodiscard]] QString GetWorkFolder(TransferKind kind) const;
    void Save();
    using Saved = std::optional<std::vector<COnlineTransferEntry>>; // nothing: the file was damaged
    void Load(TransferKind kind);
    void TakeSaved(TransferKind kind, const QString& path, const Saved& entries);
    void TellOnce();
    void TellFailures();

    COnlineAccountInfo& m_account;
    CDataManager& m_dataManager;
    COnlineItemOperations& m_operations;
    orv::UiPort m_port{this};
    Side m_uploads{TransferKind::Upload}, m_downloads{TransferKind::Download};
    std::shared_ptr<CTransferWork> m_work; // the workers share it
    QString m_user;                        // whose queues these are; empty: nobody's
    int m_session = 0;                     // counts the sign-ins
    int m_loading = 0;                     // queues whose files are being read: they mustn't be written
    int m_batch = 0;
    std::set<std::pair<QString, QString>> m_goesOn; // at the next sign-in, without a question: both places
    QStringList m_failed;                           // to be told, with the reasons
    bool m_isClosing = false, m_hasTold = false;
    std::function<void()> m_closed; // when nothing runs any more
    int m_looks = 0;
    std::pair<uint64_t, QString> m_saved; // the revision, and where
    QBasicTimer m_looking, m_saving;
    QThreadPool m_files; // one after the other: saving and deleting
};
