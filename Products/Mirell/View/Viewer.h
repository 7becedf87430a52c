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
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/View/CReadAhead.h"

#include <QBasicTimer>

class CFilmStrip;
class CHistogramBar;
class CImageViewWnd;
class CPageView;
class CPropertyBar2;
class CZoomSlider;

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

    [[nodiscard]] const CDirRefTable& GetListing() const { return m_listing; }
    [[nodiscard]] int GetCurrentIndex() const { return m_currentIndex; }
    [[nodiscard]] DirEntryRefCountPtr GetCurrentEntry() const { return m_listing.GetAt(m_currentIndex); }
    [[nodiscard]] CImageViewWnd* GetImageView() const { return m_view; }

    bool GoToItem(int index);
    void GoToNext() { Step(1); }
    void GoToPrevious() { Step(-1); }
    void RemoveCurrentEntry(); // from the listing; the next one takes its place

    void SetFullScreen(bool fullScreen);
    void LeaveForManage(); // with the current picture selected there
    void StartAdvancing();
    void StopAdvancing();

    // IBrowser
    CModeFrameWnd* GetFrameWnd() override { return this; }
    orv::COptions* GetOptions() override { return CModeFrameWnd::GetOptions(); }
    CDataManager* GetDataManager() override;
    CDirRefTable GetEntries(EntrySource source, Which which) const override;
    int GetSelectedCount(EntrySource source) const override;
    DirEntryRefCountPtr GetFocusedEntry(EntrySource source) const override;
    void SelectEntries(const CDirRefTable& entries) override;
    void OnFoldersSelected(const CDirRefTable& folders, bool withSubfolders) override; // in Manage
    CFileListController* GetFileListController() override;
    void OnDirEntriesDeleted(const CDirRefTable& entries) override;
    void OnDirEntriesChanged(const CDirRefTable& entries) override;
    void OnDirEntryRenamed(const DirEntryRefCountPtr& entry) override;
    void UpdateStatusBar() override;

    bool OnCmdMsg(int id, CmdUI* ui) override;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    void CreateFrame() override;
    void CreateBars();
    void CreatePanes();
    void ApplyOptions();
    void KeepLayout() const;

    void WatchCurrentFolder();
    void OnFolderChanged(const FolderChanges& changes);
    void ShowState(); // of a picture that is damaged or gone
    [[nodiscard]] QString DescribeError() const;

    // ViewerNavigation.cpp
    void TakeNavigationCommands();
    void Step(int direction);
    void ShowCurrentItem();
    void ShowMenu(QPoint globalPosition, int index = 0); // 0 of the picture, 1 of the selection
    void ReadAhead();
    void OnPageChanged();
    void UpdatePageView();
    void StepZoom(int direction, std::optional<QPointF> position = {});
    void TellZoom();
    void Advance();

    // ViewerSaving.cpp
    void TakeSavingCommands();
    void SaveAs();

    [[nodiscard]] orv::LockedRefPtr<orv::CViewerOptions> ViewerOptions() const;

    CDirRefTable m_listing;
    int m_currentIndex = -1;
    int m_direction = 1; // in which the user moves

    CImageViewWnd* m_view = nullptr;
    CFilmStrip* m_filmStrip = nullptr;
    CPropertyBar2* m_properties = nullptr;
    CHistogramBar* m_histogram = nullptr;
    CPageView* m_pages = nullptr;
    CZoomSlider* m_zoomSlider = nullptr;
    QByteArray m_layoutBeforeFullScreen;
    bool m_wasMaximized = false;
    QBasicTimer m_advanceTimer;
    bool m_isAdvancing = false;
    bool m_isSaving = false;
    bool m_showsWholeFolder = false;
    orv::CThreadStore m_copyingThreads, m_listingThreads;

    CReadAhead m_readAhead;

    DirEntryRefCountPtr m_watchedFolder;
    bool m_isCurrentGone = false;          // the file; its picture stays until the user goes on
    std::unique_ptr<CFolderWatch> m_watch; // last: its thread ends first
};
