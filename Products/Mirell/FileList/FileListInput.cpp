// What the file list adds to the mouse and keys of a grouped list: marks, tips, menus, names, dropping.
#include "Common/Metadata/Fields.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/FileListHeader.h"
#include "Products/Mirell/FileList/ThumbnailMarks.h"

#include <QContextMenuEvent>
#include <QToolTip>

bool CAdvancedFileListCtrl::HitsItem(int row, QPoint point) const
{
    if (!m_controller.SelectsFullRow() && m_controller.GetStyle() == FileListStyle::Details)
        return GetCellRect(GetRowRect(row), m_header->FindColumn(MDSF_FILE_NAME)).contains(point);
    return GroupingListView::HitsItem(row, point);
}

std::optional<MarkHit> CAdvancedFileListCtrl::HitMark(int row, QPoint point) const
{
    if (!m_controller.HasThumbnails() || !Layout().Locate(row).IsItem())
        return {};
    const ThumbnailLayout layout = GetThumbnailLayout();
    const QRect rect = GetRowRect(row);
    return m_thumbnail.HitTest(
        layout, layout == ThumbnailLayout::Picture ? GetPictureCell(rect) : rect, Layout().Locate(row), point);
}

bool CAdvancedFileListCtrl::PressItemMark(int row, QMouseEvent* event)
{
    const auto hit = event->modifiers() == Qt::NoModifier ? HitMark(row, event->pos()) : std::nullopt;
    if (!hit)
        return false;
    // The second press of a double click would take back what the first one gave.
    if (event->type() == QEvent::MouseButtonDblClick)
        return m_markWasPressed;
    return m_markWasPressed = m_controller.OnOverlayClick(row, hit->mark, hit->star, event->globalPosition().toPoint());
}

void CAdvancedFileListCtrl::mouseMoveEvent(QMouseEvent* event)
{
    GroupingListView::mouseMoveEvent(event);
    const int row = HitTest(event->pos());
    if (m_thumbnail.SetHotMark(HitMark(row, event->pos())))
        UpdateRow(row);
    ReportHotItem(event->modifiers() == Qt::ControlModifier && event->buttons() == Qt::NoButton ? row : -1);
}

void CAdvancedFileListCtrl::keyPressEvent(QKeyEvent* event)
{
    const bool isArrow = event->key() >= Qt::Key_Left && event->key() <= Qt::Key_Down
        && (event->modifiers() & ~Qt::KeypadModifier) == Qt::NoModifier;
    if (isArrow && std::exchange(m_isFocusOffered, false) && GetSelectedCount() == 0
        && Layout().Locate(GetFocusRow()).IsItem())
        SelectOnly(GetFocusRow());
    else
        GroupingListView::keyPressEvent(event);
}

void CAdvancedFileListCtrl::keyReleaseEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Control)
        ReportHotItem(-1);
    GroupingListView::keyReleaseEvent(event);
}

void CAdvancedFileListCtrl::ReportHotItem(int row)
{
    if (std::exchange(m_reportedRow, row) != row)
        m_controller.OnHotItemChanged(m_controller.GetEntry(row));
}

void CAdvancedFileListCtrl::BeginDrag()
{
    m_menuWaits = false;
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
    if (const auto hit = HitMark(row, event.pos())) {
        m_infoTip->Dismiss();
        QToolTip::showText(event.globalPos(),
            DescribeMark(hit->mark, m_controller.GetThumbnailFacts(Layout().Locate(row))), viewport(),
            QRect(event.pos() - QPoint(6, 6), QSize(12, 12)));
        return;
    }
    const QRect item = GetRowRect(row);
    const InfoTip tip = m_controller.GetInfoTip(row);
    if (tip.lines.isEmpty() && tip.pictureBox.isEmpty() && Layout().Locate(row).IsItem() && ShortensName(row))
        QToolTip::showText(event.globalPos(), GetRowText(row), viewport(), item);
    m_infoTip->ShowTip(tip, event.globalPos(), {viewport()->mapToGlobal(item.topLeft()), item.size()});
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
    if (QGuiApplication::mouseButtons() & Qt::RightButton)
        m_menuWaits = true; // it may become a drag
    else
        ShowContextMenu(viewport()->mapFromGlobal(event->globalPos()));
}

void CAdvancedFileListCtrl::mouseReleaseEvent(QMouseEvent* event)
{
    GroupingListView::mouseReleaseEvent(event);
    if (event->button() == Qt::RightButton && std::exchange(m_menuWaits, false))
        ShowContextMenu(event->pos());
}

void CAdvancedFileListCtrl::ShowContextMenu(QPoint point)
{
    using MenuPlace = CFileListControllerBase::MenuPlace;
    const int row = HitTest(point);
    const QPoint global = viewport()->mapToGlobal(point);
    if (const auto hit = HitMark(row, point); hit && m_controller.OnOverlayContextMenu(row, hit->mark, global))
        return;
    m_controller.OnContextMenu(global, Layout().Locate(row).IsHeader() ? MenuPlace::GroupHeader : MenuPlace::Items);
}

// Names

bool CAdvancedFileListCtrl::EditsOnClick() const
{
    return m_controller.RenamesOnClick();
}

QRect CAdvancedFileListCtrl::GetLabelRect(int row) const
{
    const auto entry = m_controller.GetEntry(row);
    return entry && m_controller.CanRename(*entry) ? GetNameRect(row) : QRect();
}

QRect CAdvancedFileListCtrl::GetNameRect(int row) const
{
    const QRect rect = GetRowRect(row);
    switch (m_controller.GetStyle()) {
    case FileListStyle::Thumbnails:
    case FileListStyle::Tiles: {
        const QRect label = m_thumbnail.GetLabelRect(GetThumbnailLayout(), rect);
        return label.isValid() ? label : rect.adjusted(8, rect.height() - 28, -8, -8); // also where none is shown
    }
    case FileListStyle::Icons:
        return rect.adjusted(6, 54, -6, -20);
    case FileListStyle::List:
        return rect.adjusted(30, 2, -10, -2);
    default: {
        const QRect cell = GetCellRect(rect, m_header->FindColumn(MDSF_FILE_NAME));
        return {cell.left() + GetNameIndent(), rect.center().y() - 10, std::max(40, cell.width() - GetNameIndent() - 8),
            20};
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
    SetDragPointer(event->position().toPoint());
    TrackDrop(event);
    m_hasChangedUnderDrag = false;
}

void CAdvancedFileListCtrl::TrackDrop(QDropEvent* event)
{
    const QPoint point = event->position().toPoint();
    const int row = HitTest(point);
    const Qt::DropAction action
        = m_controller.ChooseDropAction(*event->mimeData(), row, event->possibleActions(), event->modifiers());
    const bool ontoItem = action != Qt::IgnoreAction && m_controller.TakesDrop(*event->mimeData(), row);
    const bool isReordering = !ontoItem && event->source() == this && m_controller.CanReorder();
    const bool isInserting = !isReordering && !ontoItem && action != Qt::IgnoreAction && m_controller.InsertsDrops();
    m_placeRow = isReordering || isInserting ? PlaceAt(point) : -1;
    SetDropRow(ontoItem ? row : -1);
    m_marked = ontoItem ? m_controller.GetEntry(row) : DirEntryRefCountPtr();
    SetInsertionMark(m_placeRow < 0 ? -1 : std::min(m_placeRow, RowCount() - 1), m_placeRow == RowCount());
    event->setDropAction(isReordering ? Qt::MoveAction : action);
    event->setAccepted(event->dropAction() != Qt::IgnoreAction);
}

// Between which items the point lies: the row before which something would be inserted.
int CAdvancedFileListCtrl::PlaceAt(QPoint point) const
{
    // Between two items, and behind the last of a line, the nearest one counts.
    const QPoint at = point + Origin();
    const QSize content = Layout().ContentSize();
    const int row = Layout().NearestRow(
        Layout().IsHorizontal() ? QRect(at.x(), 0, 1, content.height()) : QRect(0, at.y(), content.width(), 1), at);
    if (row < 0)
        return at.y() < Layout().top ? 0 : RowCount();
    const QRect rect = GetRowRect(row);
    const bool isTable = Mode() == ListMode::Details || Mode() == ListMode::TallDetails || Mode() == ListMode::List;
    return row + (isTable ? point.y() > rect.center().y() : point.x() > rect.center().x());
}

void CAdvancedFileListCtrl::dragLeaveEvent(QDragLeaveEvent* /*event*/)
{
    EndDrop();
}

void CAdvancedFileListCtrl::EndDrop()
{
    SetDragPointer({});
    SetDropRow(-1);
    SetInsertionMark(-1);
    m_marked = {};
}

void CAdvancedFileListCtrl::dropEvent(QDropEvent* event)
{
    const DirEntryRefCountPtr marked = m_marked;
    TrackDrop(event);
    const bool isMeant = m_marked == marked || !m_hasChangedUnderDrag;
    EndDrop();
    if (!isMeant) { // others have changed the folder under the resting pointer
        event->setDropAction(Qt::IgnoreAction);
        event->ignore();
    } else if (m_placeRow >= 0 && event->source() == this && m_controller.CanReorder()) {
        m_controller.MoveSelectionTo(m_placeRow);
    } else if (event->isAccepted()) {
        m_controller.Drop(*event->mimeData(), m_placeRow >= 0 ? m_placeRow : HitTest(event->position().toPoint()),
            event->dropAction());
    }
}
