#include "Products/Mirell/Trees/CFolderTreeCtrl.h"

#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/FileOperations/CMyDropTargetHandler.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QClipboard>
#include <QMenu>
#include <QMimeData>

CFolderTreeCtrl::CFolderTreeCtrl(IBrowser& browser, CFolderTree* tree, QWidget* parent)
    : CBaseTreeCtrl(parent)
    , m_browser(browser)
    , m_tree(tree)
{
    tree->setParent(this);
    setModel(tree);
    TakeCommands();
    connect(tree, &CFolderTree::RenameWanted, this,
        [this](const auto& folder, const QString& name) { CFileOperation::Rename(m_browser, folder, name); });
    connect(this, &CBaseTreeCtrl::TargetChanged, &browser.GetFrameWnd()->Actions(), &CommandActions::ScheduleUpdate);
    connect(tree, &CFolderTree::rowsInserted, this, [this](const QModelIndex& parent) {
        if (!parent.isValid()) // a volume or a favourite may hold what is shown
            m_port.Post([this] { FollowFilter(); });
    });
    connect(this, &CBaseTreeCtrl::SelectionChosen, this, [this] {
        if (const CDirRefTable folders = GetSelectedFolders(); !folders.IsEmpty())
            m_browser.OnFoldersSelected(folders);
    });
    connect(browser.GetViewFilter(), &CViewFilter::StateChanged, this, &CFolderTreeCtrl::FollowFilter);
    FollowFilter();
}

CFolderTreeCtrl::~CFolderTreeCtrl()
{
    m_port.Close();
}

CDirRefTable CFolderTreeCtrl::GetSelectedFolders() const
{
    CDirRefTable folders;
    for (const QModelIndex& index : selectionModel()->selectedIndexes())
        folders.Add(m_tree->GetEntry(index));
    return folders;
}

void CFolderTreeCtrl::FollowFilter()
{
    const CDirRefTable shown = m_browser.GetBrowsedFolders();
    if (!shown.IsEmpty() && std::ranges::is_permutation(GetSelectedFolders(), shown))
        return; // chosen here
    clearSelection();
    SelectFrom(shown, 0);
}

// One after the other: the tree finds one way at a time.
void CFolderTreeCtrl::SelectFrom(const CDirRefTable& folders, int first)
{
    m_tree->NavigateTo(folders.GetAt(first), [=, this](const QModelIndex& index) {
        selectionModel()->setCurrentIndex(index, QItemSelectionModel::Select);
        scrollTo(index);
        SelectFrom(folders, first + 1);
    });
}

// Commands

void CFolderTreeCtrl::TakeCommands()
{
    const auto folderCan = [this](bool EntryCapabilities::*can) {
        return [this, can](CmdUI& ui) {
            const DirEntryRefCountPtr folder = GetTargetFolder();
            ui.enabled = folder && folder->GetCapabilities().*can;
        };
    };
    On(
        2103, [this] { CopyToClipboard(FileTransfer::Move); }, folderCan(&EntryCapabilities::canMove));
    On(
        2104, [this] { CopyToClipboard(FileTransfer::Copy); }, folderCan(&EntryCapabilities::canCopy));
    for (const int paste : {2105, 2108})
        On(
            paste, [this] { m_browser.GetFileListController()->Paste(GetTargetFolder()); },
            [this](CmdUI& ui) { ui.enabled = GetTargetFolder() && ClipboardHasPasteableData(); });
    On(
        2031, [this] { CFileOperation::Delete(m_browser, CDirRefTable({GetTargetFolder()})); },
        folderCan(&EntryCapabilities::canDelete));
    On(
        2032, [this] { edit(GetTargetIndex()); },
        [this](CmdUI& ui) { ui.enabled = GetTargetIndex().flags() & Qt::ItemIsEditable; });
    On(
        2025, [this] { CreateFolderBelow(GetTargetFolder()); },
        [this](CmdUI& ui) { ui.enabled = !GetTargetFolder().IsEmpty(); });
}

void CFolderTreeCtrl::CopyToClipboard(FileTransfer transfer)
{
    QApplication::clipboard()->setMimeData(MakeFileMimeData(CDirRefTable({GetTargetFolder()}), transfer).release());
}

void CFolderTreeCtrl::CreateFolderBelow(const DirEntryRefCountPtr& parent)
{
    m_threads.Start(QStringLiteral("New folder"), [this, port = m_port, parent](auto&) {
        QString error;
        const DirEntryRefCountPtr folder = CreateNewFolder(parent, &error);
        port.Post([this, parent, folder, error] {
            if (!folder) {
                MirellMessageBox(this, error.isEmpty() ? orv::Str(122024) : error);
                return;
            }
            m_tree->Refresh(parent);
            m_tree->NavigateTo(folder, [this](const QModelIndex& index) {
                scrollTo(index);
                edit(index); // the first thing that a new folder needs is a name
            });
        });
    });
}

void CFolderTreeCtrl::ShowContextMenu(QPoint globalPosition)
{
    if (!GetTargetFolder())
        return;
    QMenu* menu = m_browser.GetFrameWnd()->Actions().MakeSubMenu(410, 7, this);
    menu->exec(globalPosition);
    menu->deleteLater();
}

// Dragging and dropping

QMimeData* CFolderTreeCtrl::MakeMimeData(const QModelIndexList& items) const
{
    CDirRefTable folders;
    for (const QModelIndex& item : items)
        if (const DirEntryRefCountPtr folder = m_tree->GetEntry(item); folder->GetCapabilities().canMove)
            folders.Add(folder);
    return folders.IsEmpty() ? nullptr : MakeFileMimeData(folders).release();
}

Qt::DropAction CFolderTreeCtrl::ChooseDropAction(
    const QMimeData& data, const QModelIndex& target, Qt::DropActions possible, Qt::KeyboardModifiers modifiers) const
{
    if (!target.isValid())
        return Qt::IgnoreAction;
    return CMyDropTargetHandler::ChooseEffect(data, m_tree->GetEntry(target)->GetPath(), possible, modifiers);
}

void CFolderTreeCtrl::Drop(const QMimeData& data, const QModelIndex& target, Qt::DropAction action)
{
    CMyDropTargetHandler::OnDrop(m_browser, data, m_tree->GetEntry(target), action);
}
