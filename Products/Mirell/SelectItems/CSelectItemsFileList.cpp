#include "Products/Mirell/SelectItems/CSelectItemsFileList.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/CThumbnailOptions.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QMimeData>

#include <numeric>

namespace {
constexpr int ThumbnailWidth = 112;
}

CSelectItemsFileList::CSelectItemsFileList(IBrowser& browser, Role role, QWidget* parent)
    : CFileListControllerBase(browser)
    , m_role(role)
{
    CreateListCtrl(parent);
    GetListCtrl()->ApplyViewMode();
}

QSize CSelectItemsFileList::GetThumbnailSize() const
{
    return orv::ComputeThumbCellSize(ThumbnailWidth, ThumbnailOptions()->ThumbAspect());
}

// A click gives nothing here, so nothing is hinted at.
ThumbnailFacts CSelectItemsFileList::GetThumbnailFacts(ListLayout::Position item) const
{
    ThumbnailFacts facts = CFileListControllerBase::GetThumbnailFacts(item);
    facts.hints = {};
    return facts;
}

// What is shown

void CSelectItemsFileList::SetEntries(const CDirRefTable& entries)
{
    if (m_role == Role::Choice)
        InsertEntries(GetItemCount(), FilterEntries(entries));
    else
        Show(entries, {});
}

CDirRefTable CSelectItemsFileList::FilterEntries(const CDirRefTable& entries) const
{
    return entries.Filter(
        [](const IDirEntry& entry) { return entry.IsImage() && !entry.IsArchive() && !entry.IsMedia(); });
}

void CSelectItemsFileList::Show(const CDirRefTable& entries, const std::vector<int>& selectedRows)
{
    auto groups = std::make_shared<CGroupTable>();
    if (!entries.IsEmpty())
        groups->AddEntries(entries);
    SetListing(std::move(groups));
    if (!selectedRows.empty()) {
        GetListCtrl()->SetSelection(selectedRows, selectedRows.front());
        GetListCtrl()->ScrollRowIntoView(selectedRows.back());
        GetListCtrl()->ScrollRowIntoView(selectedRows.front());
    }
    Q_EMIT EntriesChanged();
}

void CSelectItemsFileList::InsertEntries(int row, const CDirRefTable& entries)
{
    if (entries.IsEmpty())
        return;
    CDirRefTable all = GetGroups()->GetAllEntries();
    std::vector<int> rows(static_cast<size_t>(entries.GetCount()));
    std::iota(rows.begin(), rows.end(), row);
    if (row == all.GetCount())
        all.AppendTable(entries);
    else
        for (const DirEntryRefCountPtr& entry : entries)
            all.InsertAt(row++, entry);
    Show(all, rows);
}

void CSelectItemsFileList::RemoveSelected()
{
    const std::vector<int> rows = GetListCtrl()->GetSelectedRows();
    if (rows.empty())
        return;
    const CDirRefTable all = GetGroups()->GetAllEntries();
    CDirRefTable left;
    for (int row = 0; row < all.GetCount(); ++row)
        if (!std::ranges::binary_search(rows, row))
            left.Add(all[row]);
    const int next = std::min(rows.front(), left.GetCount() - 1); // so that the key works again
    Show(left, next < 0 ? std::vector<int>() : std::vector{next});
}

void CSelectItemsFileList::MoveSelectionTo(int row)
{
    const std::vector<int> rows = GetListCtrl()->GetSelectedRows();
    if (rows.empty())
        return;
    const CDirRefTable all = GetGroups()->GetAllEntries();
    CDirRefTable moved, others;
    for (int each = 0; each < all.GetCount(); ++each)
        (std::ranges::binary_search(rows, each) ? moved : others).Add(all[each]);
    int place = row - int(std::ranges::lower_bound(rows, row) - rows.begin());
    std::vector<int> selected(rows.size());
    std::iota(selected.begin(), selected.end(), place);
    for (const DirEntryRefCountPtr& entry : moved)
        others.InsertAt(place++, entry);
    Show(others, selected);
}

void CSelectItemsFileList::ActivateSelection()
{
    const CDirRefTable selection = GetSelection();
    if (selection.GetCount() == 1 && selection[0]->IsFolder())
        GetBrowser().OnFoldersSelected(selection);
}

// Dragging and dropping

void CSelectItemsFileList::BeginDrag()
{
    if (!GetSelection().IsEmpty())
        DragSelection(MakeFileMimeData(GetSelection()), Qt::CopyAction | Qt::MoveAction, Qt::CopyAction);
}

CDirRefTable CSelectItemsFileList::GetDroppedPictures(const QMimeData& data) const
{
    CDirRefTable entries;
    for (const QString& path : GetFilePaths(data))
        entries.Add(GetBrowser().GetDataManager()->GetEntryForPath(path));
    return FilterEntries(entries).GetCount() == entries.GetCount() ? entries : CDirRefTable();
}

Qt::DropAction CSelectItemsFileList::ChooseDropAction(
    const QMimeData& data, int /*row*/, Qt::DropActions possible, Qt::KeyboardModifiers /*modifiers*/) const
{
    if (m_role != Role::Choice || !data.hasUrls() || GetDroppedPictures(data).IsEmpty())
        return Qt::IgnoreAction;
    return possible & Qt::CopyAction ? Qt::CopyAction : Qt::LinkAction; // the files stay where they are
}

void CSelectItemsFileList::Drop(const QMimeData& data, int row, Qt::DropAction /*action*/)
{
    InsertEntries(row < 0 ? GetItemCount() : row, GetDroppedPictures(data));
}
