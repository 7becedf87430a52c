#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"

#include "Common/Metadata/Fields.h"
#include "Common/ThemeLib/Look.h"
#include "Common/UIControls/Progress/CEZSnakeCtrl.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileList/FileListHeader.h"

#include <QContextMenuEvent>
#include <QLocale>
#include <QScrollBar>

using orv::Str;

namespace {

constexpr int s_headerHeight = 26;
constexpr int s_headingHeight = 38;
constexpr int s_rowHeight = 24;
constexpr int s_iconSize = 16;
constexpr int s_busyDelayMs = 300;

QColor TextColor(ListRowState state)
{
    return state.selected || state.dropTarget ? Look::SelectText() : Look::Text();
}

void DrawRowBackground(QPainter& painter, const QRect& rect, ListRowState state)
{
    if (state.selected || state.dropTarget)
        Look::Box(painter, rect,
            state.listHasFocus || state.dropTarget
                ? ThemeColor("FileListController/Thumbnail/BackgroundSelectedActive")
                : ThemeColor("FileListController/Thumbnail/BackgroundSelectedInactive"),
            {}, 3);
    else if (state.hot)
        Look::Box(painter, rect, ThemeColor("FileListController/Thumbnail/BackgroundHovered"), {}, 3);
    if (state.focused && state.listHasFocus)
        Look::Box(painter, rect, {}, Look::Accent(), 3);
}

} // namespace

CAdvancedFileListCtrl::CAdvancedFileListCtrl(CFileListControllerBase& controller, QWidget* parent)
    : GroupingListView(parent)
    , m_controller(controller)
    , m_thumbnail(controller)
    , m_header(new FileListHeader(this))
    , m_infoTip(new CThumbnailInfoTips(this))
{
    setObjectName(QStringLiteral("FileList"));
    setAccessibleName(Str(122001));
    setAcceptDrops(true);
    m_header->hide();

    connect(m_header, &FileListHeader::SortRequested, this, &CAdvancedFileListCtrl::SortRequested);
    connect(m_header, &FileListHeader::ColumnsChanged, this, [this] {
        m_controller.SetColumns(m_header->GetColumns());
        SetColumnsWidth(m_header->length());
    });
    connect(this, &GroupingListView::SelectionChanged, this, [this] { m_controller.OnSelectionChanged(); });
    connect(this, &GroupingListView::FocusRowChanged, this,
        [this](int row) { m_controller.OnFocusChanged(m_controller.GetEntry(row)); });
    connect(this, &GroupingListView::Activated, this, [this] { m_controller.ActivateSelection(); });
    connect(this, &GroupingListView::VisibleRowsChanged, this, [this] { m_controller.RequestVisibleThumbnails(); });
    connect(this, &GroupingListView::ZoomRequested, this,
        [this](int steps) { m_controller.SetThumbnailWidth(m_controller.GetThumbnailSize().width() + 20 * steps); });
    ApplyViewMode();
}

CAdvancedFileListCtrl::~CAdvancedFileListCtrl() = default;

// Views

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
        cell = {220, s_rowHeight};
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
    SetMode(mode, cell);
    m_controller.RequestVisibleThumbnails();
}

void CAdvancedFileListCtrl::RebuildColumns()
{
    m_header->SetColumns(m_controller.GetColumns());
    const ListingSort sort = m_controller.GetSort();
    m_header->SetSort(sort.field, sort.descending);
    SetColumnsWidth(m_header->length());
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

    // Folded groups are recognised by their titles: their numbers may have changed.
    QStringList collapsed;
    for (int group = 0; group < Layout().GroupCount(); ++group)
        if (!Layout().IsExpanded(group))
            collapsed.append(m_groupTitles.value(group));

    const CGroupTable& groups = *m_controller.GetGroups();
    m_groupTitles.clear();
    if (!groups.IsGrouped()) {
        SetItemCount(groups.GetEntryCount());
        return;
    }
    std::vector<int> counts;
    for (int group = 0; group < groups.GetGroupCount(); ++group) {
        counts.push_back(groups.GetGroupEntryCount(group));
        m_groupTitles.append(groups.GetGroupName(group));
    }
    SetGroups(counts);
    for (int group = 0; group < Layout().GroupCount(); ++group)
        if (collapsed.contains(m_groupTitles[group]))
            SetExpanded(group, false);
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

// Painting

void CAdvancedFileListCtrl::DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state)
{
    switch (m_controller.GetStyle()) {
    case FileListStyle::Details:
    case FileListStyle::ThumbnailDetails:
        DrawDetails(painter, rect, row, state);
        break;
    case FileListStyle::List:
        DrawListItem(painter, rect, row, state);
        break;
    case FileListStyle::Icons:
        DrawIconItem(painter, rect, row, state);
        break;
    default:
        m_thumbnail.Draw(painter, GetThumbnailLayout(), rect, Layout().Locate(row), state);
        break;
    }
}

void CAdvancedFileListCtrl::DrawDetails(QPainter& painter, const QRect& rect, int row, ListRowState state)
{
    const auto entry = m_controller.GetEntry(row);
    if (!entry)
        return;
    DrawRowBackground(painter, rect.adjusted(1, 0, -1, 0), state);

    const bool withPicture = m_controller.GetStyle() == FileListStyle::ThumbnailDetails;
    QFont font = Look::Small();
    painter.setFont(font);
    const QFontMetrics metrics(font);
    for (int column = 0; column < m_header->count(); ++column) {
        const int section = m_header->logicalIndex(column);
        QRect cell(m_header->sectionPosition(section) - Origin().x(), rect.top(), m_header->sectionSize(section),
            rect.height());
        if (column == 0)
            cell.setLeft(cell.left() + 10); // inside the row's background
        const int field = m_header->FieldAt(column);
        if (field == MDSF_FILE_NAME) {
            if (withPicture) {
                m_thumbnail.Draw(painter, ThumbnailLayout::Picture, cell, Layout().Locate(row), state);
                cell.setLeft(m_thumbnail.GetImageRect(ThumbnailLayout::Picture, cell).right() + 8);
            } else {
                const QRect icon(cell.left() + 8, cell.center().y() - s_iconSize / 2 + 1, s_iconSize, s_iconSize);
                ThemeIcon(entry->GetIconName()).paint(&painter, icon);
                cell.setLeft(icon.right() + 7);
            }
        } else {
            cell.adjust(8, 0, -8, 0);
        }
        const bool right = GetFieldInfo(field).IsRightAligned();
        painter.setPen(field == MDSF_FILE_NAME || state.selected ? TextColor(state) : Look::Dim());
        const QString text
            = field == MDSF_FILE_NAME ? entry->GetDisplayName() : m_controller.GetItemFieldText(*entry, field);
        if (cell.width() > 8)
            painter.drawText(cell, Qt::AlignVCenter | (right ? Qt::AlignRight : Qt::AlignLeft),
                metrics.elidedText(text, field == MDSF_FILE_NAME ? Qt::ElideMiddle : Qt::ElideRight, cell.width()));
    }
    if (m_controller.ShowGrid())
        painter.fillRect(
            QRect(rect.left(), rect.bottom(), rect.width(), 1), ThemeColor("FileListController/Thumbnail/Grid"));
}

void CAdvancedFileListCtrl::DrawListItem(QPainter& painter, const QRect& rect, int row, ListRowState state)
{
    const ThumbnailFacts facts = m_controller.GetThumbnailFacts(Layout().Locate(row));
    DrawRowBackground(painter, rect.adjusted(1, 0, -3, 0), state);
    const QRect icon(rect.left() + 8, rect.center().y() - s_iconSize / 2 + 1, s_iconSize, s_iconSize);
    ThemeIcon(facts.icon).paint(&painter, icon);
    painter.setFont(Look::Small());
    painter.setPen(TextColor(state));
    const QRect text = rect.adjusted(icon.right() - rect.left() + 7, 0, -10, 0);
    painter.drawText(
        text, Qt::AlignVCenter, painter.fontMetrics().elidedText(facts.name, Qt::ElideMiddle, text.width()));
}

void CAdvancedFileListCtrl::DrawIconItem(QPainter& painter, const QRect& rect, int row, ListRowState state)
{
    const ThumbnailFacts facts = m_controller.GetThumbnailFacts(Layout().Locate(row));
    DrawRowBackground(painter, rect.adjusted(3, 3, -3, -3), state);
    QRect icon(0, 0, 32, 32);
    icon.moveCenter({rect.center().x(), rect.top() + 32});
    ThemeIcon(facts.icon).paint(&painter, icon);
    painter.setFont(Look::Small());
    painter.setPen(TextColor(state));
    const QRect text = rect.adjusted(8, 54, -8, -6);
    // Two lines, then a shortened name.
    const QFontMetrics metrics = painter.fontMetrics();
    const QString name = metrics.elidedText(facts.name, Qt::ElideMiddle, 2 * text.width() - 16);
    painter.drawText(text, Qt::AlignHCenter | Qt::AlignTop | Qt::TextWrapAnywhere, name);
}

void CAdvancedFileListCtrl::DrawHeading(QPainter& painter, const QRect& rect)
{
    const QRect text = rect.adjusted(6, 8, -6, 0);
    painter.setFont(Look::Strong());
    painter.setPen(Look::Text());
    const QFontMetrics metrics(painter.font());
    const QString title = metrics.elidedText(m_title, Qt::ElideMiddle, text.width() - 80);
    painter.drawText(text, Qt::AlignVCenter, title);
    painter.setFont(Look::Small());
    painter.setPen(Look::Dim());
    painter.drawText(text.adjusted(metrics.horizontalAdvance(title) + 14, 0, 0, 0), Qt::AlignVCenter,
        QLocale().toString(Layout().ItemCount()));
}

void CAdvancedFileListCtrl::DrawEmpty(QPainter& painter, const QRect& rect)
{
    if (m_isBusy)
        return;
    painter.setFont(QApplication::font());
    painter.setPen(Look::Dim());
    painter.drawText(
        rect.adjusted(40, 60, -40, -20), Qt::AlignHCenter | Qt::AlignTop | Qt::TextWordWrap, m_emptyMessage);
}

// Input

bool CAdvancedFileListCtrl::HitsItem(int row, QPoint point) const
{
    if (!m_controller.SelectsFullRow() && m_controller.GetStyle() == FileListStyle::Details)
        return point.x() < GetRowRect(row).left() + m_header->sectionPosition(m_header->logicalIndex(0))
            + m_header->sectionSize(m_header->logicalIndex(0));
    return GroupingListView::HitsItem(row, point);
}

// A click on the stars rates.
bool CAdvancedFileListCtrl::PressItemMark(int row, QMouseEvent* event)
{
    const auto style = m_controller.GetStyle();
    if ((style != FileListStyle::Thumbnails && style != FileListStyle::Tiles) || event->modifiers() != Qt::NoModifier)
        return false;
    const int star = m_thumbnail.HitRating(GetThumbnailLayout(), GetRowRect(row), event->pos());
    return star > 0 && m_controller.RateItem(row, star);
}

void CAdvancedFileListCtrl::mouseMoveEvent(QMouseEvent* event)
{
    GroupingListView::mouseMoveEvent(event);
    m_thumbnail.SetPointer(event->pos());
    const int row = HitTest(event->pos());
    const bool onStars = row >= 0 && m_thumbnail.HitRating(GetThumbnailLayout(), GetRowRect(row), event->pos()) > 0;
    if (std::exchange(m_onStars, onStars) != onStars)
        UpdateRow(row);
}

void CAdvancedFileListCtrl::BeginDrag()
{
    m_controller.BeginDrag();
}

bool CAdvancedFileListCtrl::viewportEvent(QEvent* event)
{
    if (event->type() == QEvent::ToolTip) {
        ShowInfoTip(*static_cast<QHelpEvent*>(event));
        return true;
    }
    return GroupingListView::viewportEvent(event);
}

void CAdvancedFileListCtrl::ShowInfoTip(const QHelpEvent& event)
{
    const int row = HitTest(event.pos());
    const QRect item = GetRowRect(row);
    m_infoTip->ShowTip(
        m_controller.GetInfoTip(row), event.globalPos(), {viewport()->mapToGlobal(item.topLeft()), item.size()});
}

void CAdvancedFileListCtrl::contextMenuEvent(QContextMenuEvent* event)
{
    using MenuPlace = CFileListControllerBase::MenuPlace;
    if (event->reason() == QContextMenuEvent::Keyboard) {
        const QRect row = GetRowRect(GetFocusRow()).intersected(viewport()->rect());
        const bool hasRow = GetSelectedCount() > 0 && !row.isEmpty();
        m_controller.OnContextMenu(viewport()->mapToGlobal(hasRow ? row.center() : QPoint()), MenuPlace::Items);
        return;
    }
    const int row = HitTest(viewport()->mapFromGlobal(event->globalPos()));
    const bool onHeader = m_header->isVisible() && m_header->geometry().contains(event->pos());
    m_controller.OnContextMenu(event->globalPos(),
        onHeader                                          ? MenuPlace::ColumnHeader
            : row >= 0 && Layout().Locate(row).IsHeader() ? MenuPlace::GroupHeader
                                                          : MenuPlace::Items);
}

// Names

bool CAdvancedFileListCtrl::EditsOnClick() const
{
    return m_controller.RenamesOnClick();
}

QRect CAdvancedFileListCtrl::GetLabelRect(int row) const
{
    const auto entry = m_controller.GetEntry(row);
    if (!entry || !m_controller.CanRename(*entry))
        return {};
    const QRect rect = GetRowRect(row);
    switch (m_controller.GetStyle()) {
    case FileListStyle::Thumbnails:
    case FileListStyle::Tiles:
        return m_thumbnail.GetLabelRect(GetThumbnailLayout(), rect);
    case FileListStyle::Icons:
        return rect.adjusted(6, 54, -6, -20);
    case FileListStyle::List:
        return rect.adjusted(30, 2, -10, -2);
    default: {
        const int left = m_controller.GetStyle() == FileListStyle::Details
            ? 30
            : m_thumbnail.GetImageRect(ThumbnailLayout::Picture, rect).right() - rect.left() + 8;
        return {
            rect.left() + left, rect.center().y() - 10, m_header->sectionSize(m_header->logicalIndex(0)) - left, 20};
    }
    }
}

QString CAdvancedFileListCtrl::GetLabelText(int row) const
{
    const auto entry = m_controller.GetEntry(row);
    return entry ? entry->GetName() : QString();
}

bool CAdvancedFileListCtrl::CommitLabelEdit(int row, const QString& text, EditEnd)
{
    const auto entry = m_controller.GetEntry(row);
    return !entry || m_controller.RenameEntry(entry, text);
}

// Dropping

void CAdvancedFileListCtrl::dragEnterEvent(QDragEnterEvent* event)
{
    event->accept(); // each item decides for itself; whoever refuses here hears nothing more
}

void CAdvancedFileListCtrl::dragMoveEvent(QDragMoveEvent* event)
{
    TrackDrop(event);
}

void CAdvancedFileListCtrl::TrackDrop(QDropEvent* event)
{
    const QPoint point = event->position().toPoint();
    const int row = HitTest(point);
    const Qt::DropAction action
        = m_controller.ChooseDropAction(*event->mimeData(), row, event->possibleActions(), event->modifiers());
    const bool ontoItem = action != Qt::IgnoreAction && m_controller.TakesDrop(*event->mimeData(), row);
    m_reorderRow = !ontoItem && event->source() == this && m_controller.CanReorder() ? PlaceAt(point) : -1;
    SetDropRow(ontoItem ? row : -1);
    SetInsertionMark(m_reorderRow < 0 ? -1 : std::min(m_reorderRow, RowCount() - 1), m_reorderRow == RowCount());
    event->setDropAction(m_reorderRow >= 0 ? Qt::MoveAction : action);
    event->setAccepted(event->dropAction() != Qt::IgnoreAction);
}

// Between which items the point lies: the row before which something would be inserted.
int CAdvancedFileListCtrl::PlaceAt(QPoint point) const
{
    const int row = HitTest(point);
    if (row < 0)
        return RowCount();
    const QRect rect = GetRowRect(row);
    const bool isTable = Mode() == ListMode::Details || Mode() == ListMode::TallDetails || Mode() == ListMode::List;
    return row + (isTable ? point.y() > rect.center().y() : point.x() > rect.center().x());
}

void CAdvancedFileListCtrl::dragLeaveEvent(QDragLeaveEvent* /*event*/)
{
    SetDropRow(-1);
    SetInsertionMark(-1);
}

void CAdvancedFileListCtrl::dropEvent(QDropEvent* event)
{
    TrackDrop(event);
    SetDropRow(-1);
    SetInsertionMark(-1);
    if (m_reorderRow >= 0)
        m_controller.MoveSelectionTo(m_reorderRow);
    else if (event->isAccepted())
        m_controller.Drop(*event->mimeData(), HitTest(event->position().toPoint()), event->dropAction());
}
