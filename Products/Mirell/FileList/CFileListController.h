// CFileListController: the file list of a Manage window, with the commands that work on it.
//
//     m_fileList = std::make_unique<CFileListController>(*this);
//     setCentralWidget(m_fileList->CreateWindows(this));
//
// The window puts it into its OnCmdMsg; the view filter hands it every listing. Ratings, labels and tags are written by
// a worker: the list shows them at once.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Utils/Observable.h"
#include "Products/Mirell/Chrome/CommandTarget.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/FileList/CExcludedDriveWarning.h"
#include "Products/Mirell/FileList/CFileListControllerBase.h"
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
    void FocusList();
    void Refresh(); // reads everything again, and lets one see that it did
    [[nodiscard]] CWrapperWnd* GetWrapper() const { return m_wrapper; }

    // Called by the view filter.
    void ApplyGroupedListing(std::shared_ptr<CGroupTable> groups, Keep keep);
    void SetTitle(const QString& title);
    void SetEmptyMessage(const QString& text);
    void ShowBusyIndicator(bool busy);
    void CheckExcludedDrives(const CDirRefTable& folders) { m_driveWarning.CheckExcludedDrives(folders); }
    // Now or in the next listing: the folder one came from, new files. An empty table: nothing any more.
    enum class Then { Nothing, Rename };
    void SelectWhenListed(const CDirRefTable& entries, Then then = Then::Nothing);

    // Which files are shown at all. The caption is empty when all are.
    void ViewBy(::ViewBy viewBy, const CatalogItem& item = {}); // a category or a collection
    [[nodiscard]] QString GetViewByCaption() const;

    void ChooseColumns();

    // Of the selection. What the catalog doesn't take is shown as it was.
    void SetRating(int rating);
    void SetLabel(const QString& label);
    void ToggleTag(); // tags all unless all are tagged
    void ChangeEntries(const CDirRefTable& entries, const std::function<bool(IDirEntry&)>& change);

    // Files. What takes time runs on workers; see CFileOperation.
    void CreateNewFolder();
    void RenameFocused();
    void CopyToClipboard(FileTransfer transfer);
    void Paste(const DirEntryRefCountPtr& folder);
    void DeleteSelection();
    void TransferSelectionTo(FileTransfer transfer); // asks for the folder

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

Q_SIGNALS:
    void SelectionChanged();                                    // also after a new listing
    void FocusedEntryChanged(const DirEntryRefCountPtr& entry); // the picture that preview and properties show
    void HotEntryChanged(const DirEntryRefCountPtr& entry);     // the preview shows it instead; empty: no more

private:
    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;
    void FindExcludedFolders();
    void ShellOpen(const DirEntryRefCountPtr& entry); // with the program that the desktop has for it
    void TakeListCommands();
    void ChooseInfoLines();
    void TakeViewCommands();
    void TakeSelectionCommands();
    void TakeArrangeCommands();
    void TakeAssignCommands();
    void TakeFileCommands();

    [[nodiscard]] DirEntryRefCountPtr GetDropFolder(int row) const; // the folder under the pointer, or the shown one
    [[nodiscard]] QPixmap MakeDragPicture(int count) const;

    orv::CThreadStore m_threads; // write into the catalog
    std::shared_future<void> m_lastChange;
    CDirRefTable m_selectWhenListed;
    CExcludedDriveWarning m_driveWarning{GetBrowser()};
    CWrapperWnd* m_wrapper = nullptr; // the window's
    orv::ThreadId m_exclusionSearch = 0;
    bool m_thenRename = false;
    bool m_isRefreshing = false;
    QString m_viewByName; // of the category or collection, when it was chosen in this run
};
