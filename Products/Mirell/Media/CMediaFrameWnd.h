// CMediaFrameWnd: the Media window: all pictures, films and sounds of the catalog in one list, with a timeline of its
// groups and the folders that they lie in.
//
// CMediaModeViewFilter decides what is shown; the commands change the settings that it reads. News about files mark
// its answer as old, and it asks again when the window is seen.
#pragma once

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Media/CMediaModeListController.h"
#include "Products/Mirell/SecondMonitor/CSecondMonitorCommands.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/Modes.h"

class CMediaModeFolderTreeCtrl;
class CMediaModeGroupView;
class CMediaModeTopToolbar;
class COpenWithCommands;
struct PictureFolder;

class CMediaFrameWnd
    : public CModeFrameWnd
    , public IBrowser
    , public IModeFrame
    , private orv::Observer {
    Q_OBJECT

public:
    CMediaFrameWnd(const std::shared_ptr<CAssociatedModes>& group, orv::COptions* options);
    ~CMediaFrameWnd() override;

    // IModeFrame
    AppMode GetFrameMode() const override { return AppMode::Media; }
    void TakeOver(const ModeHandOver& handOver) override;

    // IBrowser
    CModeFrameWnd* GetFrameWnd() override { return this; }
    orv::COptions* GetOptions() override { return CModeFrameWnd::GetOptions(); }
    CDataManager* GetDataManager() override;
    IFileList* GetFileListController() override { return m_list.get(); }
    orv::RegKey GetSectionKey() const override;
    CDirRefTable GetEntries(EntrySource source, Which which) const override;
    int GetSelectedCount(EntrySource source) const override;
    DirEntryRefCountPtr GetFocusedEntry(EntrySource source) const override;
    CSelectionProperties GetSelectionProperties(EntrySource source) const override;
    void SelectEntries(const CDirRefTable& entries) override;
    void OnDirEntriesAdded(const CDirRefTable& entries) override;
    void OnDirEntriesDeleted(const CDirRefTable& entries) override;
    void OnDirEntriesChanged(const CDirRefTable& entries) override;
    void OnDirEntriesReplaced(const CDirRefTable& entries) override;
    void OnDirEntrySwapped(const DirEntryRefCountPtr& old, const DirEntryRefCountPtr& by) override;
    void OnOptionsUpdated(uint64_t changes, bool rescan) override;
    void Refresh() override;
    void UpdateStatusBar() override;

protected:
    void CreateFrame() override;
    void closeEvent(QCloseEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    void CreatePanes();
    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;
    void ShowListing(const std::shared_ptr<const MediaListing>& listing);
    [[nodiscard]] QString DescribeEmptyList(bool hasAnswer);
    void ShowFolder(const PictureFolder& folder);
    void ShowGroup(int group);
    void FollowList(); // the timeline does
    void LookForLostFolders();

    // MediaCommands.cpp
    void TakeModeCommands();
    void TakeListCommands();
    void TakeArrangeCommands();
    void TakePictureCommands();
    void SwitchTo(AppMode mode);
    void OpenPictures(AppMode mode);
    void ShowSelectionInManage();
    void ShowWelcome();

    std::unique_ptr<CMediaModeViewFilter> m_filter;
    std::unique_ptr<CMediaModeListController> m_list;
    std::unique_ptr<COpenWithCommands> m_openWith;
    CSecondMonitorCommands m_secondMonitor{*this};
    std::shared_ptr<const MediaListing> m_listing; // null: none yet, or the catalog didn't answer
    CMediaModeTopToolbar* m_bar = nullptr;
    CMediaModeGroupView* m_timeline = nullptr; // these two when their panes are first seen
    CMediaModeFolderTreeCtrl* m_folders = nullptr;
    QString m_emptyFolder;     // that only leads to others
    bool m_keepsPlace = false; // the next listing is the same for people
    bool m_isJumping = false;  // the timeline has said where to
    QByteArray m_usualLayout;
    QBasicTimer m_statusGate;
    std::stop_source m_describing; // of the worker that looks at files for the status bar
};
