#include "Products/Mirell/FileList/CFileListController.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/CThumbnailOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CWrapperWnd.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QDesktopServices>
#include <QMenu>
#include <QUrl>

using orv::Str;

CFileListController::CFileListController(IBrowser& browser)
    : CFileListControllerBase(browser)
{
    TakeViewCommands();
    TakeSelectionCommands();
    TakeArrangeCommands();
    TakeAssignCommands();
    TakeFileCommands();
}

CFileListController::~CFileListController()
{
    m_threads.QuitAll(true); // what was rated last is still written
}

QWidget* CFileListController::CreateWindows(QWidget* parent)
{
    auto* wrapper = new CWrapperWnd(*this, parent);
    connect(GetListCtrl(), &CAdvancedFileListCtrl::SortRequested, this, [this](int field) {
        const ListingSort sort = GetSort();
        GetBrowser().GetViewFilter()->SortBy(field, sort.field == field && !sort.descending);
    });
    return wrapper;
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
    FindExcludedFolders();
    SelectWhenListed(m_selectWhenListed);
    OnFocusChanged(GetFocusedItem());
    GetBrowser().UpdateStatusBar();
}

void CFileListController::FindExcludedFolders()
{
    m_excluded.clear();
    if (!ThumbnailOptions()->showExcludedOverlay)
        return;
    m_threads.Start(
        QStringLiteral("Excluded folders"), [this, port = m_port, all = GetGroups()->GetAllEntries()](auto& quit) {
            CDirRefTable excluded;
            for (const auto& entry : all)
                if (!quit.IsQuitRequested() && entry->IsFolder() && entry->IsExcluded())
                    excluded.Add(entry);
            port.Post([this, excluded] {
                for (const auto& folder : excluded)
                    m_excluded.insert(folder->GetUniqueID());
                RedrawEntries(excluded);
            });
        });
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

void CFileListController::SelectWhenListed(const CDirRefTable& entries, Then then)
{
    m_selectWhenListed = entries;
    m_thenRename |= then == Then::Rename;
    const bool isListed = std::any_of(
        entries.begin(), entries.end(), [this](const auto& entry) { return GetGroups()->Contains(entry); });
    if (!isListed)
        return;
    SelectEntries(std::exchange(m_selectWhenListed, {}));
    if (std::exchange(m_thenRename, false))
        RenameFocused();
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
            MirellMessageBox(GetListCtrl(), Str(51));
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
    const CDirRefTable pictures = (selection.GetCount() > 1 ? selection : GetEntries()).Filter([](const auto& entry) {
        return !entry.IsFolder() && (entry.IsImage() || entry.IsMedia());
    });
    if (!pictures.IsEmpty())
        GetBrowser().OpenSelectionInViewer(pictures, std::max(0, pictures.Find(GetFocusedItem())));
}

void CFileListController::OnContextMenu(QPoint globalPosition, MenuPlace place)
{
    const CDirRefTable selection = GetSelection();
    const bool hasFolder = std::any_of(selection.begin(), selection.end(), [](const auto& e) { return e->IsFolder(); });
    const bool hasOther = std::any_of(selection.begin(), selection.end(), [](const auto& e) { return !e->IsImage(); });
    // The menu's parts: a file, folders, nothing, other files, a column, a group.
    int subMenu = selection.IsEmpty() ? 2 : hasFolder ? 1 : hasOther ? 3 : 0;
    if (place != MenuPlace::Items)
        subMenu = place == MenuPlace::ColumnHeader ? 4 : 5;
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
                MirellMessageBox(GetListCtrl(), failed == 1 ? Str(122020) : Str(122021).arg(failed));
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
