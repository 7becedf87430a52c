#include "Products/Mirell/FileList/CFileListControllerBase.h"

#include "Common/Metadata/MetadataValue.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CThumbnailOptions.h"
#include "Common/ThemeLib/Look.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/FileListHeader.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QDrag>
#include <QHash>
#include <QMimeData>
#include <QPainter>

#include <bit>
#include <bitset>
#include <numeric>

using orv::CFileListOptions;
using orv::CThumbnailOptions;

namespace {

constexpr int s_narrowestColumn = 40;
constexpr int s_resizingMs = 250;
constexpr int s_textsDelayMs = 60;
constexpr int s_mostRedrawnSingly = 2000; // more than a scan reports at once: mostly none of those is seen

// The two styles with columns have the same ones, but widths of their own.
using Widths = std::vector<int> CFileListOptions::*;
Widths WidthsOf(FileListStyle style)
{
    return style == FileListStyle::ThumbnailDetails ? &CFileListOptions::tileColumnWidths
                                                    : &CFileListOptions::columnWidths;
}

// Whatever is stored: the name is among them, and each is a field that can be seen.
std::vector<FileListColumn> ReadColumns(const CFileListOptions& options, Widths widths)
{
    std::vector<FileListColumn> columns;
    for (size_t i = 0; i < options.GetColumns().size(); ++i)
        if (const int field = options.GetColumns()[i].tag; field >= 0 && field < MetadataTagCount)
            columns.push_back({field, std::max(s_narrowestColumn, (options.*widths).at(i))});
    const auto asUsual = [](const FileListColumn& column) {
        return FileListColumn{column.field, Look::ForText(column.width)};
    };
    if (columns.empty())
        std::ranges::transform(UsualColumns, std::back_inserter(columns), asUsual);
    if (std::ranges::count(columns, MDSF_FILE_NAME, &FileListColumn::field) == 0)
        columns.insert(columns.begin(), asUsual(UsualColumns[0]));
    return columns;
}

// A set of entries with one bit for each place in memory: it is made of a million in a few milliseconds, since it
// neither looks at them nor allocates for each.
class EntryMarks {
public:
    explicit EntryMarks(const CDirRefTable& entries)
    {
        for (const DirEntryRefCountPtr& entry : entries)
            m_blocks[PlaceOf(entry) / BlockSize].set(PlaceOf(entry) % BlockSize);
    }
    [[nodiscard]] bool Contains(const DirEntryRefCountPtr& entry) const
    {
        const auto block = m_blocks.constFind(PlaceOf(entry) / BlockSize);
        return block != m_blocks.cend() && block->test(PlaceOf(entry) % BlockSize);
    }

private:
    static constexpr size_t BlockSize = 1 << 14;
    static size_t PlaceOf(const DirEntryRefCountPtr& entry)
    {
        return reinterpret_cast<uintptr_t>(entry.Get()) / std::bit_floor(sizeof(IDirEntry)); // no two share one
    }

    QHash<size_t, std::bitset<BlockSize>> m_blocks;
};

} // namespace

CFileListControllerBase::CFileListControllerBase(IBrowser& browser, QString optionsKey, size_t thumbnailBytes)
    : m_browser(browser)
    , m_optionsKey(std::move(optionsKey))
    , m_thumbnails({*this, m_port}, thumbnailBytes)
    , m_colours(browser.GetOptions()->Get<orv::CColorMgtOptions>(), orv::CMultiMonitorColorManager::Kind::Preview)
{
    OnMsg<ThumbnailsReadyMsg>([this](auto&) { OnThumbnailsReady(); });
}

CFileListControllerBase::~CFileListControllerBase()
{
    m_port.Close();
    m_selectThreads.QuitAll(true);
}

CAdvancedFileListCtrl* CFileListControllerBase::CreateListCtrl(QWidget* parent)
{
    return m_list = MakeListCtrl(parent);
}

CAdvancedFileListCtrl* CFileListControllerBase::MakeListCtrl(QWidget* parent)
{
    return new CAdvancedFileListCtrl(*this, parent);
}

// The listing

void CFileListControllerBase::SetListing(std::shared_ptr<CGroupTable> groups, Keep keep)
{
    const bool keeps = keep != Keep::Nothing;
    const SavedSelection saved = keeps ? SaveSelection() : SavedSelection();
    m_seen = saved.seen;
    const DirEntryRefCountPtr edited = keeps ? GetEntry(m_list->GetEditedRow()) : DirEntryRefCountPtr();
    const DirEntryRefCountPtr pressed = keeps ? GetEntry(m_list->GetPressedRow()) : DirEntryRefCountPtr();
    if (!keeps)
        for (const DirEntryRefCountPtr& folder : std::exchange(m_picturedFolders, {}))
            m_thumbnails.RemoveEntry(folder);
    const auto refill = [&] {
        m_selection = {};
        m_groups = std::move(groups);
        m_entries = m_groups->GetAllEntries();
        m_list->RebuildRows();
        if (m_groups->MayRepeatEntries())
            m_list->SetTwinRows(FindTwinRows());
        if (keeps && !m_entries.IsEmpty())
            RestoreSelection(saved, keep);
        return FindRow(edited);
    };
    const uint64_t before = m_list->GetSelectionRevision();
    const auto show = [&] {
        m_list->KeepPress([&] {
            m_list->KeepLabelEdit(refill);
            return FindRow(pressed);
        });
    };
    keeps ? m_list->KeepTyping(show) : show();
    m_changesByListing += m_list->GetSelectionRevision() - before;
    Q_EMIT Listed();
    OnFocusChanged(GetEntry(m_list->GetFocusRow())); // perhaps another entry on the same row
}

// Calls visit(row, entry) for each item.
template<typename Visit>
void CFileListControllerBase::ForEachItem(Visit visit) const
{
    const ListLayout& layout = m_list->Layout();
    int index = 0;
    for (int group = 0; group < std::max(1, layout.GroupCount()); ++group) {
        const int headers = layout.IsGrouped() ? group + 1 : 0;
        for (const int end = layout.IsGrouped() ? index + layout.ItemCount(group) : m_entries.GetCount(); index < end;
             ++index)
            visit(index + headers, m_entries[index]);
    }
}

std::vector<int> CFileListControllerBase::FindTwinRows() const
{
    std::vector<int> next(static_cast<size_t>(m_list->RowCount()));
    std::iota(next.begin(), next.end(), 0);
    std::unordered_map<const IDirEntry*, size_t> firstRows;
    firstRows.reserve(next.size());
    ForEachItem([&](int row, const DirEntryRefCountPtr& entry) {
        const size_t first = firstRows.try_emplace(&*entry, row).first->second;
        std::swap(next[first], next[static_cast<size_t>(row)]); // into the ring of the first
    });
    return next;
}

CFileListControllerBase::SavedSelection CFileListControllerBase::SaveSelection() const
{
    SavedSelection saved;
    saved.selected = GetSelection();
    saved.focusRow = m_list->GetFocusRow();
    saved.focused = GetEntry(saved.focusRow);
    saved.anchorRow = m_list->GetAnchorRow();
    saved.anchor = GetEntry(saved.anchorRow);
    if (saved.focused) {
        const ListLayout& layout = m_list->Layout();
        saved.nextRow = ListLayout(layout).DeleteRows(m_list->GetSelectedRows()).PlaceOf(saved.focusRow);
        const auto unselected = [&](int direction) {
            int row = saved.focusRow + direction;
            while (row >= 0 && row < m_list->RowCount() && (m_list->IsSelected(row) || !layout.Locate(row).IsItem()))
                row += direction;
            return row;
        };
        const int after = unselected(1), before = unselected(-1);
        if (layout.IsShown(after) || !layout.IsShown(before)) // else a folded group comes next
            saved.after = GetEntry(after);
        saved.before = GetEntry(before);
    } else if (saved.focusRow >= 0) {
        saved.focusedGroup = m_list->GetRowText(saved.focusRow);
    }

    // What one looks at stays in its place: the focused item when it is in view, else what stayed the last time, else
    // the first one there. Always the first one would let the view creep, as each may end up at the end of a line.
    m_list->FinishScrolling();
    const auto [first, last] = m_list->GetVisibleRows();
    const auto isInView = [this, first, last](int row) {
        return row >= first && row <= last && m_list->Layout().IsShown(row); // not in a folded group
    };
    int seen = saved.focused ? saved.focusRow : -1;
    if (!isInView(seen))
        seen = FindRow(m_seen, first);
    if (!isInView(seen))
        seen = first;
    if (seen < last && !GetEntry(seen) && m_list->Layout().IsShown(seen + 1)) // a header
        ++seen;
    saved.seen = GetEntry(seen);
    saved.entries = m_entries;
    saved.seenRow = seen;
    saved.seenPlace = m_list->GetRowRect(seen).topLeft();
    saved.isAtStart = first <= 0 && !(seen == saved.focusRow && m_list->IsSelected(seen));
    if (saved.isAtStart && saved.selected.IsEmpty() && saved.focused == m_entries.GetAt(0)) { // nobody has chosen it
        saved.focused = {};
        saved.focusRow = -1;
    }
    return saved;
}

void CFileListControllerBase::RestoreSelection(const SavedSelection& saved, Keep keep)
{
    if (saved.isAtStart && saved.focusRow < 0 && saved.selected.IsEmpty())
        return;
    const ListLayout& layout = m_list->Layout();
    std::vector<int> rows = FindRows(saved.selected);
    int focusRow = saved.focused ? FindRow(saved.focused, saved.focusRow) : m_list->FindGroup(saved.focusedGroup);
    const bool hasGone = saved.focused && focusRow < 0;
    // When the focused entry has gone its neighbour takes over, so pictures can be deleted one after the other.
    if (focusRow < 0 && saved.focusRow >= 0) {
        // The rest of the selection may follow it. The row of a header may be an item's by now.
        if (!rows.empty() && (saved.focused || GetEntry(saved.focusRow)))
            focusRow = *std::ranges::lower_bound(rows, std::min(saved.focusRow, rows.back()));
        else if (focusRow = FindRow(saved.after ? saved.after : saved.before, saved.nextRow); focusRow < 0)
            focusRow = std::min(saved.focusRow, m_list->RowCount() - 1);
        if (saved.focused && !GetEntry(focusRow)) // a header; no group is empty
            ++focusRow;
        // A folder doesn't follow a picture: Delete and Enter once too often would take all that is in it.
        const DirEntryRefCountPtr next = layout.IsShown(focusRow) ? GetEntry(focusRow) : DirEntryRefCountPtr();
        if (keep == Keep::Selection && rows.empty() && next && !saved.selected.IsEmpty()
            && (!next->IsFolder() || saved.selected[0]->IsFolder()))
            rows.push_back(focusRow);
    }
    if (!layout.IsShown(focusRow)) // in a folded group
        focusRow = layout.RowOf({layout.Locate(focusRow).group, -1});
    m_list->SetSelection(rows, focusRow);
    if (const int anchorRow = saved.focused && !hasGone ? FindRow(saved.anchor, saved.anchorRow) : -1; anchorRow >= 0)
        m_list->SetAnchorRow(anchorRow);
    if (saved.isAtStart)
        return;
    if (const int seen = FindRow(saved.seen, saved.seenRow); seen >= 0)
        m_list->PlaceRowAt(seen, saved.seenPlace);
    else if (hasGone && keep == Keep::Selection) // the person has deleted it, with all that was seen around it
        m_list->PlaceRowAt(focusRow, {std::max(0, saved.seenPlace.x()), std::max(0, saved.seenPlace.y())});
    else if (const int next = FindRowAfterSeen(saved); next >= 0)
        m_list->PlaceRowAt(next, saved.seenPlace);
    else
        m_list->PlaceRowAt(std::min(saved.seenRow, m_list->RowCount() - 1), saved.seenPlace);
}

// Of the first one behind it that is still there; -1 when there is none.
int CFileListControllerBase::FindRowAfterSeen(const SavedSelection& saved) const
{
    const EntryMarks left(m_entries);
    const auto end = saved.entries.end();
    const auto next = std::find_if(std::find(saved.entries.begin(), end, saved.seen), end,
        [&left](const DirEntryRefCountPtr& entry) { return left.Contains(entry); });
    return next == end ? -1 : FindRow(*next, saved.seenRow);
}

DirEntryRefCountPtr CFileListControllerBase::GetEntry(ListLayout::Position item) const
{
    if (!item.IsItem())
        return {};
    const ListLayout& layout = m_list->Layout();
    return m_entries.GetAt(layout.RowOf(item) - (layout.IsGrouped() ? item.group + 1 : 0));
}

DirEntryRefCountPtr CFileListControllerBase::GetEntry(int row) const
{
    return GetEntry(m_list->Layout().Locate(row));
}

// Entries mostly come in the list's order; else they are looked up, which takes longer.
std::vector<int> CFileListControllerBase::FindRows(const CDirRefTable& entries) const
{
    std::vector<int> rows;
    if (entries.IsEmpty())
        return rows;
    rows.reserve(static_cast<size_t>(entries.GetCount()));
    auto next = entries.begin();
    ForEachItem([&](int row, const DirEntryRefCountPtr& entry) {
        if (next != entries.end() && entry == *next) {
            rows.push_back(row);
            ++next;
        }
    });
    if (next == entries.end())
        return rows;
    rows.clear();
    const EntryMarks wanted(entries);
    ForEachItem([&](int row, const DirEntryRefCountPtr& entry) {
        if (wanted.Contains(entry))
            rows.push_back(row);
    });
    return rows;
}

int CFileListControllerBase::FindRow(const DirEntryRefCountPtr& entry, int near) const
{
    int found = -1;
    if (entry)
        ForEachItem([&](int row, const DirEntryRefCountPtr& one) {
            if (one == entry && (found < 0 || std::abs(row - near) < std::abs(found - near)))
                found = row;
        });
    return found;
}

CDirRefTable CFileListControllerBase::GetEntries() const
{
    return m_groups->GetUniqueEntries();
}

std::function<CDirRefTable()> CFileListControllerBase::VisibleEntries() const
{
    return [visible = m_visible] {
        const std::lock_guard guard(visible->lock);
        return visible->entries;
    };
}

void CFileListControllerBase::RedrawEntries(const CDirRefTable& entries, Picture picture)
{
    m_selection.facts.reset(); // one may be write-protected now
    UpdateVisible(entries);
    if (!m_textsDue.isActive())
        m_textsDue.start(s_textsDelayMs, this);
    if (picture == Picture::Same || entries.IsEmpty())
        return;
    for (const auto& entry : entries)
        m_thumbnails.RemoveEntry(entry);
    RequestVisibleThumbnails();
    if (picture == Picture::Changed)
        Q_EMIT PicturesChanged(entries);
}

void CFileListControllerBase::RedrawFolderOf(const DirEntryRefCountPtr& file)
{
    if (const DirEntryRefCountPtr folder = file->GetParent(); m_picturedFolders.contains(folder))
        RedrawEntries(CDirRefTable({folder}), Picture::Changed);
}

void CFileListControllerBase::UpdateVisible(const CDirRefTable& entries)
{
    if (entries.GetCount() > s_mostRedrawnSingly) {
        m_list->viewport()->update();
        return;
    }
    for (const int row : m_list->GetRowsInView())
        if (const auto entry = GetEntry(row); entry && entries.Find(entry) >= 0)
            m_list->UpdateRow(row);
}

// View settings

FileListStyle CFileListControllerBase::GetStyle() const
{
    return static_cast<FileListStyle>(static_cast<int>(FileListOptions()->flStyle));
}

void CFileListControllerBase::SetStyle(FileListStyle style)
{
    FileListOptions()->flStyle = static_cast<int>(style);
    m_list->ApplyViewMode();
    m_list->ScrollRowIntoView(m_list->GetFocusRow());
    Q_EMIT ViewChanged();
}

bool CFileListControllerBase::HasThumbnails() const
{
    const auto style = GetStyle();
    return style == FileListStyle::Thumbnails || style == FileListStyle::Tiles
        || style == FileListStyle::ThumbnailDetails;
}

bool CFileListControllerBase::IsFilmstrip() const
{
    return FileListOptions()->filmStripMode;
}

bool CFileListControllerBase::ShowGrid() const
{
    return FileListOptions()->showGrid;
}

bool CFileListControllerBase::HighlightsSortColumn() const
{
    return FileListOptions()->highlightSortColumn;
}

bool CFileListControllerBase::SelectsFullRow() const
{
    return FileListOptions()->fullRowSelect;
}

bool CFileListControllerBase::RenamesOnClick() const
{
    return FileListOptions()->clickToRename;
}

bool CFileListControllerBase::FitsColumns() const
{
    return FileListOptions()->columnAutoWidth;
}

std::vector<FileListColumn> CFileListControllerBase::GetColumns() const
{
    const auto options = FileListOptions().Lock();
    std::vector<FileListColumn> columns = ReadColumns(*options, WidthsOf(GetStyle()));
    for (FileListColumn& column : columns)
        column.width += GetPictureWidthIn(column.field);
    return columns;
}

void CFileListControllerBase::SetColumns(const std::vector<FileListColumn>& columns)
{
    std::vector<orv::ColumnInfo> infos;
    for (const FileListColumn& column : columns)
        infos.push_back({column.field, GetFieldInfo(column.field).group});
    const auto options = FileListOptions().Lock();
    const Widths own = WidthsOf(GetStyle());
    const Widths other = own == WidthsOf(FileListStyle::Details) ? WidthsOf(FileListStyle::ThumbnailDetails)
                                                                 : WidthsOf(FileListStyle::Details);
    const std::vector<FileListColumn> others = ReadColumns(*options, other);
    options->SetColumns(infos);
    for (size_t i = 0; i < columns.size(); ++i) {
        const int width = std::max(s_narrowestColumn, columns[i].width - GetPictureWidthIn(columns[i].field));
        const auto known = std::ranges::find(others, columns[i].field, &FileListColumn::field);
        ((*options).*own)[i] = width;
        ((*options).*other)[i] = known != others.end() ? known->width : width;
    }
}

int CFileListControllerBase::GetPictureWidthIn(int field) const
{
    return field == MDSF_FILE_NAME && GetStyle() == FileListStyle::ThumbnailDetails ? GetThumbnailSize().width() : 0;
}

ListingSort CFileListControllerBase::GetSort() const
{
    if (const CViewFilter* filter = m_browser.GetViewFilter(); filter && filter->HasCustomOrder())
        return filter->GetSort();
    const auto options = FileListOptions().Lock();
    ListingSort sort;
    if (options->sortFieldTag >= 0)
        sort.field = options->sortFieldTag;
    sort.descending = options->sortReverse;
    return sort;
}

QSize CFileListControllerBase::GetThumbnailSize() const
{
    return ThumbnailOptions()->GetThumbCellSize();
}

int CFileListControllerBase::GetThumbnailWidth() const
{
    return ThumbnailOptions()->thumbWidth;
}

void CFileListControllerBase::StoreThumbnailWidth(int width)
{
    const bool hasOwnSize = GetThumbnailSize() != ThumbnailOptions()->GetThumbCellSize();
    if (!hasOwnSize)
        ThumbnailOptions()->thumbWidth = width;
}

int CFileListControllerBase::GetLargestThumbnail() const
{
    return std::max<int>(ThumbnailOptions()->maxDisplayThumbSize, SmallestThumbnail + 1);
}

void CFileListControllerBase::SetThumbnailWidth(int width)
{
    const int before = GetThumbnailWidth();
    StoreThumbnailWidth(std::clamp(width, SmallestThumbnail, GetLargestThumbnail()));
    if (GetThumbnailWidth() == before)
        return;
    m_resizing.start(s_resizingMs, this);
    const int focus = m_list->GetFocusRow();
    const bool isWatched
        = m_list->IsSelected(focus) && m_list->GetRowRect(focus).intersects(m_list->viewport()->rect());
    m_list->ApplyViewMode();
    if (isWatched)
        m_list->ScrollRowIntoView(focus);
    Q_EMIT ViewChanged();
}

void CFileListControllerBase::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_textsDue.timerId()) {
        m_textsDue.stop();
        LoadVisibleTexts();
    } else if (event->timerId() == m_resizing.timerId()) { // until now the pictures of the old size stood in
        m_resizing.stop();
        RequestVisibleThumbnails();
    }
}

// Dragging

bool CFileListControllerBase::TakesCatalogItem(const QMimeData& data, int row) const
{
    const DirEntryRefCountPtr entry = GetEntry(row);
    const auto item = GetCatalogItem(data);
    return item && item->TakesPictures() && entry && !IsExcluded(*entry);
}

void CFileListControllerBase::GiveCatalogItem(const QMimeData& data, int row)
{
    const CDirRefTable target({GetEntry(row)});
    const bool isSelected = GetSelection().Find(target[0]) >= 0;
    ChangeAssignment(m_browser, *GetCatalogItem(data), isSelected ? GetSelection() : target, Assignment::Give);
}

void CFileListControllerBase::DragSelection(
    std::unique_ptr<QMimeData> data, Qt::DropActions possible, Qt::DropAction usual)
{
    auto* drag = new QDrag(m_list);
    drag->setMimeData(data.release());
    drag->setPixmap(MakeDragPicture(GetSelectedCount()));
    drag->setHotSpot({-8, -8});
    drag->exec(possible, usual);
}

// The picture under the pointer, with the number of files when there are several.
QPixmap CFileListControllerBase::MakeDragPicture(int count) const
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

// Thumbnails

QSize CFileListControllerBase::GetThumbnailBox() const
{
    return (QSizeF(GetThumbnailSize()) * m_list->devicePixelRatioF()).toSize();
}

void CFileListControllerBase::RequestVisibleThumbnails()
{
    if (!m_list || m_resizing.isActive())
        return;
    const std::vector<int> rows = m_list->GetRowsInView();
    CDirRefTable visible;
    for (const int row : rows)
        visible.Add(GetEntry(row));
    if (HasThumbnails() && !rows.empty()) {
        // Then one view further in the direction of the last move, and one the other way; the nearest first.
        const int onwards = rows.front() < m_topRow ? -1 : 1;
        m_topRow = rows.front();
        CDirRefTable wanted = visible;
        for (const int away : {onwards, -onwards}) {
            std::vector<int> near = m_list->GetRowsInView(away);
            if (away < 0)
                std::ranges::reverse(near);
            for (const int row : near)
                if (row < rows.front() || row > rows.back())
                    wanted.Add(GetEntry(row));
        }
        for (const DirEntryRefCountPtr& entry : wanted)
            if (entry->IsFolder())
                m_picturedFolders.insert(entry);
        m_thumbnails.SetColours(m_colours.GetForWindow(*m_list));
        m_thumbnails.Want(wanted, GetThumbnailBox());
        m_isLoading = true;
    }
    {
        const std::lock_guard guard(m_visible->lock);
        std::swap(m_visible->entries, visible);
    }
    m_textsDue.start(s_textsDelayMs, this);
    CheckLoaded();
}

void CFileListControllerBase::OnThumbnailsReady()
{
    UpdateVisible(m_thumbnails.TakeReady());
    CheckLoaded();
}

void CFileListControllerBase::CheckLoaded()
{
    if (!m_isLoading)
        return;
    const QSize box = GetThumbnailBox();
    const auto isLoaded = [&](const DirEntryRefCountPtr& entry) {
        const auto thumbnail = m_thumbnails.Lookup(entry, box);
        return thumbnail && thumbnail->isFinal;
    };
    if (HasThumbnails() && !std::all_of(m_visible->entries.begin(), m_visible->entries.end(), isLoaded))
        return;
    m_isLoading = false;
    Q_EMIT ThumbnailsLoaded();
}

orv::LockedRefPtr<CFileListOptions> CFileListControllerBase::FileListOptions() const
{
    return m_browser.GetOptions()->Get<CFileListOptions>(m_optionsKey);
}

orv::LockedRefPtr<CThumbnailOptions> CFileListControllerBase::ThumbnailOptions() const
{
    return m_browser.GetOptions()->Get<CThumbnailOptions>();
}
