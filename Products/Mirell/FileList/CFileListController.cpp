#include "Products/Mirell/FileList/CFileListController.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/Files.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QDesktopServices>
#include <QDrag>
#include <QMenu>
#include <QMessageBox>
#include <QMimeData>
#include <QUrl>

using orv::Str;

CFileListController::CFileListController(IBrowser& browser)
    : CFileListControllerBase(browser)
{
    TakeViewCommands();
    TakeSelectionCommands();
    TakeArrangeCommands();
    TakeAssignCommands();
}

CFileListController::~CFileListController()
{
    m_threads.QuitAll(true); // what was rated last is still written
}

QWidget* CFileListController::CreateWindows(QWidget* parent)
{
    CAdvancedFileListCtrl* list = CreateListCtrl(parent);
    connect(list, &CAdvancedFileListCtrl::SortRequested, this, [this](int field) {
        const ListingSort sort = GetSort();
        GetBrowser().GetViewFilter()->SortBy(field, sort.field == field && !sort.descending);
    });
    return list;
}

void CFileListController::FocusList()
{
    GetListCtrl()->setFocus();
}

// The listing

void CFileListController::ApplyGroupedListing(std::shared_ptr<CGroupTable> groups, Keep keep)
{
    SetListing(std::move(groups), keep);
    GetListCtrl()->RebuildColumns();
    if (m_selectWhenListed != 0)
        if (const auto rows = FindRows({m_selectWhenListed}); !rows.empty()) {
            GetListCtrl()->SelectOnly(rows.front());
            m_selectWhenListed = 0;
        }
    GetBrowser().UpdateStatusBar();
}

void CFileListController::SetTitle(const QString& title)
{
    GetListCtrl()->SetTitle(title);
}

void CFileListController::SetEmptyMessage(const QString& text)
{
    GetListCtrl()->SetEmptyMessage(text);
}

void CFileListController::ShowBusyIndicator(bool busy)
{
    GetListCtrl()->ShowBusyIndicator(busy);
}

void CFileListController::SelectWhenListed(uint32_t uniqueId)
{
    m_selectWhenListed = uniqueId;
}

// Selection

void CFileListController::OnSelectionChanged()
{
    Q_EMIT SelectionChanged();
}

void CFileListController::OnFocusChanged(const DirEntryRefCountPtr& entry)
{
    Q_EMIT FocusedEntryChanged(entry);
}

void CFileListController::ActivateSelection()
{
    const CDirRefTable selection = GetSelection();
    if (selection.IsEmpty())
        return;
    const DirEntryRefCountPtr first = selection[0];
    if (selection.GetCount() == 1 && first->IsFolder()) {
        const DirEntryRefCountPtr folder = first->IsLink() ? first->GetLinkTarget() : first;
        if (!folder) {
            QMessageBox::warning(GetListCtrl(), QString(), Str(51));
            return;
        }
        CDirRefTable folders;
        folders.Add(folder);
        GetBrowser().OnFoldersSelected(folders);
        return;
    }
    if (selection.GetCount() == 1 && !first->IsImage() && !first->IsMedia()) {
        QDesktopServices::openUrl(ToUrl(first->GetPath()));
        return;
    }

    // The viewer pages through the whole list, unless several pictures were chosen for it.
    CDirRefTable pictures;
    int index = 0;
    const DirEntryRefCountPtr focused = GetFocusedItem();
    for (const auto& entry : selection.GetCount() > 1 ? selection : GetEntries()) {
        if (entry->IsFolder() || (!entry->IsImage() && !entry->IsMedia()))
            continue;
        if (entry == focused)
            index = pictures.GetCount();
        pictures.Add(entry);
    }
    if (!pictures.IsEmpty())
        GetBrowser().OpenSelectionInViewer(pictures, index);
}

void CFileListController::OnContextMenu(QPoint globalPosition)
{
    const CDirRefTable selection = GetSelection();
    const bool hasFolder = std::any_of(selection.begin(), selection.end(), [](const auto& e) { return e->IsFolder(); });
    const bool hasOther = std::any_of(selection.begin(), selection.end(), [](const auto& e) { return !e->IsImage(); });
    const int subMenu = selection.IsEmpty() ? 2 : hasFolder ? 1 : hasOther ? 3 : 0;
    QMenu* menu = GetBrowser().GetFrameWnd()->Actions().MakeSubMenu(410, subMenu, GetListCtrl());
    if (!menu)
        return;
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(globalPosition);
}

// Ratings, labels, tags

void CFileListController::ChangeEntries(const CDirRefTable& entries, const std::function<bool(IDirEntry&)>& change)
{
    if (entries.IsEmpty())
        return;
    m_threads.Start(QStringLiteral("Write to catalog"), [this, port = m_port, entries, change](auto&) {
        int failed = 0;
        for (const auto& entry : entries)
            failed += !change(*entry);
        port.Post([this, entries, failed] {
            RedrawEntries(entries);
            GetBrowser().OnDirEntriesChanged(entries);
            if (failed > 0)
                QMessageBox::warning(GetListCtrl(), QString(), Str(122021).arg(failed));
        });
    });
}

namespace {

CDirRefTable FilesOf(const CDirRefTable& entries)
{
    CDirRefTable files;
    for (const auto& entry : entries)
        if (!entry->IsFolder())
            files.Add(entry);
    return files;
}

} // namespace

void CFileListController::SetRating(int rating)
{
    ChangeEntries(FilesOf(GetSelection()), [rating](IDirEntry& entry) { return entry.SetRating(rating); });
}

void CFileListController::SetLabel(const QString& label)
{
    ChangeEntries(FilesOf(GetSelection()), [label](IDirEntry& entry) { return entry.SetLabel(label); });
}

void CFileListController::ToggleTag()
{
    const CDirRefTable files = FilesOf(GetSelection());
    const bool allTagged = std::all_of(files.begin(), files.end(), [](const auto& entry) { return entry->IsTagged(); });
    ChangeEntries(files, [tag = !allTagged](IDirEntry& entry) { return entry.SetTagged(tag); });
}

bool CFileListController::RateItem(int row, int star)
{
    const DirEntryRefCountPtr entry = GetEntry(row);
    if (!entry || entry->IsFolder())
        return false;
    // On a selected picture all selected ones are meant. The shown star again takes the rating away.
    const int rating = entry->GetRating() == star ? 0 : star;
    CDirRefTable one;
    one.Add(entry);
    ChangeEntries(GetListCtrl()->IsSelected(row) ? FilesOf(GetSelection()) : one,
        [rating](IDirEntry& each) { return each.SetRating(rating); });
    return true;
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
    const int fault = newName.isEmpty()       ? 1118
        : newName == u"." || newName == u".." ? 604
        : newName.contains(u'/')              ? 1119
                                              : 0;
    if (fault != 0) {
        QMessageBox::warning(GetListCtrl(), Str(1109), Str(fault));
        return false;
    }
    const QString oldPath = entry->GetPath();
    const QString newPath = oldPath.left(oldPath.lastIndexOf(u'/') + 1) + newName;
    if (const auto renamed = orv::RenameFile(oldPath, newPath); !renamed) {
        const int text = renamed.error().code == EEXIST ? 122022 : 122023;
        QMessageBox::warning(GetListCtrl(), Str(1109), Str(text).arg(newName));
        return false;
    }
    GetBrowser().GetDataManager()->EntryRenamed(entry, newPath);
    CDirRefTable entries;
    entries.Add(entry);
    RedrawEntries(entries);
    GetBrowser().OnDirEntriesChanged(entries);
    return true;
}

void CFileListController::CreateNewFolder()
{
    const DirEntryRefCountPtr folder = GetBrowser().GetSingleFolder();
    if (!folder)
        return;
    const QString base = Str(18105);
    QString name = base;
    for (int number = 2; orv::FileExists(folder->GetPath() + u'/' + name); ++number)
        name = QStringLiteral("%1 (%2)").arg(base).arg(number);
    QString fault;
    const DirEntryRefCountPtr created = folder->CreateFolder(name, &fault);
    if (!created) {
        QMessageBox::warning(GetListCtrl(), QString(), fault.isEmpty() ? Str(122024) : fault);
        return;
    }
    CDirRefTable added;
    added.Add(created);
    SelectWhenListed(created->GetUniqueID());
    GetBrowser().OnDirEntriesAdded(added);
}
