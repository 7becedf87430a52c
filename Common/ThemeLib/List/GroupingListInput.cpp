// What mouse and keyboard do in a GroupingListView.
#include "Common/ThemeLib/List/GroupingListView.h"
#include "Common/ThemeLib/List/ListLabelEditor.h"
#include "Common/ThemeLib/List/ListMarquee.h"
#include "Common/ThemeLib/List/ListNameSearch.h"
#include "Common/ThemeLib/List/ListNeighbours.h"
#include "Common/ThemeLib/List/ListScroller.h"
#include "Common/ThemeLib/List/ListSelection.h"
#include "Common/ThemeLib/List/ListTouch.h"

// Mouse

void GroupingListView::mousePressEvent(QMouseEvent* event)
{
    m_search->Cancel();
    m_editor->ForgetClick();
    const QPoint point = event->pos();
    const auto modifiers = event->modifiers();
    if (IsEditingLabel())
        return; // the press has taken the keyboard from the field, which took it back: its text wasn't accepted
    SetUsesKeyboard(false);
    m_pressPoint = point;
    m_isPressedWithCtrl = modifiers & Qt::ControlModifier;
    m_pressRow = m_clickRow = m_editRow = -1;
    m_isPulled = false;
    const int row = HitTest(point);

    if (event->button() == Qt::RightButton) {
        if (m_layout.Locate(row).IsItem() && !IsSelected(row))
            SetSelection({row}, row);
        else if (row >= 0)
            SetFocusRow(row);
        else if (!(modifiers & (Qt::ControlModifier | Qt::ShiftModifier)))
            DeselectAll();
        m_pressRow = m_layout.Locate(row).IsItem() ? row : -1;
        return;
    }
    if (event->button() != Qt::LeftButton) {
        event->ignore();
        return;
    }
    if (row < 0)
        m_marquee->Begin(point, modifiers);
    else if (m_layout.Locate(row).IsHeader())
        ExpandButtonRect(GetRowRect(row)).contains(point) ? ToggleGroup(m_layout.Locate(row).group)
                                                          : m_selection->ToggleGroup(row, modifiers);
    else if (!PressItemMark(row, event))
        ClickItem(row, modifiers);
}

void GroupingListView::ClickItem(int row, Qt::KeyboardModifiers modifiers)
{
    m_pressRow = row;
    const bool wasSelected = IsSelected(row);
    if (modifiers & Qt::ShiftModifier) {
        m_selection->ExtendTo(row, modifiers);
    } else if (modifiers & Qt::ControlModifier || wasSelected) {
        m_clickRow = row; // all selected items may be about to be dragged
        SetFocusRow(row);
        if (!(modifiers & Qt::ControlModifier) && EditsOnClick() && GetLabelRect(row).contains(m_pressPoint))
            m_editRow = row;
    } else {
        SetSelection({row}, row);
    }
    m_columnX = m_layout.RectOf(row).center().x();
    ScrollRowIntoView(row);
}

void GroupingListView::mouseMoveEvent(QMouseEvent* event)
{
    if (m_marquee->IsActive())
        return m_marquee->Track(event->pos());
    if (m_pressRow >= 0
        && (event->buttons() & Qt::LeftButton || (event->buttons() & Qt::RightButton && DragsWithRightButton()))) {
        // A slow window manager hands over a click together with the way to the next: one move, and the release.
        if ((event->pos() - m_pressPoint).manhattanLength() >= QApplication::startDragDistance()
            && std::exchange(m_isPulled, true)) {
            if (!IsSelected(m_pressRow)) // pressed with Ctrl
                SetRowSelected(m_pressRow, true);
            m_pressRow = m_clickRow = m_editRow = -1;
            BeginDrag();
        }
        return;
    }
    SetHotRow(HitTest(event->pos()));
}

void GroupingListView::mouseReleaseEvent(QMouseEvent* event)
{
    m_pressRow = -1;
    if (m_marquee->IsActive())
        return m_marquee->End();
    const int row = std::exchange(m_clickRow, -1);
    if (event->button() != Qt::LeftButton || row < 0) // the list may have moved under the pointer
        return;
    if (m_isPressedWithCtrl) { // many let go of the key first
        m_selection->SetAnchor(row);
        SetRowSelected(row, !IsSelected(row));
        return;
    }
    if (m_selection->HasOthers(row))
        SetSelection({row}, row);
    else if (m_editRow == row && GetLabelRect(row).contains(event->pos()))
        m_editor->BeginAfterClick(row);
}

void GroupingListView::mouseDoubleClickEvent(QMouseEvent* event)
{
    const int row = HitTest(event->pos());
    if (row < 0 || event->modifiers() & (Qt::ControlModifier | Qt::ShiftModifier))
        return mousePressEvent(event); // it only came soon after another one
    m_editor->ForgetClick();
    m_clickRow = m_editRow = -1;
    if (event->button() != Qt::LeftButton)
        return;
    if (m_layout.Locate(row).IsHeader())
        ToggleGroup(m_layout.Locate(row).group);
    else if (!PressItemMark(row, event))
        Q_EMIT Activated(row);
}

void GroupingListView::wheelEvent(QWheelEvent* event)
{
    m_editor->ForgetClick();
    m_editor->End(EditEnd::FocusLost); // the item goes away under the pointer: as when one clicks elsewhere
    if (IsEditingLabel())
        return; // the name wasn't accepted, and stays to be mended
    if (!(event->modifiers() & Qt::ControlModifier))
        return m_scroller->TakeWheel(*event);
    m_zoomAngle += event->angleDelta().y();
    if (const int steps = m_zoomAngle / 120; steps != 0) {
        m_zoomAngle %= 120;
        Q_EMIT ZoomRequested(steps);
    }
}

void GroupingListView::SetHotRow(int row)
{
    const int before = std::exchange(m_hotRow, row);
    if (before == row)
        return;
    UpdateRow(before);
    UpdateRow(row);
    Q_EMIT HoverChanged(row);
}

bool GroupingListView::event(QEvent* event)
{
    // Tab leaves the list; everything typed into it is a search, not a shortcut of one letter.
    if (event->type() == QEvent::ShortcutOverride) {
        const auto* key = static_cast<QKeyEvent*>(event);
        if (m_search->IsTyping() && !key->text().isEmpty()
            && !(key->modifiers() & (Qt::ControlModifier | Qt::AltModifier)) && key->text()[0].isPrint())
            event->accept();
        else if (key->key() != Qt::Key_Shift && key->key() != Qt::Key_AltGr)
            m_search->Finish();
    }
    return QAbstractScrollArea::event(event);
}

bool GroupingListView::viewportEvent(QEvent* event)
{
    if (event->type() == QEvent::Leave)
        SetHotRow(-1);
    return (m_touch && m_touch->Take(*event)) || QAbstractScrollArea::viewportEvent(event);
}

void GroupingListView::SetUsesKeyboard(bool uses)
{
    if (std::exchange(m_usesKeyboard, uses) != uses)
        UpdateRow(GetFocusRow());
}

void GroupingListView::focusInEvent(QFocusEvent* event)
{
    QAbstractScrollArea::focusInEvent(event);
    if (event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason)
        SetUsesKeyboard(true);
    viewport()->update();
}

void GroupingListView::focusOutEvent(QFocusEvent* event)
{
    QAbstractScrollArea::focusOutEvent(event);
    m_editor->ForgetClick();
    viewport()->update();
}

// Keyboard

void GroupingListView::MoveFocus(int row, Qt::KeyboardModifiers modifiers, bool newColumn)
{
    if (row < 0)
        row = GetFocusRow();
    if (row < 0)
        return;
    SetUsesKeyboard(true);
    SetFocusRow(row);
    if (newColumn)
        m_columnX = m_layout.RectOf(row).center().x();

    if (modifiers & Qt::ShiftModifier)
        m_selection->ExtendTo(row, modifiers);
    else if (!(modifiers & Qt::ControlModifier)) {
        if (const auto position = m_layout.Locate(row); position.IsItem())
            SetSelection({row}, row);
        else if (!m_layout.IsExpanded(position.group))
            m_selection->SetAnchor(row); // folded groups are selected as items are
    }
    ScrollRowIntoView(row);
}

void GroupingListView::SpaceKey(Qt::KeyboardModifiers modifiers)
{
    if (modifiers & Qt::ShiftModifier) {
        MoveFocus(GetFocusRow(), modifiers, true);
        return;
    }
    const auto position = m_layout.Locate(GetFocusRow());
    if (position.IsHeader())
        m_selection->ToggleGroup(GetFocusRow(), modifiers | Qt::ControlModifier);
    else
        SetRowSelected(GetFocusRow(), !(modifiers & Qt::ControlModifier) || !IsSelected(GetFocusRow()));
}

void GroupingListView::keyPressEvent(QKeyEvent* event)
{
    const auto modifiers = event->modifiers() & ~Qt::KeypadModifier;
    if (m_layout.RowCount() == 0 || modifiers & Qt::AltModifier) {
        event->ignore(); // Alt belongs to the window: back, forward, properties
        return;
    }
    if (event->matches(QKeySequence::SelectAll)) {
        SelectAll();
        return;
    }

    const auto focus = m_layout.Locate(GetFocusRow());
    const bool horizontal = m_layout.IsHorizontal();
    const auto neighbour = [this](bool isInNextLine, int direction) {
        return isInNextLine
            ? ListNeighbours::InNextLine(m_layout, GetFocusRow(), direction, m_columnX, SkipsGroupHeaders())
            : ListNeighbours::InSequence(m_layout, GetFocusRow(), direction);
    };
    switch (event->key()) {
    case Qt::Key_Left:
    case Qt::Key_Right: {
        const int direction = event->key() == Qt::Key_Right ? 1 : -1;
        if (focus.IsHeader() && !horizontal) {
            if (m_layout.IsExpanded(focus.group) != (direction > 0))
                ToggleGroup(focus.group);
        } else {
            MoveFocus(neighbour(horizontal, direction), modifiers, true);
        }
        return;
    }
    case Qt::Key_Up:
    case Qt::Key_Down: {
        const int direction = event->key() == Qt::Key_Down ? 1 : -1;
        MoveFocus(neighbour(!horizontal, direction), modifiers, false);
        return;
    }
    case Qt::Key_PageUp:
        MoveFocus(
            ListNeighbours::OnNextPage(m_layout, GetFocusRow(), -1, m_columnX, viewport()->size()), modifiers, false);
        return;
    case Qt::Key_PageDown:
        MoveFocus(
            ListNeighbours::OnNextPage(m_layout, GetFocusRow(), 1, m_columnX, viewport()->size()), modifiers, false);
        return;
    case Qt::Key_Home:
        MoveFocus(ListNeighbours::Outermost(m_layout, -1), modifiers, true);
        return;
    case Qt::Key_End:
        MoveFocus(ListNeighbours::Outermost(m_layout, 1), modifiers, true);
        return;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (modifiers & ~Qt::ShiftModifier)
            break;
        if (event->isAutoRepeat()) // it has closed a dialog, or opened the group already
            return;
        if (focus.IsHeader())
            ToggleGroup(focus.group);
        else if (focus.IsItem())
            Q_EMIT Activated(GetFocusRow());
        return;
    case Qt::Key_F2:
        BeginLabelEdit(GetFocusRow());
        return;
    case Qt::Key_Space:
        if (m_search->IsTyping() && modifiers == Qt::NoModifier)
            break; // a blank in the name that is being typed
        SpaceKey(modifiers);
        return;
    default:
        break;
    }

    const QString text = event->text();
    if (!text.isEmpty() && text[0].isPrint() && !(modifiers & Qt::ControlModifier))
        m_search->Type(text);
    else
        event->ignore();
}
