// What the file list does with files: names, folders, clipboard, dragging, deleting, turning.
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
        Cmd::PasteIntoFolder, [this] { Paste(GetFocusedItem()); },
        [this](CmdUI& ui) {
            const auto entry = GetFocusedItem();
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
            const auto entry = GetFocusedItem();
            ui.enabled = entry && CanRename(*entry) && GetSelectionFacts().can.canRename;
        });
    for (const int newFolder : {Cmd::NewFolder, Cmd::OtherNewFolder})
        On(
            newFolder, [this] { CreateNewFolder(); }, hasFolder);

    const auto hasPictures = [this](CmdUI& ui) { ui.enabled = GetSelectionFacts().CanBeTurned(); };
    On(
        Cmd::TurnRight, [this] { CRotateCommand::Rotate(GetBrowser(), GetSelection(), 90); }, hasPictures);
    On(
        Cmd::TurnLeft, [this] { CRotateCommand::Rotate(GetBrowser(), GetSelection(), 270); }, hasPictures);
}

// Names and folders

bool CFileListController::CanRename(const IDirEntry& entry) const
{
    return entry.GetCapabilities().canRename;
}

void CFileListController::RenameFocused()
{
    GetListCtrl()->BeginLabelEdit(GetListCtrl()->GetFocusRow());
}

bool CFileListController::RenameEntry(const DirEntryRefCountPtr& entry, const QString& name)
{
    return CFileOperation::Rename(
        GetBrowser(), entry, name, [this, entry] { GetListCtrl()->BeginLabelEdit(FindRow(entry)); });
}

void CFileListController::CreateNewFolder()
{
    if (const DirEntryRefCountPtr parent = GetBrowser().GetSingleFolder())
        MakeNewFolder(GetListCtrl(), m_threads, m_port, parent, [this](const auto& folder) {
            if (FileTypeFilter(*GetBrowser().GetOptions()).Shows(*folder))
                SelectWhenListed(CDirRefTable({folder}), Then::Rename);
            else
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
    const CDirRefTable selection = GetSelection();
    if (selection.IsEmpty())
        return;
    auto* drag = new QDrag(GetListCtrl());
    drag->setMimeData(MakeFileMimeData(selection).release());
    if (QApplication::mouseButtons() & Qt::RightButton)
        CMyDropTargetHandler::AskOnDrop(*drag->mimeData());
    drag->setPixmap(MakeDragPicture(selection.GetCount()));
    drag->setHotSpot({-8, -8});
    drag->exec(Qt::CopyAction | Qt::MoveAction | Qt::LinkAction, Qt::MoveAction);
}

// The picture under the pointer, with the number of files when there are several.
QPixmap CFileListController::MakeDragPicture(int count) const
{
    constexpr int size = 96;
    const double ratio = GetListCtrl()->devicePixelRatioF();
    QPixmap picture(QSize(size, size) * ratio);
    picture.setDevicePixelRatio(ratio);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    const ListLayout::Position item = GetListCtrl()->Layout().Locate(GetListCtrl()->GetFocusRow());
    const QImage thumbnail = GetThumbnail(item);
    QRect place(0, 0, size, size);
    if (!thumbnail.isNull()) {
        place = QRect(QPoint(), thumbnail.size().scaled(size, size, Qt::KeepAspectRatio));
        painter.setOpacity(0.85);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(place, thumbnail);
        painter.setOpacity(1);
    } else {
        place = QRect(0, 0, 48, 48);
        ThemeIcon(GetThumbnailFacts(item).icon).paint(&painter, place);
    }
    if (count > 1) {
        const QString text = QLocale().toString(count);
        const int width = painter.fontMetrics().horizontalAdvance(text) + 12;
        const QRect badge(place.right() - width - 2, place.top() + 4, width, 20);
        Look::Box(painter, badge, Look::Accent(), {}, 10);
        painter.setPen(Look::OnAccent());
        painter.drawText(badge, Qt::AlignCenter, text);
    }
    return picture;
}

DirEntryRefCountPtr CFileListController::GetDropFolder(int row) const
{
    const DirEntryRefCountPtr entry = GetEntry(row);
    return entry && entry->IsFolder() ? entry : GetBrowser().GetSingleFolder();
}

bool CFileListController::TakesDrop(const QMimeData& data, int row) const
{
    const DirEntryRefCountPtr entry = GetEntry(row);
    if (const auto item = GetCatalogItem(data))
        return item->TakesPictures() && entry && !IsExcluded(*entry);
    return data.hasUrls() && entry && entry->IsFolder();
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
    // From a tree of the catalog: the whole selection gets it when it lands on one of its pictures.
    if (const auto item = GetCatalogItem(data)) {
        const CDirRefTable target({GetEntry(row)});
        const bool isSelected = GetSelection().Find(target[0]) >= 0;
        ChangeAssignment(GetBrowser(), *item, isSelected ? GetSelection() : target, Assignment::Give);
        return;
    }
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
