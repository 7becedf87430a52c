#include "Products/Mirell/FileList/CCollectedFileList.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QMimeData>

#include <numeric>

CCollectedFileList::CCollectedFileList(IBrowser& browser, QWidget* parent, const QString& optionsKey)
    : CFileListControllerBase(browser, optionsKey)
{
    CreateListCtrl(parent);
    setParent(parent); // thumbnails may still come when the window has closed
}

// A click gives nothing here, so nothing is hinted at.
ThumbnailFacts CCollectedFileList::GetThumbnailFacts(ListLayout::Position item) const
{
    ThumbnailFacts facts = CFileListControllerBase::GetThumbnailFacts(item);
    facts.hints = {};
    return facts;
}

bool CCollectedFileList::Takes(const IDirEntry& entry) const
{
    return entry.IsImage() && !entry.IsArchive() && !entry.IsMedia();
}

CDirRefTable CCollectedFileList::FilterEntries(const CDirRefTable& entries) const
{
    return entries.Filter([this](const IDirEntry& entry) { return Takes(entry); });
}

void CCollectedFileList::Show(const CDirRefTable& entries, const std::vector<int>& selectedRows)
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
}

void CCollectedFileList::InsertEntries(int row, const CDirRefTable& entries)
{
    if (entries.IsEmpty())
        return;
    CDirRefTable all = GetGroups()->GetAllEntries();
    CDirRefTable added = entries;
    if (!TakesRepeated()) {
        added = CDirRefTable().MergeNew(entries); // each once
        added.RemoveEntries(all);
    }
    if (added.IsEmpty())
        return SelectEntries(entries);
    std::vector<int> rows(static_cast<size_t>(added.GetCount()));
    std::iota(rows.begin(), rows.end(), row);
    if (row == all.GetCount())
        all.AppendTable(added);
    else
        for (const DirEntryRefCountPtr& entry : added)
            all.InsertAt(row++, entry);
    Show(all, rows);
    Q_EMIT EntriesChanged();
}

void CCollectedFileList::RemoveSelected()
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
    Q_EMIT EntriesChanged();
}

void CCollectedFileList::MoveSelectionTo(int row)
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
    Q_EMIT EntriesChanged();
}

// Dragging and dropping

void CCollectedFileList::BeginDrag()
{
    if (!GetSelection().IsEmpty())
        DragSelection(MakeFileMimeData(GetSelection()), Qt::CopyAction | Qt::MoveAction, Qt::CopyAction);
}

CDirRefTable CCollectedFileList::GetDroppedEntries(const QMimeData& data) const
{
    CDirRefTable entries;
    for (const QString& path : GetFilePaths(data))
        entries.Add(GetBrowser().GetDataManager()->GetEntryForPath(path));
    return FilterEntries(entries).GetCount() == entries.GetCount() ? entries : CDirRefTable();
}

Qt::DropAction CCollectedFileList::ChooseDropAction(
    const QMimeData& data, int /*row*/, Qt::DropActions possible, Qt::KeyboardModifiers /*modifiers*/) const
{
    if (!data.hasUrls() || GetDroppedEntries(data).IsEmpty())
        return Qt::IgnoreAction;
    return possible & Qt::CopyAction ? Qt::CopyAction : Qt::LinkAction; // the files stay where they are
}

void CCollectedFileList::Drop(const QMimeData& data, int row, Qt::DropAction /*action*/)
{
    InsertEntries(row < 0 ? GetItemCount() : row, GetDroppedEntries(data));
}
