// Viewer: the View window. It holds a listing, a film strip and the properties pane; all else is its sub-modes'.
//
// A window group has at most one; it is made when something is opened for the first time and only hidden when
// another mode takes over. Features know it as IViewerHost.
#pragma once

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/Modes.h"
#include "Products/Mirell/SubModes/CViewerListing.h"
#include "Products/Mirell/SubModes/IViewerHost.h"

class CFilmStrip;
class CPropertyBar2;
class CSubModes;
struct ViewerStartOptions;

void JoinView(); // the mode, its first sub-mode and their features

class Viewer
    : public CModeFrameWnd
    , public IViewerHost
    , public IModeFrame {
    Q_OBJECT
public:
    Viewer(const std::shared_ptr<CAssociatedModes>& group, orv::COptions* options);
    ~Viewer() override;

    // For files that come from outside the program, whether the window is seen or not.
    void OpenFiles(const CDirRefTable& files, const ViewerStartOptions& how, AppMode subMode = AppMode::View);

    // IModeFrame
    AppMode GetFrameMode() const override { return AppMode::View; }
    void TakeOver(const ModeHandOver& handOver) override;
    void PrepareToEnd(std::function<void()> then) override;

    // IViewerHost
    CViewerListing& Listing() override { return m_listing; }
    void Step(int direction) override;
    QImage GetCurrentThumbnail() const override;
    AppMode GetSubMode() const override;
    IViewerSubMode& SubMode() override;
    void SwitchTo(AppMode mode) override;
    void EndSubMode() override { SwitchTo(m_origin); }
    void CloseViewer() override;
    void SetFullScreen(bool fullScreen) override;
    void AddPane(CMirellDockingControlBar* pane, std::initializer_list<ViewerPanePlace> places) override;
    void AddBar(QToolBar* bar, ViewerLayouts layouts, Qt::ToolBarArea side) override;
    void AddOverlay(QWidget* overlay, ViewerLayouts layouts) override;
    void AddStatusControl(QWidget* control, ViewerLayouts layouts) override;
    void UseLayout(ViewerLayout layout) override;
    void Customize(CMirellToolBar& bar) override;

    // IBrowser
    CModeFrameWnd* GetFrameWnd() override { return this; }
    orv::COptions* GetOptions() override { return CModeFrameWnd::GetOptions(); }
    CDataManager* GetDataManager() override { return &m_dataManager; }
    orv::RegKey GetSectionKey() const override;
    CDirRefTable GetEntries(EntrySource source, Which which) const override;
    int GetSelectedCount(EntrySource source) const override;
    DirEntryRefCountPtr GetFocusedEntry(EntrySource source) const override;
    void SelectEntries(const CDirRefTable& entries) override;
    void OnFoldersSelected(const CDirRefTable& folders, bool withSubfolders) override; // in Manage
    IFileList* GetFileListController() override;
    void OnDirEntriesDeleted(const CDirRefTable& entries) override { m_listing.OnDeleted(entries); }
    void OnDirEntriesChanged(const CDirRefTable& entries) override;
    void OnDirEntriesReplaced(const CDirRefTable& entries) override;
    void OnDirEntryRenamed(const DirEntryRefCountPtr& entry) override { m_listing.OnRenamed(entry); }
    void OnVolumeChanged(const orv::Volume& volume, bool isThere) override;
    void NotifyCategoriesRefresh() override;
    void NotifyCollectionsRefresh() override;
    void OnOptionsUpdated(uint64_t changes, bool rescan) override;
    bool OnOverlayIconClicked(const DirEntryRefCountPtr& entry, QPoint at, OverlayKind kind, bool isSelected) override;
    void UpdateStatusBar() override;

    bool OnCmdMsg(int id, CmdUI* ui) override;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    // Viewer.cpp: what it is made of
    void CreateFrame() override;
    CViewerFeature& GetFeature(std::type_index type) override;
    void TakeWindowCommands();
    void TakeListingCommands();
    void ShowBars();
    void StayOnTopAsWanted();

    // ViewerModes.cpp: coming, leaving, full screen
    void TakeModeCommands();
    [[nodiscard]] bool CanOpen(AppMode subMode, const DirEntryRefCountPtr& entry); // else the person is told
    void HandOverTo(AppMode mode);
    void KeepPlacement(); // for the next start
    void ShowFullScreen(bool fullScreen);

    // ViewerNews.cpp
    void ListenToListing();
    void UpdateTitle();

    CDataManager& m_dataManager;
    CViewerListing m_listing;
    std::unique_ptr<CSubModes> m_subModes;
    CFilmStrip* m_filmStrip = nullptr;
    CPropertyBar2* m_properties = nullptr;
    AppMode m_origin = AppMode::View; // of Edit or Develop
    AppMode m_cameFrom = AppMode::None;
    AppMode m_previous = AppMode::None; // the mode that was seen before this one
    QByteArray m_placeBeforeFullScreen;
};
