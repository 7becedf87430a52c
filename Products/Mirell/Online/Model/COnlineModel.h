// COnlineModel: the online storage of whoever is signed in: its folders and files, what can be done with them, and
// their transfers.
//
// Its files are entries like all others, below GetRoot(): lists and trees show them, with thumbnails, and workers may
// list them with EnumerateChildren. A rename or a move keeps the entry.
//
// User-interface thread only, and no call waits for the service. What was asked for comes later, by signals.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Online/Model/COnlineDataTree.h"
#include "Products/Mirell/Online/Model/COnlineItemOperations.h"
#include "Products/Mirell/Online/Model/COnlineSyncList.h"
#include "Products/Mirell/Online/Model/COnlineTransferController.h"

#include <QObject>
#include <QTimer>

class CDataManager;

namespace orv {
class Image;
}

class COnlineModel final
    : public QObject
    , public IOnlineStorage {
    Q_OBJECT

public:
    COnlineModel(COnlineAccountInfo& account, CDataManager& dataManager);
    ~COnlineModel() override;

    [[nodiscard]] static COnlineModel* Get(); // of whoever is signed in; else null
    [[nodiscard]] static bool IsOnline(const IDirEntry& entry) { return COnlineDataTree::Get().Has(entry.GetPath()); }
    [[nodiscard]] COnlineItemOperations& Operations() { return m_operations; }

    // ---- what is there
    [[nodiscard]] DirEntryRefCountPtr GetRoot() const;
    [[nodiscard]] DirEntryRefCountPtr GetShownFolder() const;
    [[nodiscard]] CDirRefTable GetChildren(const DirEntryRefCountPtr& folder) const; // what is known of them
    [[nodiscard]] bool IsLoaded(const DirEntryRefCountPtr& folder) const;
    [[nodiscard]] bool IsLoading(const DirEntryRefCountPtr& folder) const;
    [[nodiscard]] OnlineItem GetItem(const DirEntryRefCountPtr& entry) const; // public or not, what is done with it
    void Load(const DirEntryRefCountPtr& folder);                             // unless it is known
    void Refresh(const DirEntryRefCountPtr& folder);                          // known or not; the account's space, too
    void Browse(const DirEntryRefCountPtr& folder); // loads it, and it is the one that is shown

    // ---- changes. `done` gets a sentence for people; an empty one when all was done. Ask before.
    using Done = COnlineItemOperations::Done;
    void CreateFolder(const QString& path, const Done& done);
    void Rename(const QString& path, const QString& name, const Done& done);
    void Delete(const QStringList& paths, const Done& done);
    // These ask themselves where they must, and tell only what went wrong, by Failed.
    // `moved`: some of them are there now.
    void CopyOrMove(
        QWidget* owner, const CDirRefTable& entries, const DirEntryRefCountPtr& folder, bool moves,
        const std::function<void()>& moved = [] {});
    void SetPublic(const DirEntryRefCountPtr& folder, bool isPublic);
    [[nodiscard]] QString GetPublicLink(const DirEntryRefCountPtr& folder) const; // empty: it has none
    // A sentence for people when the service can't keep such a name; else empty.
    [[nodiscard]] static QString CheckName(const QString& name, bool isFolder);

    // The picture may be null. 0: nothing was asked for.
    using Preview = std::function<void(const std::shared_ptr<orv::Image>&, const QString& problem)>;
    uint32_t LoadPreview(const DirEntryRefCountPtr& file, const Preview& done);
    void CancelPreview(uint32_t request);

    // ---- transfers. Folders go with all that is in them.
    [[nodiscard]] UploadType GetUsualUploadType() const { return m_transfers.GetUsualUploadType(); }
    // True: some are on their way.
    bool UploadEntries(QWidget* owner, const CDirRefTable& entries, const DirEntryRefCountPtr& folder);
    bool DownloadEntries(QWidget* owner, const CDirRefTable& entries, const DirEntryRefCountPtr& localFolder);
    // What dropping and pasting means between any two places, if one of them is online. False: neither is.
    bool Transfer(QWidget* owner, const CDirRefTable& entries, const DirEntryRefCountPtr& folder, bool moves,
        const std::function<void()>& began);

    // ---- pairs of folders that are kept the same. Their list comes from its file soon after the sign-in.
    [[nodiscard]] COnlineSyncList& GetSyncList() { return m_syncList; }
    void SaveSyncList(); // after each change
    // False: one runs already. SyncEnded comes later, in any other case; Failed has told by then what wasn't done.
    bool StartSync(const std::vector<int>& ids);
    void CancelSync();
    [[nodiscard]] bool IsSyncing() const { return m_sync != 0; }

    // ---- IOnlineStorage
    void OnSignedIn() override;
    [[nodiscard]] bool MayEnd(OnlineLeave why, QWidget* owner) override;
    void End(OnlineLeave why, std::function<void()> then) override;
    bool OfferPausedTransfers(QWidget* owner) override;
    [[nodiscard]] IOnlineTransfers& Transfers() override { return m_transfers; }
    [[nodiscard]] OnlineFolder GetCurrentFolder() const override;
    void OpenFolder(const QString& path) override;
    void ReadAgain(const std::vector<uint32_t>& folderIds) override;
    void ListFolders(const QString& path, std::function<void(orv::Result<std::vector<OnlineFolder>>)> then) override;
    void Upload(const CDirRefTable& files, const QString& folder, UploadType type,
        std::function<void(std::vector<uint32_t>)> then) override;

Q_SIGNALS:
    void TreeReplaced(); // somebody has signed in or out: all entries of before are gone
    void ShownFolderChanged();
    void FoldersChanged(const DirEntryRefCountPtr& parent); // some came or went, or are known only now
    void ItemsChanged(const CDirRefTable& entries);         // access, or what is done with them
    void PicturesMissed(const CDirRefTable& files);         // small ones that may come now, or are others
    void Failed(const QString& why);                        // a sentence for people; nobody has shown it yet
    void SyncListChanged();
    void SyncEnded(bool isDone);

private:
    void OnTreeChanged(const COnlineDataTree::Change& change);
    void OnMoved(const COnlineDataTree::Change& change);
    void AskForMissedPictures();
    void TellFailure(const QString& why);
    void TellUnreadFolder(OnlineProblem problem);
    [[nodiscard]] QString GetSyncFile() const;
    [[nodiscard]] QString ToPath(const QString& folder) const; // of "Holiday/Rome"
    [[nodiscard]] std::optional<QStringList> AskAboutTaken(
        QWidget* owner, const QStringList& paths, const QString& folder, QStringList& going) const;

    static inline COnlineModel* s_open = nullptr;

    COnlineAccountInfo& m_account;
    CDataManager& m_dataManager;
    orv::UiPort m_port{this};
    COnlineItemOperations m_operations;
    COnlineTransferController m_transfers;
    COnlineSyncList m_syncList;
    DirEntryRefCountPtr m_shown;
    QTimer m_askingAgain;
    QString m_lostUser;       // whose session the service has ended
    bool m_isOfferDue = true; // of paused transfers
    orv::ThreadId m_sync = 0; // while it runs
    QThreadPool m_files;      // the list's, one after the other
    orv::CThreadStore m_threads;
};
