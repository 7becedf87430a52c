#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"

#include "Common/Metadata/Fields.h"
#include "Common/ThemeLib/Look.h"
#include "Common/UIControls/Progress/CEZSnakeCtrl.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileList/FileListHeader.h"

#include <QScrollBar>

using orv::Str;

namespace {

constexpr int s_headerHeight = 26;
constexpr int s_headingHeight = 38;
constexpr int s_rowHeight = 24;
constexpr int s_namesMeasured = 2000; // of a larger folder these stand for all
constexpr int s_busyDelayMs = 300;

} // namespace

CAdvancedFileListCtrl::CAdvancedFileListCtrl(CFileListControllerBase& controller, QWidget* parent)
    : GroupingListView(parent)
    , m_controller(controller)
    , m_thumbnail(controller)
    , m_header(new FileListHeader(this))
    , m_infoTip(new CThumbnailInfoTips(this))
{
    setObjectName(QStringLiteral("FileList"));
    setAccessibleName(Str(122001, "Files"));
    setAcceptDrops(true);
    m_header->hide();

    m_header->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(m_header, &QWidget::customContextMenuRequested, this, [this](QPoint at) {
        m_controller.OnContextMenu(m_header->mapToGlobal(at), CFileListControllerBase::MenuPlace::ColumnHeader);
    });
    connect(m_header, &FileListHeader::SortRequested, this, &CAdvancedFileListCtrl::SortRequested);
    connect(m_header, &FileListHeader::ColumnsChanged, this, [this] {
        m_controller.SetColumns(m_header->GetColumns());
        SetColumnsWidth(m_header->length());
    });
    connect(this, &GroupingListView::SelectionChanged, this, [this] { m_controller.OnSelectionChanged(); });
    connect(m_header, &QHeaderView::sectionHandleDoubleClicked, this,
        [this](int section) { AutoSizeColumns({m_header->FieldAt(m_header->visualIndex(section))}); });
    connect(this, &GroupingListView::FocusRowChanged, this, [this](int row) {
        if (m_controller.GetStyle() == FileListStyle::Icons)
            viewport()->update(); // its whole name reaches over its neighbours
        m_controller.OnFocusChanged(m_controller.GetEntry(row));
    });
    connect(this, &GroupingListView::HoverChanged, this, [this](int row) {
        m_thumbnail.SetHotMark({});
        if (row < 0)
            ReportHotItem(-1);
    });
    connect(this, &GroupingListView::Activated, this, [this] { m_controller.ActivateSelection(); });
    connect(this, &GroupingListView::VisibleRowsChanged, this, [this] { m_controller.RequestVisibleThumbnails(); });
    connect(this, &GroupingListView::ZoomRequested, this, [this](int steps) {
        if (m_controller.HasThumbnails())
            m_controller.SetThumbnailWidth(m_controller.GetThumbnailWidth() + 20 * steps);
    });
    ApplyViewMode();
}

CAdvancedFileListCtrl::~CAdvancedFileListCtrl()
{
    m_port.Close();
}

// Views

void CAdvancedFileListCtrl::changeEvent(QEvent* event)
{
    GroupingListView::changeEvent(event);
    if (event->type() == QEvent::FontChange)
        ApplyViewMode();
}

ThumbnailLayout CAdvancedFileListCtrl::GetThumbnailLayout() const
{
    switch (m_controller.GetStyle()) {
    case FileListStyle::Tiles:
        return ThumbnailLayout::Tile;
    case FileListStyle::ThumbnailDetails:
        return ThumbnailLayout::Picture;
    default:
        return ThumbnailLayout::Grid;
    }
}

void CAdvancedFileListCtrl::ApplyViewMode()
{
    ListMode mode = ListMode::Grid;
    QSize cell;
    switch (m_controller.GetStyle()) {
    case FileListStyle::Thumbnails:
    case FileListStyle::Tiles:
        mode = m_controller.IsFilmstrip() ? ListMode::Strip : ListMode::Grid;
        cell = m_thumbnail.GetCellSize(GetThumbnailLayout());
        break;
    case FileListStyle::Details:
        mode = ListMode::Details;
        cell = {100, s_rowHeight};
        break;
    case FileListStyle::ThumbnailDetails:
        mode = ListMode::TallDetails;
        cell = {100, m_thumbnail.GetCellSize(ThumbnailLayout::Picture).height()};
        break;
    case FileListStyle::List:
        mode = ListMode::List;
        cell = {GetListColumnWidth(), s_rowHeight};
        break;
    case FileListStyle::Icons:
        mode = ListMode::TightGrid;
        cell = {104, 92};
        break;
    }
    const bool details = mode == ListMode::Details || mode == ListMode::TallDetails;
    m_header->setVisible(details);
    setViewportMargins(0, details ? s_headerHeight : 0, 0, 0);
    if (details)
        RebuildColumns();
    PlaceHeader();
    SetHeadingHeight(
        details || m_title.isEmpty() || mode == ListMode::List || mode == ListMode::Strip ? 0 : s_headingHeight);
    ShowAs(mode, cell);
    FitColumnsIfWanted();
}

void CAdvancedFileListCtrl::ShowAs(ListMode mode, QSize cell)
{
    SetMode(mode, cell);
    m_controller.RequestVisibleThumbnails();
}

void CAdvancedFileListCtrl::FitColumnsIfWanted()
{
    if (!m_header->isHidden() && RowCount() > 0 && m_controller.FitsColumns())
        AutoSizeAllColumns();
}

void CAdvancedFileListCtrl::RebuildColumns()
{
    m_header->SetColumns(m_controller.GetColumns());
    const ListingSort sort = m_controller.GetSort();
    m_header->SetSort(m_controller.CanReorder() ? -1 : sort.field, sort.descending);
    SetColumnsWidth(m_header->length());
}

int CAdvancedFileListCtrl::GetListColumnWidth() const
{
    QString longest;
    for (int row = 0; row < std::min(RowCount(), s_namesMeasured); ++row)
        if (const QString name = GetRowText(row); name.size() > longest.size())
            longest = name;
    return std::clamp(QFontMetrics(Look::Small()).horizontalAdvance(longest) * 11 / 10 + 44, 130, 420);
}

void CAdvancedFileListCtrl::AutoSizeAllColumns()
{
    std::vector<int> fields;
    for (const FileListColumn& column : m_header->GetColumns())
        fields.push_back(column.field);
    m_threads.QuitAll(false);
    AutoSizeColumns(fields);
}

// A worker finds the texts with the most letters: measuring all would take seconds.
void CAdvancedFileListCtrl::AutoSizeColumns(const std::vector<int>& fields)
{
    m_threads.Start(
        QStringLiteral("Fit columns"), [this, port = m_port, fields, entries = m_controller.GetEntries()](auto& quit) {
            for (const int field : fields) {
                QString longest;
                for (int i = 0; i < entries.GetCount() && !quit.IsQuitRequested(); ++i)
                    if (const QString text = CFileListControllerBase::GetItemFieldText(*entries[i], field);
                        text.size() > longest.size())
                        longest = text;
                if (quit.IsQuitRequested())
                    return;
                port.Post([this, field, longest] {
                    const int before = field == MDSF_FILE_NAME ? GetNameIndent() : field == MDSF_DB_LABEL ? 22 : 8;
                    m_header->FitColumn(
                        field, before + QFontMetrics(Look::Small()).horizontalAdvance(longest) * 21 / 20 + 14);
                });
            }
        });
}

int CAdvancedFileListCtrl::GetStripHeight() const
{
    return m_thumbnail.GetCellSize(GetThumbnailLayout()).height() + horizontalScrollBar()->sizeHint().height();
}

void CAdvancedFileListCtrl::PlaceHeader()
{
    const QRect view = viewport()->geometry();
    m_header->setGeometry(view.left(), view.top() - s_headerHeight, view.width(), s_headerHeight);
    m_header->setOffset(horizontalScrollBar()->value());
}

void CAdvancedFileListCtrl::resizeEvent(QResizeEvent* event)
{
    GroupingListView::resizeEvent(event);
    PlaceHeader();
    if (m_busy)
        m_busy->setGeometry((viewport()->width() - 120) / 2, 20, 120, 4);
}

void CAdvancedFileListCtrl::scrollContentsBy(int dx, int dy)
{
    GroupingListView::scrollContentsBy(dx, dy);
    m_infoTip->Dismiss();
    if (dx != 0)
        m_header->setOffset(horizontalScrollBar()->value());
}

// Content

void CAdvancedFileListCtrl::RebuildRows()
{
    m_infoTip->Dismiss();
    m_hasChangedUnderDrag = true;
    const int sideways = horizontalScrollBar()->value(); // columns stay where they are

    // Folded groups are recognised by their titles: their numbers may have changed.
    QSet<QString> collapsed;
    for (int group = 0; group < Layout().GroupCount(); ++group)
        if (!Layout().IsExpanded(group))
            collapsed.insert(m_groupTitles.value(group));

    const CGroupTable& groups = *m_controller.GetGroups();
    m_groupTitles.clear();
    if (groups.IsGrouped()) {
        std::vector<int> counts, folded;
        for (int group = 0; group < groups.GetGroupCount(); ++group) {
            counts.push_back(groups.GetGroupEntryCount(group));
            m_groupTitles.append(groups.GetGroupName(group));
            if (collapsed.contains(m_groupTitles.last()))
                folded.push_back(group);
        }
        SetGroups(counts, folded);
    } else {
        SetItemCount(groups.GetEntryCount());
    }
    if (Mode() == ListMode::List)
        ApplyViewMode();
    else
        FitColumnsIfWanted();
    horizontalScrollBar()->setValue(m_header->isVisible() ? sideways : 0);
}

int CAdvancedFileListCtrl::FindGroup(const QString& title) const
{
    return Layout().RowOf({static_cast<int>(m_groupTitles.indexOf(title)), -1});
}

QString CAdvancedFileListCtrl::GetRowText(int row) const
{
    const auto position = Layout().Locate(row);
    if (position.IsHeader())
        return m_groupTitles.value(position.group);
    const auto entry = m_controller.GetEntry(position);
    return entry ? entry->GetDisplayName() : QString();
}

void CAdvancedFileListCtrl::SetTitle(const QString& title)
{
    if (std::exchange(m_title, title).isEmpty() != title.isEmpty())
        ApplyViewMode();
    viewport()->update();
}

void CAdvancedFileListCtrl::SetEmptyMessage(const QString& text)
{
    m_emptyMessage = text;
    viewport()->update();
}

void CAdvancedFileListCtrl::ShowBusyIndicator(bool busy)
{
    m_busyDelay.stop();
    if (busy)
        m_busyDelay.start(s_busyDelayMs, this);
    else if (m_busy)
        m_busy->hide();
    m_isBusy = busy;
    if (Layout().RowCount() == 0)
        viewport()->update();
}

void CAdvancedFileListCtrl::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_busyDelay.timerId()) {
        GroupingListView::timerEvent(event);
        return;
    }
    m_busyDelay.stop();
    if (!m_busy)
        m_busy = new CEZSnakeCtrl(this);
    m_busy->setGeometry((viewport()->width() - 120) / 2, viewport()->y() + 20, 120, 4);
    m_busy->show();
}
