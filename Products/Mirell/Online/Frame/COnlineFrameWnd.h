// COnlineFrameWnd: the Online window: the pages of the online storage, or its folders beside those of this computer.
//
// Without an address it asks for one, and nothing else happens: no connection, no keyring, no web library.
#pragma once

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Online/Browser/IOnlineBrowseView.h"
#include "Products/Mirell/Online/Model/COnlineAccountInfo.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/Modes.h"

class CMirellMultiToggleButton;
class CMirellStatusBarAnimation;
class COnlineFrameStartingView;
class COnlineWebBrowserView;
class QLabel;
class QStackedWidget;

class COnlineFrameWnd
    : public CModeFrameWnd
    , public IBrowser
    , public IModeFrame {
    Q_OBJECT

public:
    COnlineFrameWnd(const std::shared_ptr<CAssociatedModes>& group, orv::COptions* options);
    ~COnlineFrameWnd() override;

    void ShowPages();
    void ShowFolders();
    static void SignIn(CModeFrameWnd& from); // with a dialog; where it can't be done there, the Online window opens
    static void SignOut(QWidget* owner);     // also without such a window; asks what becomes of transfers

    // IModeFrame
    AppMode GetFrameMode() const override { return AppMode::Online; }
    void TakeOver(const ModeHandOver& handOver) override;

    // IBrowser
    CModeFrameWnd* GetFrameWnd() override { return this; }
    orv::COptions* GetOptions() override { return CModeFrameWnd::GetOptions(); }
    CDataManager* GetDataManager() override;
    // News go on to the folders, as soon as they were looked at.
    void OnDirEntriesAdded(const CDirRefTable& entries) override;
    void OnFilesAppeared(const CDirRefTable& entries) override;
    void OnDirEntriesDeleted(const CDirRefTable& entries) override;
    void OnDirEntriesChanged(const CDirRefTable& entries) override;
    void OnDirEntriesReplaced(const CDirRefTable& entries) override;
    void OnDirEntryRenamed(const DirEntryRefCountPtr& entry) override;
    void OnDirEntrySwapped(const DirEntryRefCountPtr& old, const DirEntryRefCountPtr& by) override;
    void OnVolumeChanged(const orv::Volume& volume, bool isThere) override;
    void NotifyCategoriesRefresh() override;
    void NotifyCollectionsRefresh() override;
    void NotifyLabelsRefresh() override;
    void OnOptionsUpdated(uint64_t changes, bool rescan) override;

    bool OnCmdMsg(int id, CmdUI* ui) override;

protected:
    void CreateFrame() override;
    void closeEvent(QCloseEvent* event) override;

private:
    void CreateTopBar();
    void ShowMenus(); // of what is seen
    void TellFolders(const std::function<void(IBrowser&)>& news) const;
    void TakeCommands();
    void TakePageCommands();
    void FollowPages();
    void FollowAccount();

    void Start();     // from the address on
    void OpenPages(); // of the service, beginning with who is signed in there
    void ConnectTo(const QString& address);
    void ShowUnavailable(const QString& why);
    void ShowFolderPage();
    void OnSignedIn();
    void ShowStatus();
    [[nodiscard]] IOnlineStorage* Storage() const; // while somebody is signed in
    [[nodiscard]] bool HasPages() const;
    [[nodiscard]] bool SeesFolders() const;

    static inline QPointer<COnlineFrameWnd> s_open; // one window at a time shows the storage

    std::optional<OnlineService> m_service;  // that is shown
    COnlineAccountInfo* m_account = nullptr; // as soon as there is one
    QString m_folderPage;                    // whose folder the pages showed last
    bool m_isPageLate = false;               // it may still come

    QStackedWidget* m_views = nullptr;
    COnlineFrameStartingView* m_cover = nullptr;
    COnlineWebBrowserView* m_web = nullptr;
    CMirellStatusBarAnimation* m_loading = nullptr;
    std::unique_ptr<IOnlineBrowseView> m_browse; // from the first look
    QList<QAction*> m_pageMenus, m_folderMenus;
    CMirellMultiToggleButton* m_switch = nullptr;
    QLabel* m_userName = nullptr;
};
