// CBrowser: the window of the Manage mode: folders and catalog on the left, the file list in the middle.
//
// It has the list, its filter and the bars. Panes and most commands come from features, which know it as IManageHost.
// Its topics have files of their own: BrowserBars.cpp (bars, features, panes, layout), BrowserCommands.cpp (window),
// BrowserFocus.cpp (keyboard), BrowserEntries.cpp (which entries a command means), BrowserListing.cpp (what the list
// shows, in which order), BrowserItems.cpp (captions, links, signs of thumbnails), BrowserOpening.cpp (to the View mode
// and back), BrowserWork.cpp (around the long work of features).
#pragma once

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Threads/CThreadStore.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/IManagePart.h"
#include "Products/Mirell/Shell/ManagePane.h"
#include "Products/Mirell/Shell/Modes.h"

#include <QElapsedTimer>
#include <QPointer>

class CColumnKeys;
class CMirellStatusBarAnimation;
class CViewFilterCtrl;

class CBrowser
    : public CModeFrameWnd
    , public IManageHost
    , public IManagePart
    , public IModeFrame {
    Q_OBJECT
public:
    CBrowser(const std::shared_ptr<CAssociatedModes>& group, orv::COptions* options);
    ~CBrowser() override;

    void OpenStartFolder(const DirEntryRefCountPtr& folder) override;
    void BrowseAndSelectEntry(const DirEntryRefCountPtr& entry) override;
    void SwitchTo(AppMode mode) override;
    void CancelBrowseForNow() override;
    void RunPendingRescan() override;
    AppMode GetFrameMode() const override { return AppMode::Manage; }
    void TakeOver(const ModeHandOver& handOver) override;

    void AddPane(ManagePane pane) override;
    CFileListController& GetFileList() const override { return *m_fileList; }
    DirEntryRefCountPtr GetTargetFolder() const override;
    DirEntryRefCountPtr GetFolderForNewItems() const override;
    void RunPaused(const std::function<void()>& work) override;
    bool RunExclusive(const std::function<void()>& work) override;
    void BroadcastFileChanges(const FileChanges& changes, uint64_t choice) override;
    bool MayClose() override;

    void BecomePart(const QString& section) override;
    void SetNeighbour(QWidget& widget, const ManagePane& pane) override;
    void NeighbourEntriesChanged() override;

    CModeFrameWnd* GetFrameWnd() override { return this; }
    orv::COptions* GetOptions() override { return CModeFrameWnd::GetOptions(); }
    CDataManager* GetDataManager() override;
    CBrowseAndScanManager* GetBrowseAndScanManager() override { return &m_browseManager; }
    CViewFilter* GetViewFilter() override { return m_filter.get(); }
    IFileList* GetFileListController() override;
    orv::RegKey GetSectionKey() const override;

    void OnFoldersSelected(const CDirRefTable& folders, bool withSubfolders) override;
    void OnCategoriesSelected(const CatalogSelection& selection) override;
    void OnCollectionsSelected(const std::vector<CatalogItem>& collections) override;
    void OnCalendarRangesSelected(const std::vector<CalendarDateRange>& ranges) override;
    void OnSearchSelected(const CatalogQuery& query, const QString& text) override;
    void OnHistoryInvoked(const CHistoryItem& item) override;
    void OnBrowseCancelled() override;
    void ShowSearchText(const QString& text) override;
    CDirRefTable GetBrowsedFolders() const override;
    DirEntryRefCountPtr GetSingleFolder() const override;
    DirEntryRefCountPtr GetCurrentFolder() const override { return m_currentFolder; }
    void SetCurrentFolder(const DirEntryRefCountPtr& folder) override;

    CDirRefTable GetEntries(EntrySource source, Which which) const override;
    int GetSelectedCount(EntrySource source) const override;
    DirEntryRefCountPtr GetFocusedEntry(EntrySource source) const override;
    EntrySource ResolveEntrySource(EntrySource source) const override;
    CSelectionProperties GetSelectionProperties(EntrySource source = EntrySource::Selection) const override;
    FocusPaneId GetActivePane() const override { return m_active ? m_active->focus : FocusPaneId::FileList; }
    void SelectEntries(const CDirRefTable& entries) override;
    void OpenSelectionInViewer(const CDirRefTable& entries, int index) override;
    bool OnOverlayIconClicked(const DirEntryRefCountPtr& entry, QPoint at, OverlayKind kind, bool isSelected) override;
    bool ShowEntryContextMenu(const DirEntryRefCountPtr& entry, QPoint at) override;

    void OnDirEntriesAdded(const CDirRefTable& entries) override;
    void OnFilesAppeared(const CDirRefTable& entries) override;
    void OnDirEntriesDeleted(const CDirRefTable& entries) override;
    void OnDirEntriesChanged(const CDirRefTable& entries) override;
    void OnDirEntryRenamed(const DirEntryRefCountPtr& entry) override;
    void OnDirEntrySwapped(const DirEntryRefCountPtr& old, const DirEntryRefCountPtr& by) override;
    void OnVolumeChanged(const orv::Volume& volume, bool isThere) override;
    void NotifyCategoriesRefresh() override;
    void NotifyCollectionsRefresh() override;
    void NotifyLabelsRefresh() override;
    void OnOptionsUpdated(uint64_t changes, bool rescan) override;

    void Refresh() override;
    void StartScan() override;
    void ScanEntries(const CDirRefTable& entries) override;
    void UpdateStatusBar() override;

    bool OnCmdMsg(int id, CmdUI* ui) override;
    QMenu* createPopupMenu() override;

protected:
    void closeEvent(QCloseEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    static constexpr int MenuNumber = 2;

    void CreateFrame() override;
    void CreateBars();
    void CreateFeatures();
    void PlacePanes();
    void FitPanesBelow();
    void RestoreLayout();
    void KeepLayout() const;
    void RestoreFocusedEntry();
    void ShowDefaultPanes();
    void ResetToDefaultWorkspace();
    void TakeWorkspaceCommands();
    void ResetAllLayouts();
    void KeepWorkspace(const QString& name);
    void LoadWorkspace(const QString& name);
    void ManageWorkspaces();
    void Customize();
    void SetFullScreen(bool fullScreen);

    void TakeCommands();
    void TakeWindowCommands();
    void TakeListingCommands();
    [[nodiscard]] QString GetDefaultFolder();
    void BrowsePicturesLibrary();
    void TakeSortCommands();
    void PickSortField();
    void FillColumnMenu(QMenu& menu);
    void TakeItemCommands();
    void AskForLinks();
    void AskForCaptions(const CDirRefTable& files);
    void AutoRotateByExif(const CDirRefTable& pictures);
    void ShowLabelPopup(const CDirRefTable& files, const QString& current, QPoint at);
    void TakeOpenCommands();
    void BrowseAndSelect(const DirEntryRefCountPtr& entry, const CDirRefTable& chosen);
    void OpenIn(AppMode mode, const CDirRefTable& entries, int index);
    void Refuse(AppMode mode, const DirEntryRefCountPtr& entry); // documents go to their own program
    [[nodiscard]] CDirRefTable GetListedPictures() const;
    void TellViewer();
    void OpenFiles();
    void GoToFolderOfSelection();
    void TakePaneCommands();
    void CycleFocus(int direction);
    void OnFocusChanged(const QWidget* focused);
    void UpdateTaskPaneContext();
    void SetActivePane(const ManagePane* pane);
    [[nodiscard]] bool IsTreeActive() const; // of folders
    void SetMeantBasket(const ManagePane* pane);
    [[nodiscard]] bool IsNeighbourMeant() const { return m_basket && m_basket == m_neighbour.get(); }
    [[nodiscard]] const ManagePane* GetBasket() const; // one with files of this computer

    void UpdateCaption();
    void UpdateTotalSize();
    void DescribeToStatusBar();

    CBrowseAndScanManager m_browseManager;
    std::unique_ptr<CFileListController> m_fileList;
    std::unique_ptr<CViewFilter> m_filter;
    std::vector<std::unique_ptr<IManageFeature>> m_features;
    std::unique_ptr<CColumnKeys> m_columnKeys;
    std::vector<ManagePane> m_paneList;   // by rank; complete when the features are made
    const ManagePane* m_active = nullptr; // null: the file list. It stays while the focus is in no pane
    const ManagePane* m_basket = nullptr; // whose selection is meant, as long as there is one; null: the file list's
    std::unique_ptr<const ManagePane> m_neighbour; // see IManagePart
    QPointer<QWidget> m_neighbourWidget;
    QString m_section = QStringLiteral("Browser"); // of the settings
    bool m_isPart = false;                         // of another mode's window
    CMirellToolBar* m_toolBar = nullptr;
    CViewFilterCtrl* m_address = nullptr;
    CMirellStatusBarAnimation *m_browseProgress = nullptr, *m_readProgress = nullptr;
    struct Reading {
        CDirRefTable entries;
        std::shared_ptr<CFolderEnumJob> job;
    };
    std::vector<Reading> m_readings; // that the person asked for, until they end
    QByteArray m_factoryLayout;
    struct BeforeFullScreen {
        QByteArray placement, layout;
        bool hadStatusBar;
    };
    std::optional<BeforeFullScreen> m_beforeFullScreen;
    bool m_isListViewed = false; // by the View window: all of it, not a choice
    DirEntryRefCountPtr m_currentFolder;
    bool m_isPaused = false, m_isRescanPending = false;

    QBasicTimer m_statusGate;
    QElapsedTimer m_sinceInput;               // of the person, anywhere in this window
    bool m_selectsNewFiles = false;           // when they are listed
    QBasicTimer m_keepDelay;                  // until layout and selection are stored: a killed program keeps them, too
    QString m_totalSize;                      // of all that is listed; empty while it is added up
    std::stop_source m_summing, m_describing; // of the workers that look at files for the status bar
};
