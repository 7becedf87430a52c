// Viewer: the window of the View mode. It pages through a listing and shows one picture of it.
//
// A window group has at most one; it is made when something is opened for the first time and only hidden when
// another mode takes over. GoToItem is the one way by which another picture comes.
#pragma once

#include "Common/Catalog/Folders/CFolderWatch.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Utils/LockedRefPtr.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/PictureView/CReadAhead.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/View/CHeldKeys.h"
#include "Products/Mirell/View/CPlayOrder.h"
#include "Products/Mirell/View/IEditSession.h"

#include <QElapsedTimer>
#include <QTimer>

class CCategoryAccelUpdater;
class CFilmStrip;
class CHistogramBar;
class CImageViewWnd;
class CMagnifyBar;
class CPageView;
class CPropertyBar2;
class CViewerStatus;
class CViewModeToolbar;

namespace orv {
class CAutoAdvanceOptions;
struct SaveAsParams;
enum class ZoomMode;
} // namespace orv

class Viewer
    : public CModeFrameWnd
    , public IBrowser {
    Q_OBJECT
public:
    Viewer(const std::shared_ptr<CAssociatedModes>& group, orv::COptions* options);
    ~Viewer() override;

    // In the group's View window, which takes the place of the one that is seen.
    static void Open(const std::shared_ptr<CAssociatedModes>& group, const CDirRefTable& listing, int index);

    // Shows the item at the index; the others are paged through.
    void OpenListing(const CDirRefTable& listing, int index);
    // The current item stays and gets company; nothing happens when it isn't among them or none of them is new.
    void CompleteListing(const CDirRefTable& listing);
    // Adds the other pictures of the current one's folder, also those that come later.
    void ShowWholeFolder();
    // Shows the first of them. False when none of them can be shown.
    enum class Placement { Replace, BeforeCurrent, AfterCurrent };
    bool OpenFiles(const QStringList& paths, Placement placement);

    [[nodiscard]] const CDirRefTable& GetListing() const { return m_listing; }
    [[nodiscard]] int GetCurrentIndex() const { return m_currentIndex; }
    [[nodiscard]] DirEntryRefCountPtr GetCurrentEntry() const { return m_listing.GetAt(m_currentIndex); }
    [[nodiscard]] CImageViewWnd* GetImageView() const { return m_view; }

    bool GoToItem(int index);
    void RemoveCurrentEntry(); // from the listing; the next one takes its place
    void ClearListing();

    void SetFullScreen(bool fullScreen);
    void LeaveForManage();                                 // with the current picture selected there
    void SetPlayKind(StepKind kind) { m_playKind = kind; } // for this window only
    void StartAdvancing();
    void StopAdvancing();

    // IBrowser
    CModeFrameWnd* GetFrameWnd() override { return this; }
    orv::COptions* GetOptions() override { return CModeFrameWnd::GetOptions(); }
    CDataManager* GetDataManager() override;
    orv::RegKey GetSectionKey() const override;
    CDirRefTable GetEntries(EntrySource source, Which which) const override;
    int GetSelectedCount(EntrySource source) const override;
    DirEntryRefCountPtr GetFocusedEntry(EntrySource source) const override;
    void SelectEntries(const CDirRefTable& entries) override;
    void OnFoldersSelected(const CDirRefTable& folders, bool withSubfolders) override; // in Manage
    IFileList* GetFileListController() override;
    void OnDirEntriesDeleted(const CDirRefTable& entries) override;
    void OnDirEntriesChanged(const CDirRefTable& entries) override;
    void OnDirEntryRenamed(const DirEntryRefCountPtr& entry) override;
    void OnVolumeChanged(const orv::Volume& volume, bool isThere) override;
    void NotifyCategoriesRefresh() override;
    void NotifyCollectionsRefresh() override;
    void OnOptionsUpdated(uint32_t changes, bool rescan) override;
    bool OnOverlayIconClicked(const DirEntryRefCountPtr& entry, QPoint at, OverlayKind kind, bool isSelected) override;
    void UpdateStatusBar() override;

    bool OnCmdMsg(int id, CmdUI* ui) override;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void changeEvent(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    // Viewer.cpp: bars, panes and settings
    void CreateFrame() override;
    void ConnectView();
    void CreateBars();
    void CreatePanes();
    void TakeWindowCommands();
    void OnToggle(int id, const std::function<bool()>& isOn, std::function<void(bool)> set, Update more = {});
    void Customize();
    void NoteLayout();
    void KeepLayout(); // for the next run
    [[nodiscard]] orv::LockedRefPtr<orv::CViewerOptions> ViewerOptions() const;

    // ViewerModes.cpp: coming, leaving, full screen
    void TakeModeCommands();
    void TakePlace();
    void CloseViewer(); // back to Manage, or the end when it was alone
    void ShowBars();

    // ViewerNavigation.cpp
    void TakeNavigationCommands();
    void SetListing(const CDirRefTable& listing, int currentIndex); // without showing another picture
    void Step(int direction);
    void ShowCurrentItem();
    void ShowStandIn(const DirEntryRefCountPtr& entry);
    void ReadAhead();
    void OnPageChanged();
    void UpdatePageView();

    // ViewerAdvancing.cpp: going on by itself
    void TakeAdvanceCommands();
    [[nodiscard]] StepKind GetPlayKind() const;
    [[nodiscard]] bool HasPages() const;
    void Advance();

    // ViewerDisplay.cpp: zoom, colours, background
    void TakeZoomCommands();
    void TakeDisplayCommands();
    void ApplyOptions();
    void ApplyColorManagementChange();
    void LoadBackgroundImage();
    void ApplyZoomMode(); // to a new picture
    void RestorePanPosition();
    void AskForZoom();
    void StepZoom(int direction, std::optional<QPointF> position = {});
    void TellZoom();

    // ViewerInput.cpp
    void TakeHeldCommands();
    bool TakeArrow(const QKeyEvent& event);
    void KeyboardPanStep();
    enum class Menu { Picture, Selection, Rating, Label }; // as they stand in their file
    void ShowMenu(QPoint globalPosition, Menu which = Menu::Picture);
    void BeginDragImage();

    // ViewerNews.cpp
    void WatchCurrentFolder();
    void OnFolderChanged(const FolderChanges& changes);
    void OnFilesChanged(const CDirRefTable& entries); // their pixels too
    void ReloadCurrentImage();
    [[nodiscard]] QString DescribeProblem() const; // of a picture that is damaged or gone

    // ViewerFiles.cpp
    void TakeFileCommands();
    void TakeMarkCommands();
    void TakeClipboardCommands();
    [[nodiscard]] Update IfFileCan(bool EntryCapabilities::*can) const;
    void RenameCurrent();
    void SetCurrentCaption();
    void RotateByOrientation();
    void AutoAdvanceAfterChange(orv::Option<bool> orv::CAutoAdvanceOptions::*advances);
    void Mark(const QString& name, orv::Option<bool> orv::CAutoAdvanceOptions::*advances,
        const std::function<bool(IDirEntry&)>& change);
    void Paste();

    // ViewerSaving.cpp
    void TakeSavingCommands();
    void SaveImage(bool silent);
    void SaveClipboardImage(const QImage& picture);
    bool Save(orv::SaveAsParams& params);

    CDirRefTable m_listing;
    int m_currentIndex = -1;
    bool m_showsWholeFolder = false;
    bool m_isOwnListing = false;   // the person has added or taken out files: it follows no folder any more
    bool m_isCurrentGone = false;  // the file; its picture stays until the user goes on
    DirEntryRefCountPtr m_deleted; // here, last

    CPlayOrder m_order;
    StepKind m_direction = StepKind::Next; // in which the user moves
    std::optional<StepKind> m_playKind;    // instead of the one of the settings
    QTimer m_advanceTimer;
    bool m_isAdvancing = false, m_isPaused = false;

    const std::unique_ptr<IEditSession> m_editSession = std::make_unique<CNoEditSession>();
    CImageViewWnd* m_view = nullptr;
    CViewModeToolbar* m_toolBar = nullptr;
    CViewerStatus* m_status = nullptr;
    CFilmStrip* m_filmStrip = nullptr;
    CPropertyBar2* m_properties = nullptr;
    CHistogramBar* m_histogram = nullptr;
    CMagnifyBar* m_magnifier = nullptr;
    CPageView* m_pages = nullptr;
    std::unique_ptr<CCategoryAccelUpdater> m_categoryKeys;
    QByteArray m_layoutBeforeFullScreen, m_placeBeforeFullScreen;
    bool m_wasMaximized = false;

    orv::ZoomMode m_zoomMode{}; // that the next picture begins with
    bool m_isZoomLocked = false;
    bool m_awaitsPanPosition = false; // until the size of a new picture is known

    CHeldKeys m_heldKeys;
    QPoint m_heldNavigation; // -1 to 1 on each axis
    QTimer m_panTimer;
    QElapsedTimer m_sincePanStep;
    bool m_holdsFullPath = false;

    bool m_isSaving = false;
    DirEntryRefCountPtr m_lastSaved;
    orv::CThreadStore m_listingThreads, m_standInThreads;
    CReadAhead m_readAhead;

    DirEntryRefCountPtr m_watchedFolder;
    std::unique_ptr<CFolderWatch> m_watch; // last: its thread ends first
};
