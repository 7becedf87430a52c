// CFileListController: the file list of a Manage window, with the commands that work on it.
//
//     m_fileList = std::make_unique<CFileListController>(*this);
//     setCentralWidget(m_fileList->CreateWindows(this));
//
// The window puts it into its OnCmdMsg; the view filter hands it every listing. Ratings, labels and tags are written by
// a worker: the list shows them at once.
#pragma once

#include "Common/Settings/ModeOptions.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Utils/Observable.h"
#include "Products/Mirell/Chrome/CommandTarget.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/FileList/CExcludedDriveWarning.h"
#include "Products/Mirell/FileList/CFileListControllerBase.h"
#include "Products/Mirell/FileList/CListSelectionCommands.h"
#include "Products/Mirell/ViewFilter/CatalogSelection.h"
#include "Products/Mirell/ViewFilter/FileTypeFilter.h"

class CWrapperWnd;

class CFileListController
    : public CFileListControllerBase
    , public CommandTarget
    , private orv::Observer {
    Q_OBJECT

public:
    explicit CFileListController(IBrowser& browser);
    ~CFileListController() override;

    QWidget* CreateWindows(QWidget* parent);
    void FocusList() override;
    void Refresh() override;
    [[nodiscard]] CWrapperWnd* GetWrapper() const { return m_wrapper; }

    // Called by the view filter.
    void ApplyGroupedListing(std::shared_ptr<CGroupTable> groups, Keep keep) override;
    void SetTitle(const QString& title) override;
    void SetEmptyMessage(const QString& text) override;
    void ShowBusyIndicator(bool busy) override;
    void CheckExcludedDrives(const CDirRefTable& folders) override { m_driveWarning.CheckExcludedDrives(folders); }
    void SelectWhenListed(const CDirRefTable& entries, Then then = Then::Nothing) override;

    // Which files are shown at all. The caption is empty when all are.
    void ViewBy(::ViewBy viewBy, const CatalogItem& item = {}); // a category or a collection
    [[nodiscard]] QString GetViewByCaption() const;
    void OnFilterChosen() { m_hasNewFilter = true; } // before the window lists again

    [[nodiscard]] bool HasColumns() const;
    void ChooseColumns(QWidget* owner = nullptr); // of the question; without one, the list's window

    // What a command for pictures means: the selection, or that of the basket that has the keyboard.
    [[nodiscard]] bool IsBasketMeant() const;
    [[nodiscard]] CDirRefTable GetMeantFiles() const;
    [[nodiscard]] CSelectionProperties GetMeantFacts() const;

    // Of those. What the catalog doesn't take is shown as it was.
    void SetRating(int rating);
    void SetLabel(const QString& label);
    void ToggleTag(); // tags all unless all are tagged
    void ChangeEntries(const CDirRefTable& entries, const std::function<bool(IDirEntry&)>& change) override;

    // Files. What takes time runs on workers; see CFileOperation.
    void CreateNewFolder();
    void RenameFocused();
    void CopyToClipboard(FileTransfer transfer);
    void Paste(const DirEntryRefCountPtr& folder);
    void DeleteSelection();
    void TransferSelectionTo(FileTransfer transfer);  // asks for the folder
    void ShellOpen(const DirEntryRefCountPtr& entry); // with the program that the desktop has for it

    void OnSelectionChanged() override;
    void OnFocusChanged(const DirEntryRefCountPtr& entry) override;
    void ActivateSelection() override;
    void OnContextMenu(QPoint globalPosition, MenuPlace place) override;
    [[nodiscard]] bool CanRename(const IDirEntry& entry) const override;
    bool RenameEntry(const DirEntryRefCountPtr& entry, const QString& name) override;
    bool OnOverlayClick(int row, OverlayKind kind, int star, QPoint globalPosition) override;
    bool OnOverlayContextMenu(int row, OverlayKind kind, QPoint globalPosition) override;
    void OnHotItemChanged(const DirEntryRefCountPtr& entry) override;
    [[nodiscard]] bool IsCut(int row) const override;
    void BeginDrag() override;
    [[nodiscard]] Qt::DropAction ChooseDropAction(
        const QMimeData& data, int row, Qt::DropActions possible, Qt::KeyboardModifiers modifiers) const override;
    [[nodiscard]] bool TakesDrop(const QMimeData& data, int row) const override;
    void Drop(const QMimeData& data, int row, Qt::DropAction action) override;
    [[nodiscard]] bool CanReorder() const override;
    void MoveSelectionTo(int row) override;

private:
    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;
    void FindExcludedFolders();
    void TakeListCommands();
    void ChooseInfoLines();
    void TakeViewCommands();
    void TakeArrangeCommands();
    void TakeAssignCommands();
    void AdvanceAfter(orv::Option<bool> orv::CAutoAdvanceOptions::*change); // to the next item, when people want it
    void ShowDesktopMenu(QPoint globalPosition);
    void TakeFileCommands();

    [[nodiscard]] DirEntryRefCountPtr GetDropFolder(int row) const; // the folder under the pointer, or the shown one

    CListSelectionCommands m_selectionCommands{*this};
    orv::CThreadStore m_threads; // write into the catalog
    std::shared_future<void> m_lastChange;
    CDirRefTable m_selectWhenListed;
    uint64_t m_selectionAtWish = 0; // its revision
    CExcludedDriveWarning m_driveWarning{GetBrowser()};
    CWrapperWnd* m_wrapper = nullptr; // the window's
    orv::ThreadId m_exclusionSearch = 0;
    bool m_thenRename = false;
    bool m_isRefreshing = false;
    bool m_hasNewFilter = false; // its listing is on the way
    QString m_viewByName;        // of the category or collection, when it was chosen in this run
};
