#include "Products/Mirell/Trees/CFolderTreeCtrl.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CFileOperationOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/CCutWatch.h"
#include "Products/Mirell/Controls/CTickingDelegate.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/FileOperations/CMyDropTargetHandler.h"
#include "Products/Mirell/FileOperations/FileNames.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/OptionsChange.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QScrollBar>

CFolderTreeCtrl::CFolderTreeCtrl(IBrowser& browser, CFolderTree* tree, QWidget* parent)
    : CBaseTreeCtrl(parent)
    , m_browser(browser)
    , m_tree(tree)
{
    tree->setParent(this);
    setModel(tree);
    setItemDelegate(new CTickingDelegate(this));
    ApplyOptions();
    TakeCommands();
    KeepPlace();
    connect(tree, &CFolderTree::RenameWanted, this, &CFolderTreeCtrl::RenameFolder,
        Qt::QueuedConnection); // the field has closed before anything is asked
    connect(&CCutWatch::Get(), &CCutWatch::Changed, viewport(), qOverload<>(&QWidget::update));
    connect(this, &CBaseTreeCtrl::TargetChanged, &browser.GetFrameWnd()->Actions(), &CommandActions::ScheduleUpdate);
    connect(selectionModel(), &QItemSelectionModel::selectionChanged, this, &CBaseTreeCtrl::TargetChanged);
    connect(tree, &CFolderTree::rowsInserted, this, [this](const QModelIndex& parent) {
        if (!parent.isValid()) // a volume or a favourite may hold what is shown
            m_port.Post([this] { FollowFilter(); });
    });
    for (const auto changed : {&CFolderTree::rowsInserted, &CFolderTree::rowsRemoved})
        connect(tree, changed, this, [this] { // what is shown may have moved to another branch
            m_port.Post([this] {
                if (!selectionModel()->hasSelection() && !m_browser.GetBrowsedFolders().IsEmpty())
                    FollowFilter();
            });
        });
    connect(this, &CBaseTreeCtrl::SelectionChosen, this, [this] {
        if (m_tree->GetEntry(currentIndex()) == m_deletedFrom)
            m_deletedFrom = {};
        if (const CDirRefTable folders = GetSelectedFolders();
            !folders.IsEmpty() || m_browser.GetViewFilter()->GetState().IsCombined())
            m_browser.OnFoldersSelected(folders);
        else
            FollowFilter(); // the last tick was taken away
    });
    connect(browser.GetViewFilter(), &CViewFilter::StateChanged, this, &CFolderTreeCtrl::FollowFilter);
    FollowFilter();
}

CFolderTreeCtrl::~CFolderTreeCtrl()
{
    m_port.Close();
}

// While a name is typed, the view would go back to the current folder, which may be far from that.
void CFolderTreeCtrl::scrollTo(const QModelIndex& index, ScrollHint hint)
{
    if (state() != EditingState)
        CBaseTreeCtrl::scrollTo(index, hint);
}

// What people look at stays under the pointer, whatever comes or goes above it. The name they are typing and the folder
// they are at also stay in sight when others come before them, or when a new name moves them.
void CFolderTreeCtrl::KeepPlace()
{
    struct Place {
        QPersistentModelIndex top, own;
        int y = 0;
    };
    const auto isInSight = [this](const QModelIndex& index) { return viewport()->rect().contains(visualRect(index)); };
    const auto place = std::make_shared<Place>();
    connect(m_tree, &CFolderTree::ListingComes, this, [=, this](const DirEntryRefCountPtr& folder) {
        const QModelIndex first = indexAt({0, 0});
        const auto* const name = state() == EditingState ? viewport()->findChild<QLineEdit*>() : nullptr;
        const QModelIndex own = name ? indexAt(name->geometry().center()) : currentIndex();
        const bool mayMove = own.isValid() && m_tree->GetEntry(own.parent()) == folder && isInSight(own);
        *place = {first, mayMove ? own : QModelIndex(), visualRect(first).top()};
    });
    connect(m_tree, &CFolderTree::ListingCame, this, [=, this] {
        const QRect now = visualRect(place->top);
        if (const int moved = now.top() - place->y; now.isValid() && moved != 0)
            verticalScrollBar()->setValue(
                verticalScrollBar()->value() + moved / (verticalScrollMode() == ScrollPerItem ? now.height() : 1));
        if (place->own.isValid() && !isInSight(place->own))
            CBaseTreeCtrl::scrollTo(place->own);
    });
}

void CFolderTreeCtrl::ApplyOptions()
{
    {
        const auto options = m_browser.GetOptions()->Get<orv::CFolderTreeOptions>().Lock();
        SetTicking(options->showFolderTreeEasySelect,
            options->enableFolderTreeEasySelectTooltip ? BoxTip::Explains : BoxTip::None);
    }
    if (LastOptionsChange().Has(&orv::CFolderTreeOptions::folderTreeShowExcludedOverlay)
        || LastOptionsChange().Has(&orv::CBrowserOptions::showArchivesInTree)
        || LastOptionsChange().mask & OptionsChanged::Exclusions)
        m_tree->RefreshAll();
    viewport()->update();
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
    if (m_deletedFrom && !shown.IsEmpty() && shown[0] != m_deletedFrom
        && !orv::IsBelowFolder(shown[0]->GetPath(), m_deleted->GetPath()))
        m_deletedFrom = {}; // who comes back from elsewhere has chosen it
    for (const auto& folder : shown)
        m_tree->LookForArrow(folder);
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
        return [this, can](CmdUI& ui) { ui.enabled = Can(GetChosenIndex(), can); };
    };
    const auto target = [this] { return CDirRefTable({GetTargetFolder()}); };
    constexpr struct {
        FileTransfer transfer;
        int toClipboard, toFolder;
        bool EntryCapabilities::*can;
    } transfers[] = {{FileTransfer::Move, Cmd::Cut, Cmd::MoveToFolder, &EntryCapabilities::canMove},
        {FileTransfer::Copy, Cmd::Copy, Cmd::CopyToFolder, &EntryCapabilities::canCopy}};
    for (const auto& each : transfers) {
        On(
            each.toClipboard, [=] { CCutWatch::Get().PutSelectionOnClipboard(target(), each.transfer); },
            folderCan(each.can));
        On(
            each.toFolder, [=, this] { CFileOperation::TransferTo(m_browser, target(), each.transfer); },
            folderCan(each.can));
    }
    for (const int paste : {Cmd::Paste, Cmd::PasteIntoFolder})
        On(
            paste, [this] { CFileOperation::PasteClipboardFiles(m_browser, GetTargetFolder()); },
            [this](CmdUI& ui) { ui.enabled = GetTargetFolder() && ClipboardHasPasteableData(); });
    On(
        Cmd::Delete,
        [=, this] {
            m_deleted = GetTargetFolder();
            m_deletedFrom = m_tree->GetEntry(GetChosenIndex().parent());
            const auto isAsking = std::make_shared<bool>(true);
            CFileOperation::Delete(
                m_browser, target(), QApplication::keyboardModifiers() & Qt::ShiftModifier, [this, isAsking] {
                    if (*isAsking) // and the answer was no
                        m_deletedFrom = {};
                });
            *isAsking = false;
        },
        [this](CmdUI& ui) { ui.enabled = CanDelete(GetChosenIndex()); });
    On(
        Cmd::Rename, [this] { edit(GetChosenIndex()); },
        [this](CmdUI& ui) { ui.enabled = GetChosenIndex().flags() & Qt::ItemIsEditable; });
    for (const int newFolder : {Cmd::NewFolder, Cmd::OtherNewFolder})
        On(
            newFolder, [this] { CreateFolderBelow(GetTargetFolder()); },
            [this](CmdUI& ui) { ui.enabled = !GetTargetFolder().IsEmpty(); });
}

// When a folder vanishes the focus falls on its neighbour, which nobody meant to paste into or to delete.
QModelIndex CFolderTreeCtrl::GetChosenIndex() const
{
    const QModelIndex target = GetTargetIndex();
    return m_hasMenu || selectionModel()->isSelected(target) ? target : QModelIndex();
}

DirEntryRefCountPtr CFolderTreeCtrl::GetTargetFolder() const
{
    const QModelIndex target = GetChosenIndex();
    return m_tree->IsGone(target) ? DirEntryRefCountPtr() : m_tree->GetEntry(target);
}

// What stands at the top stays where it is: Home, a volume, the folder of a favourite.
bool CFolderTreeCtrl::Can(const QModelIndex& index, bool EntryCapabilities::*can) const
{
    const DirEntryRefCountPtr folder = m_tree->GetEntry(index);
    if (!folder || m_tree->IsGone(index) || folder->IsVolumeRoot())
        return false;
    return (index.parent().isValid() || can == &EntryCapabilities::canCopy) && folder->GetCapabilities().*can;
}

// The folder above a deleted one takes its place in the window: Delete and Enter once too often would take all that is
// in it.
bool CFolderTreeCtrl::CanDelete(const QModelIndex& index) const
{
    return Can(index, &EntryCapabilities::canDelete)
        && (!m_deletedFrom || m_tree->GetEntry(index) != m_deletedFrom || m_hasMenu || IsChoosing());
}

void CFolderTreeCtrl::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        m_deletedFrom = {};
    CBaseTreeCtrl::mousePressEvent(event);
}

void CFolderTreeCtrl::CreateFolderBelow(const DirEntryRefCountPtr& parent)
{
    // The first thing that a new folder needs is a name.
    MakeNewFolder(this, m_threads, m_port, parent, [this](const auto& folder) { EditName(folder); });
}

void CFolderTreeCtrl::EditName(const DirEntryRefCountPtr& folder)
{
    m_tree->NavigateTo(folder, [this](const QModelIndex& index) {
        scrollTo(index);
        edit(index);
    });
}

void CFolderTreeCtrl::RenameFolder(const DirEntryRefCountPtr& folder, const QString& name)
{
    const auto askAgain = [this, port = m_port, folder] { port.Post([this, folder] { EditName(folder); }); };
    if (!CFileOperation::Rename(m_browser, folder, name, askAgain))
        askAgain();
}

void CFolderTreeCtrl::ShowContextMenu(QPoint globalPosition)
{
    if (!GetTargetIndex().isValid())
        return;
    const QScopedValueRollback hasMenu(m_hasMenu, true);
    QMenu* menu = m_browser.GetFrameWnd()->Actions().MakeMenu(GetMenuList(), this);
    menu->exec(globalPosition);
    menu->deleteLater();
}

// Dragging and dropping

QMimeData* CFolderTreeCtrl::MakeMimeData(const QModelIndexList& items) const
{
    CDirRefTable folders;
    for (const QModelIndex& item : items)
        if (Can(item, &EntryCapabilities::canMove))
            folders.Add(m_tree->GetEntry(item));
    return folders.IsEmpty() ? nullptr : MakeFileMimeData(folders).release();
}

Qt::DropAction CFolderTreeCtrl::ChooseDropAction(
    const QMimeData& data, const QModelIndex& target, Qt::DropActions possible, Qt::KeyboardModifiers modifiers) const
{
    if (!target.isValid() || m_tree->IsGone(target))
        return Qt::IgnoreAction;
    return CMyDropTargetHandler::ChooseEffect(data, m_tree->GetEntry(target)->GetPath(), possible, modifiers);
}

void CFolderTreeCtrl::Drop(const QMimeData& data, const QModelIndex& target, Qt::DropAction action)
{
    CMyDropTargetHandler::OnDrop(m_browser, data, m_tree->GetEntry(target), action);
}
