// What the file list does with files: names, folders, clipboard, dragging, deleting, turning.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/BrowseForFolder.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/FileOperations/CMyDropTargetHandler.h"
#include "Products/Mirell/FileOperations/CRotateCommand.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QClipboard>
#include <QDrag>
#include <QMimeData>

using orv::Str;

void CFileListController::TakeFileCommands()
{
    const auto allCan = [this](bool EntryCapabilities::*can) {
        return [this, can](CmdUI& ui) { ui.enabled = GetSelectionFacts().can.*can; };
    };
    const auto hasFolder = [this](CmdUI& ui) { ui.enabled = !GetBrowser().GetSingleFolder().IsEmpty(); };

    On(
        2103, [this] { CopyToClipboard(FileTransfer::Move); }, allCan(&EntryCapabilities::canMove));
    On(
        2104, [this] { CopyToClipboard(FileTransfer::Copy); }, allCan(&EntryCapabilities::canCopy));
    On(
        2105, [this] { Paste(GetBrowser().GetSingleFolder()); },
        [this](CmdUI& ui) { ui.enabled = GetBrowser().GetSingleFolder() && ClipboardHasPasteableData(); });
    On(
        2108, [this] { Paste(GetFocusedItem()); },
        [this](CmdUI& ui) {
            const auto entry = GetFocusedItem();
            ui.enabled = entry && entry->IsFolder() && GetSelectedCount() > 0 && ClipboardHasPasteableData();
        });
    On(
        2033, [this] { TransferSelectionTo(FileTransfer::Copy); }, allCan(&EntryCapabilities::canCopy));
    On(
        2034, [this] { TransferSelectionTo(FileTransfer::Move); }, allCan(&EntryCapabilities::canMove));
    On(
        2031, [this] { DeleteSelection(); }, allCan(&EntryCapabilities::canDelete));
    On(
        2032, [this] { RenameFocused(); },
        [this](CmdUI& ui) {
            const auto entry = GetFocusedItem();
            ui.enabled = entry && CanRename(*entry) && GetSelectionFacts().can.canRename;
        });
    On(
        2025, [this] { CreateNewFolder(); }, hasFolder);

    const auto hasPictures = [this](CmdUI& ui) { ui.enabled = GetSelectionFacts().CanBeTurned(); };
    On(
        2155, [this] { CRotateCommand::Rotate(GetBrowser(), GetSelection(), 90); }, hasPictures);
    On(
        2156, [this] { CRotateCommand::Rotate(GetBrowser(), GetSelection(), 270); }, hasPictures);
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
    const QString newName = name.trimmed();
    const bool isBareExtension = newName == u'.' + orv::GetExtension(entry->GetName()) && newName.size() > 1;
    const int fault = newName.isEmpty() || isBareExtension ? 1118
        : newName == u"." || newName == u".."              ? 604
        : newName.contains(u'/')                           ? 1119
                                                           : 0;
    if (fault != 0) {
        MirellMessageBox(GetListCtrl(), Str(fault), MessageButtons::Ok, MessageIcon::Warning, {.title = Str(1109)});
        return false;
    }
    if (newName != entry->GetName())
        CFileOperation::Rename(
            GetBrowser(), entry, newName, [this, entry] { GetListCtrl()->BeginLabelEdit(FindRow(entry)); });
    return true;
}

void CFileListController::CreateNewFolder()
{
    const DirEntryRefCountPtr parent = GetBrowser().GetSingleFolder();
    if (!parent)
        return;
    m_threads.Start(QStringLiteral("New folder"), [this, port = m_port, parent](auto&) {
        QString error;
        const DirEntryRefCountPtr folder = ::CreateNewFolder(parent, &error);
        port.Post([this, folder, error] {
            if (folder)
                SelectWhenListed(CDirRefTable({folder}), Then::Rename);
            else
                MirellMessageBox(GetListCtrl(), error.isEmpty() ? Str(122024) : error);
        });
    });
}

// The clipboard

void CFileListController::CopyToClipboard(FileTransfer transfer)
{
    const CDirRefTable selection = GetSelection();
    if (selection.IsEmpty())
        return;
    QClipboard* clipboard = QApplication::clipboard();
    clipboard->setMimeData(MakeFileMimeData(selection, transfer).release());
    m_cut.clear();
    if (transfer == FileTransfer::Move) {
        for (const auto& entry : selection)
            m_cut.insert(entry->GetUniqueID());
        connect(
            clipboard, &QClipboard::dataChanged, this,
            [this] {
                m_cut.clear();
                GetListCtrl()->viewport()->update();
            },
            Qt::SingleShotConnection);
    }
    GetListCtrl()->viewport()->update();
}

void CFileListController::Paste(const DirEntryRefCountPtr& folder)
{
    QClipboard* clipboard = QApplication::clipboard();
    const QMimeData* data = clipboard->mimeData();
    if (!folder || !data)
        return;
    const FileTransfer transfer = GetFileTransfer(*data);
    CFileOperation::Paste(GetBrowser(), *data, folder, transfer);
    if (transfer == FileTransfer::Move)
        clipboard->clear(); // what was cut can be pasted once
}

bool CFileListController::IsCut(int row) const
{
    const DirEntryRefCountPtr entry = m_cut.empty() ? DirEntryRefCountPtr() : GetEntry(row);
    return entry && m_cut.contains(entry->GetUniqueID());
}

// Deleting, copying and moving

void CFileListController::DeleteSelection()
{
    CFileOperation::Delete(
        GetBrowser(), CDirRefTable(GetSelection()), QApplication::keyboardModifiers() & Qt::ShiftModifier);
}

void CFileListController::TransferSelectionTo(FileTransfer transfer)
{
    const CDirRefTable selection = GetSelection();
    const DirEntryRefCountPtr shown = GetBrowser().GetSingleFolder();
    const QString chosen = orv::BrowseForFolderDialog(
        GetListCtrl(), shown ? shown->GetPath() : QString(), Str(transfer == FileTransfer::Move ? 122063 : 122064));
    if (!chosen.isEmpty())
        CFileOperation::Transfer(
            GetBrowser(), selection, GetBrowser().GetDataManager()->GetEntryForPath(chosen), transfer);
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
