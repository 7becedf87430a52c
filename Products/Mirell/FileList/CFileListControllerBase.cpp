#include "Products/Mirell/FileList/CFileListControllerBase.h"

#include "Common/Metadata/MetadataValue.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CThumbnailOptions.h"
#include "Common/ThemeLib/Theme.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/FileListHeader.h"
#include "Products/Mirell/Manage/IBrowser.h"

#include <QGuiApplication>

using orv::CFileListOptions;
using orv::CThumbnailOptions;

namespace {

constexpr int s_resizingMs = 250;
constexpr int s_tipPicture = 320;

constexpr FileListColumn s_defaultColumns[] = {
    {MDSF_FILE_NAME, 260},
    {MDSF_FILE_SIZETEXT, 90},
    {MDSF_IMAGE_TYPE, 110},
    {MDSF_FILE_MODIFIED, 150},
    {MDSF_IMAGE_DIMENSIONS, 110},
    {MDSF_DB_CAPTION, 160},
    {MDSF_DB_RATING, 80},
};

} // namespace

CFileListControllerBase::CFileListControllerBase(IBrowser& browser)
    : m_browser(browser)
    , m_thumbnails({*this, m_port})
{
    OnMsg<ThumbnailsReadyMsg>([this](auto&) { OnThumbnailsReady(); });
}

CFileListControllerBase::~CFileListControllerBase()
{
    m_port.Close();
}

CAdvancedFileListCtrl* CFileListControllerBase::CreateListCtrl(QWidget* parent)
{
    return m_list = new CAdvancedFileListCtrl(*this, parent);
}

// The listing

void CFileListControllerBase::SetListing(std::shared_ptr<CGroupTable> groups, Keep keep)
{
    const std::vector<int> oldRows = keep == Keep::Selection ? m_list->GetSelectedRows() : std::vector<int>();
    const int oldFocus = m_list->GetFocusRow(), oldTop = m_list->GetRowRect(oldFocus).top();
    IdSet selected;
    for (const int row : oldRows)
        if (const auto entry = GetEntry(row))
            selected.insert(entry->GetUniqueID());
    const DirEntryRefCountPtr focused = keep == Keep::Selection ? GetEntry(oldFocus) : DirEntryRefCountPtr();

    m_groups = std::move(groups);
    m_entries = m_groups->GetAllEntries();
    m_selection = {};
    m_list->RebuildRows();
    if (keep == Keep::Selection && !m_entries.IsEmpty())
        RestoreSelection(selected, focused, oldFocus, oldTop);
    OnFocusChanged(GetEntry(m_list->GetFocusRow())); // perhaps another entry on the same row
}

void CFileListControllerBase::RestoreSelection(
    const IdSet& selected, const DirEntryRefCountPtr& focused, int oldFocus, int oldTop)
{
    std::vector<int> rows = selected.empty() ? std::vector<int>() : FindRows(selected);
    const std::vector<int> focusRows = focused ? FindRows({focused->GetUniqueID()}) : std::vector<int>();
    int focusRow = focusRows.empty() ? -1 : focusRows.front();
    // When the focused entry has gone its neighbour takes over, so pictures can be deleted one after the other.
    if (focusRow < 0 && oldFocus >= 0) {
        focusRow = std::min(oldFocus, m_list->RowCount() - 1);
        if (rows.empty() && !selected.empty())
            rows.push_back(focusRow);
    }
    m_list->SetSelection(rows, focusRow);
    m_list->PlaceRowAt(focusRow, oldTop);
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

std::vector<int> CFileListControllerBase::FindRows(const IdSet& uniqueIds) const
{
    std::vector<int> rows;
    const ListLayout& layout = m_list->Layout();
    for (int i = 0, row = 0; i < m_entries.GetCount(); ++i, ++row) {
        while (layout.IsGrouped() && layout.Locate(row).IsHeader())
            ++row;
        if (uniqueIds.contains(m_entries[i]->GetUniqueID()))
            rows.push_back(row);
    }
    return rows;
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
    IdSet ids;
    for (const auto& entry : entries) {
        ids.insert(entry->GetUniqueID());
        if (picture == Picture::Changed)
            m_thumbnails.RemoveEntry(entry);
    }
    UpdateVisible(ids);
    if (picture == Picture::Changed)
        RequestVisibleThumbnails();
}

void CFileListControllerBase::UpdateVisible(const IdSet& uniqueIds)
{
    const auto [first, last] = m_list->GetVisibleRows();
    for (int row = std::max(0, first); row <= last; ++row)
        if (const auto entry = GetEntry(row); entry && uniqueIds.contains(entry->GetUniqueID()))
            m_list->UpdateRow(row);
}

// Selection

bool CFileListControllerBase::HasFiles() const
{
    return std::any_of(m_entries.begin(), m_entries.end(), [](const auto& entry) { return !entry->IsFolder(); });
}

const CDirRefTable& CFileListControllerBase::GetSelection() const
{
    const uint64_t revision = m_list ? m_list->GetSelectionRevision() : 0;
    if (revision == m_selection.revision)
        return m_selection.entries;

    m_selection = {.revision = revision, .entries = {}, .facts = {.can = {true, true, true, true, true}}};
    SelectionFacts& facts = m_selection.facts;
    IdSet known;
    for (const int row : m_list->GetSelectedRows()) {
        const auto entry = GetEntry(row);
        if (!entry || (m_groups->IsGrouped() && !known.insert(entry->GetUniqueID()).second))
            continue; // only groups may show an entry twice
        m_selection.entries.Add(entry);
        const EntryCapabilities can = entry->GetCapabilities();
        for (const auto what :
            {&EntryCapabilities::canDelete, &EntryCapabilities::canMove, &EntryCapabilities::canCopy})
            facts.can.*what &= can.*what;
        facts.hasFiles = facts.hasFiles || !entry->IsFolder();
        facts.hasPictures = facts.hasPictures || (entry->IsImage() && !entry->IsMedia());
    }
    if (m_selection.entries.IsEmpty())
        facts.can = {};
    return m_selection.entries;
}

const CFileListControllerBase::SelectionFacts& CFileListControllerBase::GetSelectionFacts() const
{
    static_cast<void>(GetSelection());
    return m_selection.facts;
}

int CFileListControllerBase::GetSelectedCount() const
{
    return m_list ? m_list->GetSelectedCount() : 0;
}

DirEntryRefCountPtr CFileListControllerBase::GetFocusedItem() const
{
    return m_list ? GetEntry(m_list->GetFocusRow()) : DirEntryRefCountPtr();
}

void CFileListControllerBase::SelectRows(const std::vector<int>& rows)
{
    m_list->SetSelection(rows, rows.empty() ? m_list->GetFocusRow() : rows.front());
    if (!rows.empty())
        m_list->ScrollRowIntoView(rows.front());
}

void CFileListControllerBase::SelectEntries(const CDirRefTable& entries)
{
    IdSet ids;
    for (const auto& entry : entries)
        ids.insert(entry->GetUniqueID());
    SelectRows(FindRows(ids));
}

void CFileListControllerBase::SelectIf(const std::function<bool(const IDirEntry&)>& matches)
{
    std::vector<int> rows;
    for (int row = 0; row < m_list->RowCount(); ++row)
        if (const auto entry = GetEntry(row); entry && matches(*entry))
            rows.push_back(row);
    SelectRows(rows);
}

void CFileListControllerBase::SelectAllFiles()
{
    SelectIf([](const IDirEntry& entry) { return !entry.IsFolder(); });
}

void CFileListControllerBase::SelectAllImages()
{
    SelectIf([](const IDirEntry& entry) { return entry.IsImage() && !entry.IsMedia() && !entry.IsFolder(); });
}

void CFileListControllerBase::SelectByRating(int rating)
{
    SelectIf([rating](const IDirEntry& entry) { return !entry.IsFolder() && entry.GetRating() == rating; });
}

void CFileListControllerBase::SelectByLabel(const QString& label)
{
    SelectIf([&](const IDirEntry& entry) {
        return !entry.IsFolder() && entry.GetLabel().compare(label, Qt::CaseInsensitive) == 0;
    });
}

void CFileListControllerBase::SelectTagged()
{
    SelectIf([](const IDirEntry& entry) { return entry.IsTagged(); });
}

void CFileListControllerBase::SelectAdjacentItem(int direction)
{
    for (int row = m_list->GetFocusRow() + direction; row >= 0 && row < m_list->RowCount(); row += direction)
        if (m_list->Layout().Locate(row).IsItem() && m_list->Layout().IsShown(row)) {
            m_list->SelectOnly(row);
            return;
        }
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

bool CFileListControllerBase::SelectsFullRow() const
{
    return FileListOptions()->fullRowSelect;
}

bool CFileListControllerBase::RenamesOnClick() const
{
    return FileListOptions()->clickToRename;
}

std::vector<FileListColumn> CFileListControllerBase::GetColumns() const
{
    const auto options = FileListOptions().Lock();
    std::vector<FileListColumn> columns;
    for (size_t i = 0; i < options->GetColumns().size(); ++i)
        columns.push_back({options->GetColumns()[i].tag, options->columnWidths.at(i)});
    if (columns.empty())
        columns.assign(std::begin(s_defaultColumns), std::end(s_defaultColumns));
    return columns;
}

void CFileListControllerBase::SetColumns(const std::vector<FileListColumn>& columns)
{
    std::vector<orv::ColumnInfo> infos;
    for (const FileListColumn& column : columns)
        infos.push_back({column.field, GetFieldInfo(column.field).group});
    const auto options = FileListOptions().Lock();
    options->SetColumns(infos);
    for (size_t i = 0; i < columns.size(); ++i)
        options->columnWidths[i] = columns[i].width;
}

ListingSort CFileListControllerBase::GetSort() const
{
    const auto options = FileListOptions().Lock();
    ListingSort sort;
    if (options->sortFieldTag >= 0)
        sort.field = options->sortFieldTag;
    sort.descending = options->sortReverse;
    return sort;
}

QSize CFileListControllerBase::GetThumbnailSize() const
{
    return ThumbnailOptions()->GetThumbCellSize(GetStyle() == FileListStyle::ThumbnailDetails
            ? CThumbnailOptions::Cell::Small
            : CThumbnailOptions::Cell::Chosen);
}

int CFileListControllerBase::GetThumbnailWidth() const
{
    return ThumbnailOptions()->thumbWidth;
}

int CFileListControllerBase::GetLargestThumbnail() const
{
    return std::max<int>(ThumbnailOptions()->maxDisplayThumbSize, SmallestThumbnail + 1);
}

void CFileListControllerBase::SetThumbnailWidth(int width)
{
    width = std::clamp(width, SmallestThumbnail, GetLargestThumbnail());
    if (ThumbnailOptions()->thumbWidth == width)
        return;
    ThumbnailOptions()->thumbWidth = width;
    m_resizing.start(s_resizingMs, this);
    m_list->ApplyViewMode();
    Q_EMIT ViewChanged();
}

// Until the size has settled, the pictures of the old size stand in.
void CFileListControllerBase::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_resizing.timerId())
        return;
    m_resizing.stop();
    RequestVisibleThumbnails();
}

bool CFileListControllerBase::ShowLabels() const
{
    return ThumbnailOptions()->showLabels;
}

int CFileListControllerBase::GetInfoLineCount() const
{
    return static_cast<int>(GetInfoLines().size());
}

std::vector<int> CFileListControllerBase::GetInfoLines() const
{
    const auto options = FileListOptions().Lock();
    const bool tiles = GetStyle() == FileListStyle::Tiles;
    const auto view = tiles ? orv::ItemView::Tiles : orv::ItemView::Thumbs;
    if (tiles && !options->HasItems(view))
        return {MDSF_IMAGE_DIMENSIONS, MDSF_FILE_SIZETEXT};
    std::vector<int> fields;
    for (const orv::CTilesInfo& item : options->GetItems(view))
        if (item.tag != MDSF_FILE_NAME) // it stands there anyway
            fields.push_back(item.tag);
    return fields;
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
    CDirRefTable visible;
    if (const auto [first, last] = m_list->GetVisibleRows(); first >= 0) {
        for (int row = first; row <= last; ++row)
            visible.Add(GetEntry(row));
        if (HasThumbnails()) {
            // Then one view further on, where most people scroll to, and one back.
            CDirRefTable wanted = visible;
            const int page = last - first + 1;
            for (int row = last + 1; row <= last + page; ++row)
                wanted.Add(GetEntry(row));
            for (int row = first - 1; row >= first - page; --row)
                wanted.Add(GetEntry(row));
            m_thumbnails.Want(wanted, GetThumbnailBox());
            m_isLoading = true;
        }
    }
    {
        const std::lock_guard guard(m_visible->lock);
        std::swap(m_visible->entries, visible);
    }
    CheckLoaded();
}

void CFileListControllerBase::OnThumbnailsReady()
{
    IdSet ids;
    for (const auto& entry : m_thumbnails.TakeReady())
        ids.insert(entry->GetUniqueID());
    UpdateVisible(ids);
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
    if (!std::all_of(m_visible->entries.begin(), m_visible->entries.end(), isLoaded))
        return;
    m_isLoading = false;
    Q_EMIT ThumbnailsLoaded();
}

QImage CFileListControllerBase::GetThumbnail(ListLayout::Position item) const
{
    const DirEntryRefCountPtr entry = GetEntry(item);
    const bool isPlainFolder = entry && entry->IsFolder() && !ThumbnailOptions()->showThumbOnFolder;
    return isPlainFolder ? QImage() : FindThumbnail(entry);
}

QImage CFileListControllerBase::FindThumbnail(const DirEntryRefCountPtr& entry) const
{
    const auto thumbnail = entry ? m_thumbnails.Lookup(entry, GetThumbnailBox()) : std::nullopt;
    return thumbnail ? thumbnail->image : QImage();
}

ThumbnailFacts CFileListControllerBase::GetThumbnailFacts(ListLayout::Position item) const
{
    const auto entry = GetEntry(item);
    if (!entry)
        return {};
    const auto options = ThumbnailOptions().Lock();
    ThumbnailFacts facts;
    facts.name = entry->GetDisplayName();
    facts.icon = entry->GetIconName();
    facts.isFolder = entry->IsFolder();
    if (options->showRatingsOverlay)
        facts.rating = entry->GetRating();
    if (options->showLabelOverlay)
        facts.label = CColorLabelMapper::GetLabelColor(entry->GetLabel());
    facts.imageSize = {entry->GetWidth().value_or(0), entry->GetHeight().value_or(0)};
    for (const int field : GetInfoLines())
        facts.lines.append(GetItemFieldText(*entry, field));

    const auto mark = [&](bool shown, ThumbnailMark which, bool holds) {
        if (shown && holds)
            facts.marks |= 1U << static_cast<int>(which);
    };
    mark(options->showShortcutOverlay, ThumbnailMark::Shortcut, entry->IsLink());
    mark(options->showOfflineOverlay, ThumbnailMark::Offline, entry->IsOnUnmountedVolume());
    mark(options->showExcludedOverlay, ThumbnailMark::Excluded, m_excluded.contains(entry->GetUniqueID()));
    if (facts.isFolder)
        return facts;
    mark(options->showTaggedOverlay, ThumbnailMark::Tagged, entry->IsTagged());
    mark(options->showDevelopedOverlay, ThumbnailMark::Developed, entry->IsDeveloped());
    mark(options->showEditedOverlay, ThumbnailMark::Edited, entry->IsImageEdited());
    mark(options->showCategoryOverlay, ThumbnailMark::Categories, entry->IsCategorized());
    mark(options->showCollectionOverlay, ThumbnailMark::Collections, entry->IsInCollection());
    mark(options->showGeotaggedOverlay, ThumbnailMark::Geotagged, entry->HasGpsPosition());
    mark(options->showMetadataOverlay, ThumbnailMark::Metadata, entry->IsMetadataPending());
    mark(options->showSnapshots, ThumbnailMark::Snapshots, entry->HasSnapshots());
    return facts;
}

QString CFileListControllerBase::GetItemFieldText(const IDirEntry& entry, int field) const
{
    if (field == MDSF_DB_RATING)
        return QString(entry.GetRating(), QChar(0x2605));
    MetadataValue value;
    QString text;
    if (entry.GetMetadata(field, value, LoadMode::Loaded))
        value.FormatForDisplay(text);
    return text;
}

InfoTip CFileListControllerBase::GetInfoTip(int row) const
{
    const auto entry = GetEntry(row);
    const auto options = FileListOptions().Lock();
    const bool withShift = options->showPopupsWithShift && QGuiApplication::keyboardModifiers() & Qt::ShiftModifier;
    if (!entry || (!options->showInfoTips && !withShift))
        return {};
    InfoTip tip;
    tip.entry = entry;
    tip.hidesItself = options->autoHideInfoTips;

    // Where thumbnails are large, a picture in the tip would tell nothing new.
    const bool isSmall = !HasThumbnails() || GetThumbnailWidth() < s_tipPicture * 3 / 4;
    if (options->showTipThumbs && isSmall && (entry->IsImage() || entry->IsVideo())) {
        const int original = std::max(entry->GetWidth().value_or(0), entry->GetHeight().value_or(0));
        const int side = original > 0 ? std::min(original, s_tipPicture) : s_tipPicture;
        tip.pictureBox = {side, side};
        tip.picture = FindThumbnail(entry);
    }
    if (!options->showTextInfoTips)
        return tip;

    tip.lines.append(entry->GetDisplayName());
    std::vector<int> fields{MDSF_FILE_MODIFIED, MDSF_FILE_SIZETEXT, MDSF_IMAGE_DIMENSIONS};
    if (options->HasItems(orv::ItemView::InfoTips)) {
        fields.clear();
        for (const orv::CTilesInfo& item : options->GetItems(orv::ItemView::InfoTips))
            fields.push_back(item.tag);
    }
    for (const int field : fields)
        if (const QString text = GetItemFieldText(*entry, field); !text.isEmpty() && field != MDSF_FILE_NAME)
            tip.lines.append(
                QStringLiteral("%1: %2").arg(CMetadataFieldDefn::GetBuiltIn(field).GetDisplayName(), text.left(120)));
    return tip;
}

orv::LockedRefPtr<CFileListOptions> CFileListControllerBase::FileListOptions() const
{
    return m_browser.GetOptions()->Get<CFileListOptions>();
}

orv::LockedRefPtr<CThumbnailOptions> CFileListControllerBase::ThumbnailOptions() const
{
    return m_browser.GetOptions()->Get<CThumbnailOptions>();
}
