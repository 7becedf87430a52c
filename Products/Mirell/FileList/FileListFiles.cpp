// What the file list does with files: names, folders, clipboard, dragging, deleting, turning.
#include "Common/DesktopParts/KeysAhead.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/CCutWatch.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/FileOperations/CMyDropTargetHandler.h"
#include "Products/Mirell/FileOperations/CRotateCommand.h"
#include "Products/Mirell/FileOperations/FileNames.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"
#include "Products/Mirell/ViewFilter/FileTypeFilter.h"

#include <QDrag>
#include <QMimeData>

void CFileListController::TakeFileCommands()
{
    connect(&CCutWatch::Get(), &CCutWatch::Changed, this, [this] {
        if (GetListCtrl())
            GetListCtrl()->viewport()->update();
    });

    const auto allCan = [this](bool EntryCapabilities::*can) {
        return [this, can](CmdUI& ui) { ui.enabled = GetSelectionFacts().can.*can; };
    };
    const auto hasFolder = [this](CmdUI& ui) { ui.enabled = !GetBrowser().GetSingleFolder().IsEmpty(); };

    On(
        Cmd::Cut, [this] { CopyToClipboard(FileTransfer::Move); }, allCan(&EntryCapabilities::canMove));
    On(
        Cmd::Copy, [this] { CopyToClipboard(FileTransfer::Copy); }, allCan(&EntryCapabilities::canCopy));
    On(
        Cmd::Paste, [this] { Paste(GetBrowser().GetSingleFolder()); },
        [this](CmdUI& ui) { ui.enabled = GetBrowser().GetSingleFolder() && ClipboardHasPasteableData(); });
    On(
        Cmd::PasteIntoFolder, [this] { Paste(GetEntry(GetMeantRow())); },
        [this](CmdUI& ui) {
            const auto entry = GetEntry(GetMeantRow());
            ui.enabled = entry && entry->IsFolder() && GetSelectedCount() > 0 && ClipboardHasPasteableData();
        });
    On(
        Cmd::CopyToFolder, [this] { TransferSelectionTo(FileTransfer::Copy); }, allCan(&EntryCapabilities::canCopy));
    On(
        Cmd::MoveToFolder, [this] { TransferSelectionTo(FileTransfer::Move); }, allCan(&EntryCapabilities::canMove));
    On(
        Cmd::Delete, [this] { DeleteSelection(); }, allCan(&EntryCapabilities::canDelete));
    On(
        Cmd::Rename, [this] { RenameFocused(); },
        [this](CmdUI& ui) {
            const auto entry = GetEntry(GetMeantRow());
            ui.enabled = entry && CanRename(*entry) && GetSelectionFacts().can.canRename;
        });
    for (const int newFolder : {Cmd::NewFolder, Cmd::OtherNewFolder})
        On(
            newFolder, [this] { CreateNewFolder(); }, hasFolder);

    const auto hasPictures = [this](CmdUI& ui) { ui.enabled = GetMeantFacts().CanBeTurned(); };
    On(
        Cmd::TurnRight, [this] { CRotateCommand::Rotate(GetBrowser(), GetMeantFiles(), 90); }, hasPictures);
    On(
        Cmd::TurnLeft, [this] { CRotateCommand::Rotate(GetBrowser(), GetMeantFiles(), 270); }, hasPictures);
}

// Names and folders

bool CFileListController::CanRename(const IDirEntry& entry) const
{
    return entry.GetCapabilities().canRename;
}

void CFileListController::RenameFocused()
{
    GetListCtrl()->BeginLabelEdit(GetMeantRow());
}

bool CFileListController::RenameEntry(const DirEntryRefCountPtr& entry, const QString& name)
{
    return CFileOperation::Rename(
        GetBrowser(), entry, name, [this, entry] { GetListCtrl()->BeginLabelEdit(FindRow(entry)); });
}

void CFileListController::CreateNewFolder()
{
    const DirEntryRefCountPtr parent = GetBrowser().GetSingleFolder();
    if (!parent)
        return;
    orv::HoldKeysForDialog(); // its name
    MakeNewFolder(GetListCtrl(), m_threads, m_port, parent, [this](const auto& folder) {
        if (FileTypeFilter(*GetBrowser().GetOptions()).Shows(*folder)) {
            SelectWhenListed(CDirRefTable({folder}), Then::Rename);
            return;
        }
        orv::LetKeysGo();
        GetBrowser().GetFrameWnd()->StatusBar()->ShowNotice(
            orv::Str(120175, "“%1” was made. The list is set to leave").arg(folder->GetDisplayName()));
    });
}

// The clipboard

void CFileListController::CopyToClipboard(FileTransfer transfer)
{
    CCutWatch::Get().PutSelectionOnClipboard(GetSelection(), transfer);
}

void CFileListController::Paste(const DirEntryRefCountPtr& folder)
{
    CFileOperation::PasteClipboardFiles(GetBrowser(), folder);
}

bool CFileListController::IsCut(int row) const
{
    return CCutWatch::Get().IsCut(GetEntry(row));
}

// Deleting, copying and moving

void CFileListController::DeleteSelection()
{
    CFileOperation::Delete(
        GetBrowser(), CDirRefTable(GetSelection()), QApplication::keyboardModifiers() & Qt::ShiftModifier);
}

void CFileListController::TransferSelectionTo(FileTransfer transfer)
{
    CFileOperation::TransferTo(GetBrowser(), CDirRefTable(GetSelection()), transfer);
}

// Dragging and dropping

void CFileListController::BeginDrag()
{
    if (GetSelection().IsEmpty())
        return;
    auto data = MakeFileMimeData(GetSelection());
    if (QApplication::mouseButtons() & Qt::RightButton)
        CMyDropTargetHandler::AskOnDrop(*data);
    DragSelection(std::move(data), Qt::CopyAction | Qt::MoveAction | Qt::LinkAction, Qt::MoveAction);
}

DirEntryRefCountPtr CFileListController::GetDropFolder(int row) const
{
    const DirEntryRefCountPtr entry = GetEntry(row);
    return entry && (entry->IsFolder() || entry->IsArchive()) ? entry : GetBrowser().GetSingleFolder();
}

bool CFileListController::TakesDrop(const QMimeData& data, int row) const
{
    if (GetCatalogItem(data))
        return TakesCatalogItem(data, row);
    const DirEntryRefCountPtr entry = GetEntry(row);
    return data.hasUrls() && entry && (entry->IsFolder() || entry->IsArchive());
}

Qt::DropAction CFileListController::ChooseDropAction(
    const QMimeData& data, int row, Qt::DropActions possible, Qt::KeyboardModifiers modifiers) const
{
    if (GetCatalogItem(data))
        return TakesDrop(data, row) ? Qt::CopyAction : Qt::IgnoreAction;
    const DirEntryRefCountPtr folder = GetDropFolder(row);
    return folder ? CMyDropTargetHandler::ChooseEffect(data, folder->GetPath(), possible, modifiers) : Qt::IgnoreAction;
}

void CFileListController::Drop(const QMimeData& data, int row, Qt::DropAction action)
{
    if (GetCatalogItem(data))
        return GiveCatalogItem(data, row);
    if (const DirEntryRefCountPtr folder = GetDropFolder(row))
        CMyDropTargetHandler::OnDrop(GetBrowser(), data, folder, action);
}

// Own order

bool CFileListController::CanReorder() const
{
    const CViewFilter* filter = GetBrowser().GetViewFilter(); // a window makes its list before its filter
    return filter && filter->HasCustomOrder();
}

void CFileListController::MoveSelectionTo(int row)
{
    GetBrowser().GetViewFilter()->MoveEntries(CDirRefTable(GetSelection()), row);
}
