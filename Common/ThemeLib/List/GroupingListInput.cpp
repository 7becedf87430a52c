// What mouse and keyboard do in a GroupingListView.
#include "Common/ThemeLib/List/CLabelEdit.h"
#include "Common/ThemeLib/List/GroupingListView.h"

#include <QAccessible>
#include <QScrollBar>
#include <QStyleHints>

namespace {

constexpr int s_typeAheadMs = 600; // letters typed within this time belong together
constexpr int s_searchSliceMs = 4; // a million names take a quarter of a second
constexpr int s_autoScrollMs = 15;
constexpr int s_dragEdge = 32;    // something that is dragged this near an edge scrolls the list
constexpr int s_dragRestMs = 300; // after a while: it may just be on its way in or out

} // namespace

// Selection

void GroupingListView::AnnounceSelection()
{
    viewport()->update();
    if (!std::exchange(m_selectionAnnounced, false))
        return;
    // Queued: one gesture may change thousands of rows in several steps.
    QMetaObject::invokeMethod(
        this,
        [this] {
            m_selectionAnnounced = true;
            if (QAccessible::isActive()) {
                QAccessibleValueChangeEvent event(this, Describe());
                QAccessible::updateAccessibility(&event);
            }
            Q_EMIT SelectionChanged();
        },
        Qt::QueuedConnection);
}

void GroupingListView::SetFocusRow(int row)
{
    if (row == m_focusRow || (row >= 0 && !m_layout.IsShown(row)))
        return;
    const int before = std::exchange(m_focusRow, row);
    UpdateRow(before);
    UpdateRow(row);
    Q_EMIT FocusRowChanged(row);
}

bool GroupingListView::SelectItem(int row, bool selected)
{
    if (!m_layout.Locate(row).IsItem() || !m_selection.Set(row, selected))
        return false;
    const auto next = [this](int from) { return m_nextTwin.empty() ? from : m_nextTwin[static_cast<size_t>(from)]; };
    for (int twin = next(row); twin != row; twin = next(twin))
        m_selection.Set(twin, selected);
    return true;
}

void GroupingListView::SetRowSelected(int row, bool selected)
{
    if (SelectItem(row, selected))
        AnnounceSelection();
}

void GroupingListView::SelectRange(int from, int to, bool selected)
{
    for (int row = std::max(0, std::min(from, to)), last = std::max(from, to); row <= last; ++row)
        SelectItem(row, selected);
    AnnounceSelection();
}

void GroupingListView::SetSelection(const std::vector<int>& rows, int focusRow)
{
    m_selection.Reset(m_layout.RowCount());
    for (const int row : rows)
        SelectItem(row, true);
    SetFocusRow(focusRow);
    if (focusRow >= 0)
        m_anchorRow = focusRow;
    AnnounceSelection();
}

void GroupingListView::SelectOnly(int row)
{
    SetSelection({row}, row);
    m_columnX = m_layout.RectOf(row).center().x();
    ScrollRowIntoView(row);
}

void GroupingListView::SelectAll()
{
    SelectRange(0, m_layout.RowCount() - 1);
}

void GroupingListView::DeselectAll()
{
    if (m_selection.Count() > 0) {
        m_selection.Reset(m_layout.RowCount());
        AnnounceSelection();
    }
}

void GroupingListView::InvertSelection()
{
    for (int row = 0; row < m_layout.RowCount(); ++row)
        if (m_layout.Locate(row).IsItem())
            m_selection.Set(row, !m_selection.Contains(row));
    AnnounceSelection();
}

// Mouse

void GroupingListView::mousePressEvent(QMouseEvent* event)
{
    m_nameSearches.clear();
    const QPoint point = event->pos();
    const auto modifiers = event->modifiers();
    if (IsEditingLabel()) {
        setFocus(); // ends the editing; the next press acts
        return;
    }
    SetUsesKeyboard(false);
    m_pressPoint = m_pointer = point;
    m_pressRow = m_clickRow = m_editRow = -1;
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
        BeginMarquee(point, modifiers);
    else if (m_layout.Locate(row).IsHeader())
        ExpandButtonRect(GetRowRect(row)).contains(point) ? ToggleGroup(m_layout.Locate(row).group)
                                                          : ClickGroupHeader(row, modifiers);
    else if (!PressItemMark(row, event))
        ClickItem(row, modifiers);
}

void GroupingListView::ClickItem(int row, Qt::KeyboardModifiers modifiers)
{
    m_pressRow = row;
    const bool wasSelected = IsSelected(row);
    if (modifiers & Qt::ShiftModifier) {
        if (!(modifiers & Qt::ControlModifier))
            m_selection.Reset(m_layout.RowCount());
        SetFocusRow(row);
        SelectRange(m_anchorRow, row);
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

// Selects the whole group, or nothing of it when all of it is selected.
void GroupingListView::ClickGroupHeader(int row, Qt::KeyboardModifiers modifiers)
{
    const int first = row + 1, end = first + m_layout.ItemCount(m_layout.Locate(row).group);
    const bool wasSelected = m_selection.CountIn(first, end) == end - first;
    if (!(modifiers & Qt::ControlModifier))
        m_selection.Reset(m_layout.RowCount());
    SetFocusRow(row);
    SelectRange(first, end - 1, !wasSelected);
}

void GroupingListView::mouseMoveEvent(QMouseEvent* event)
{
    m_pointer = event->pos();
    if (m_marquee != Marquee::None) {
        TrackMarquee();
        return;
    }
    if (m_pressRow >= 0
        && (event->buttons() & Qt::LeftButton || (event->buttons() & Qt::RightButton && DragsWithRightButton()))) {
        if ((m_pointer - m_pressPoint).manhattanLength() >= QApplication::startDragDistance()) {
            if (!IsSelected(m_pressRow)) // pressed with Ctrl
                SetRowSelected(m_pressRow, true);
            m_pressRow = m_clickRow = m_editRow = -1;
            BeginDrag();
        }
        return;
    }
    SetHotRow(HitTest(m_pointer));
}

void GroupingListView::mouseReleaseEvent(QMouseEvent* event)
{
    m_pressRow = -1;
    if (m_marquee != Marquee::None) {
        EndMarquee();
        return;
    }
    const int row = std::exchange(m_clickRow, -1);
    if (event->button() != Qt::LeftButton || row < 0 || HitTest(event->pos()) != row)
        return;
    if (event->modifiers() & Qt::ControlModifier) {
        m_anchorRow = row;
        SetRowSelected(row, !IsSelected(row));
        return;
    }
    if (GetSelectedCount() > 1)
        SetSelection({row}, row);
    else if (m_editRow == row && GetLabelRect(row).contains(event->pos()))
        m_editDelay.start(QGuiApplication::styleHints()->mouseDoubleClickInterval(), this);
}

void GroupingListView::mouseDoubleClickEvent(QMouseEvent* event)
{
    m_editDelay.stop();
    m_clickRow = m_editRow = -1;
    const int row = HitTest(event->pos());
    if (event->button() != Qt::LeftButton || row < 0)
        return;
    if (m_layout.Locate(row).IsHeader())
        ToggleGroup(m_layout.Locate(row).group);
    else if (!PressItemMark(row, event) && !(event->modifiers() & (Qt::ControlModifier | Qt::ShiftModifier)))
        Q_EMIT Activated(row);
}

void GroupingListView::wheelEvent(QWheelEvent* event)
{
    if (event->modifiers() & Qt::ControlModifier) {
        m_zoomAngle += event->angleDelta().y();
        if (const int steps = m_zoomAngle / 120; steps != 0) {
            m_zoomAngle %= 120;
            Q_EMIT ZoomRequested(steps);
        }
        return;
    }
    const QPoint angle
        = event->modifiers() & Qt::ShiftModifier ? event->angleDelta().transposed() : event->angleDelta();
    if (std::abs(angle.x()) > std::abs(angle.y()) && !m_layout.IsHorizontal()) {
        horizontalScrollBar()->setValue(horizontalScrollBar()->value() - angle.x());
        return;
    }
    if (!event->pixelDelta().isNull()) { // a touch pad glides by itself
        m_glide.stop();
        const QPoint delta = event->pixelDelta();
        MainScrollBar()->setValue(MainScrollBar()->value() - (delta.y() != 0 ? delta.y() : delta.x()));
        return;
    }
    const double notches = (event->angleDelta().y() != 0 ? event->angleDelta().y() : event->angleDelta().x()) / 120.;
    ScrollTo(ScrollPosition() - qRound(notches * MainScrollBar()->singleStep()), true);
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
        if (!m_typed.isEmpty() && m_sinceTyped.elapsed() < s_typeAheadMs && !key->text().isEmpty()
            && !(key->modifiers() & (Qt::ControlModifier | Qt::AltModifier)) && key->text()[0].isPrint())
            event->accept();
        else if (key->key() != Qt::Key_Shift && key->key() != Qt::Key_AltGr)
            SearchTyped(QDeadlineTimer::Forever); // Enter and Delete mean the item whose name was typed
    }
    return QAbstractScrollArea::event(event);
}

bool GroupingListView::viewportEvent(QEvent* event)
{
    if (event->type() == QEvent::Leave)
        SetHotRow(-1);
    return QAbstractScrollArea::viewportEvent(event);
}

void GroupingListView::SetUsesKeyboard(bool uses)
{
    if (std::exchange(m_usesKeyboard, uses) != uses)
        UpdateRow(m_focusRow);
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
    m_editDelay.stop();
    viewport()->update();
}

// Marquee

void GroupingListView::BeginMarquee(QPoint point, Qt::KeyboardModifiers modifiers)
{
    m_marquee = modifiers & Qt::ControlModifier ? Marquee::Toggle
        : modifiers & Qt::ShiftModifier         ? Marquee::Extend
                                                : Marquee::Replace;
    if (m_marquee == Marquee::Replace)
        DeselectAll();
    m_beforeMarquee = m_selection;
    m_marqueeStart = point + Origin();
    m_marqueeRect = {};
}

void GroupingListView::TrackMarquee()
{
    const QRect view = viewport()->rect();
    if (view.contains(m_pointer))
        m_autoScroll.stop();
    else if (!m_autoScroll.isActive())
        m_autoScroll.start(s_autoScrollMs, this);

    m_marqueeRect = QRect(m_marqueeStart, m_pointer + Origin()).normalized();
    m_selection.Assign(m_beforeMarquee);
    if (m_marqueeRect.width() > 2 || m_marqueeRect.height() > 2)
        m_layout.ForEachIn(m_marqueeRect, [this](int row, const QRect& rect) {
            const int inset = std::min(10, rect.height() / 4); // lines of text are lower than thumbnails
            if (rect.adjusted(inset, inset, -inset, -inset).intersects(m_marqueeRect))
                SelectItem(row, m_marquee != Marquee::Toggle || !m_beforeMarquee.Contains(row));
        });
    AnnounceSelection();
}

void GroupingListView::EndMarquee()
{
    m_autoScroll.stop();
    m_marquee = Marquee::None;
    if (const int first = m_selection.Next(0); first >= 0 && !m_marqueeRect.isNull()) {
        SetFocusRow(first);
        m_anchorRow = first;
    }
    viewport()->update();
}

void GroupingListView::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_autoScroll.timerId()) {
        // The further out the pointer, the faster.
        const QRect view = viewport()->rect();
        const auto beyond
            = [](int at, int first, int last) { return at < first ? at - first : std::max(0, at - last); };
        verticalScrollBar()->setValue(
            verticalScrollBar()->value() + beyond(m_pointer.y(), view.top(), view.bottom()) / 3);
        horizontalScrollBar()->setValue(
            horizontalScrollBar()->value() + beyond(m_pointer.x(), view.left(), view.right()) / 3);
        TrackMarquee();
    } else if (event->timerId() == m_dragScroll.timerId()) {
        ScrollUnderDrag();
    } else if (event->timerId() == m_searchingOn.timerId()) {
        SearchTyped(QDeadlineTimer(s_searchSliceMs));
    } else if (event->timerId() == m_editDelay.timerId()) {
        m_editDelay.stop();
        BeginLabelEdit(std::exchange(m_editRow, -1));
    } else {
        QAbstractScrollArea::timerEvent(event);
    }
}

// Dragging

void GroupingListView::SetDragPointer(std::optional<QPoint> point)
{
    const QRect calm = m_layout.IsHorizontal() ? viewport()->rect().adjusted(s_dragEdge, 0, -s_dragEdge, 0)
                                               : viewport()->rect().adjusted(0, s_dragEdge, 0, -s_dragEdge);
    m_pointer = point.value_or(m_pointer);
    if (!point || calm.contains(*point))
        m_dragScroll.stop();
    else if (!m_dragScroll.isActive())
        m_dragScroll.start(s_dragRestMs, this);
}

// The nearer the edge, the faster.
void GroupingListView::ScrollUnderDrag()
{
    const int at = m_layout.IsHorizontal() ? m_pointer.x() : m_pointer.y();
    const int length = m_layout.IsHorizontal() ? viewport()->width() : viewport()->height();
    const int depth = at < s_dragEdge ? at - s_dragEdge : std::max(0, at - (length - s_dragEdge));
    MainScrollBar()->setValue(MainScrollBar()->value() + depth);
    m_dragScroll.start(s_autoScrollMs, this);
}

// Keyboard

int GroupingListView::SequenceNeighbour(int row, int direction) const
{
    for (row += direction; row >= 0 && row < m_layout.RowCount(); row += direction) {
        const auto position = m_layout.Locate(row);
        if (position.IsItem() && m_layout.IsShown(row))
            return row;
        // Over the hidden items of a collapsed group in one step.
        if (position.IsItem() && direction < 0)
            row = m_layout.RowOf({position.group, -1});
        else if (position.IsHeader() && direction > 0 && !m_layout.IsExpanded(position.group))
            row += m_layout.ItemCount(position.group);
    }
    return -1;
}

int GroupingListView::LineNeighbour(int row, int direction) const
{
    const QRect rect = m_layout.RectOf(row);
    const QSize content = m_layout.ContentSize();
    if (m_layout.IsHorizontal()) {
        const int x = direction > 0 ? rect.right() + 1 : rect.left() - 1;
        return m_layout.NearestRow({x, 0, 1, content.height()}, {x, rect.center().y()});
    }
    int y = direction > 0 ? rect.bottom() + 1 : rect.top() - 1;
    int found = m_layout.NearestRow({0, y, content.width(), 1}, {m_columnX, y});
    while (found >= 0 && m_layout.Locate(found).IsHeader() && SkipsGroupHeaders()) {
        const QRect header = m_layout.RectOf(found);
        y = direction > 0 ? header.bottom() + 1 : header.top() - 1;
        found = m_layout.NearestRow({0, y, content.width(), 1}, {m_columnX, y});
    }
    return found;
}

int GroupingListView::PageNeighbour(int row, int direction) const
{
    const QRect rect = m_layout.RectOf(row);
    const QSize content = m_layout.ContentSize();
    const bool horizontal = m_layout.IsHorizontal();
    const int page = horizontal ? viewport()->width() - rect.width() : viewport()->height() - rect.height();
    QPoint to = rect.center();
    int& along = horizontal ? to.rx() : to.ry();
    along = std::clamp(along + direction * std::max(1, page), 0, (horizontal ? content.width() : content.height()) - 1);
    if (!horizontal)
        to.setX(m_columnX);
    const int found = horizontal ? m_layout.NearestRow({to.x(), 0, 1, content.height()}, to)
                                 : m_layout.NearestRow({0, to.y(), content.width(), 1}, to);
    if (found < 0)
        return OuterItem(direction);
    return m_layout.Locate(found).IsItem() ? found : SequenceNeighbour(found, direction);
}

int GroupingListView::OuterItem(int direction) const
{
    return direction < 0 ? SequenceNeighbour(-1, 1) : SequenceNeighbour(m_layout.RowCount(), -1);
}

void GroupingListView::MoveFocus(int row, Qt::KeyboardModifiers modifiers, bool newColumn)
{
    if (row < 0)
        row = m_focusRow;
    if (row < 0)
        return;
    SetUsesKeyboard(true);
    SetFocusRow(row);
    if (newColumn)
        m_columnX = m_layout.RectOf(row).center().x();

    if (modifiers & Qt::ShiftModifier) {
        if (!(modifiers & Qt::ControlModifier))
            m_selection.Reset(m_layout.RowCount());
        SelectRange(m_anchorRow, row);
    } else if (!(modifiers & Qt::ControlModifier) && m_layout.Locate(row).IsItem()) {
        SetSelection({row}, row);
    }
    ScrollRowIntoView(row);
}

void GroupingListView::SpaceKey(Qt::KeyboardModifiers modifiers)
{
    if (modifiers & Qt::ShiftModifier) {
        MoveFocus(m_focusRow, modifiers, true);
        return;
    }
    const auto position = m_layout.Locate(m_focusRow);
    if (position.IsHeader())
        ClickGroupHeader(m_focusRow, modifiers | Qt::ControlModifier);
    else
        SetRowSelected(m_focusRow, !(modifiers & Qt::ControlModifier) || !IsSelected(m_focusRow));
}

void GroupingListView::keyPressEvent(QKeyEvent* event)
{
    const auto modifiers = event->modifiers() & ~Qt::KeypadModifier;
    const bool typing = !m_typed.isEmpty() && m_sinceTyped.elapsed() < s_typeAheadMs;
    if (m_layout.RowCount() == 0 || modifiers & Qt::AltModifier) {
        event->ignore(); // Alt belongs to the window: back, forward, properties
        return;
    }
    if (event->matches(QKeySequence::SelectAll)) {
        SelectAll();
        return;
    }

    const auto focus = m_layout.Locate(m_focusRow);
    const bool horizontal = m_layout.IsHorizontal();
    switch (event->key()) {
    case Qt::Key_Left:
    case Qt::Key_Right: {
        const int direction = event->key() == Qt::Key_Right ? 1 : -1;
        if (focus.IsHeader() && !horizontal) {
            if (m_layout.IsExpanded(focus.group) != (direction > 0))
                ToggleGroup(focus.group);
        } else {
            MoveFocus(horizontal ? LineNeighbour(m_focusRow, direction) : SequenceNeighbour(m_focusRow, direction),
                modifiers, true);
        }
        return;
    }
    case Qt::Key_Up:
    case Qt::Key_Down: {
        const int direction = event->key() == Qt::Key_Down ? 1 : -1;
        MoveFocus(horizontal ? SequenceNeighbour(m_focusRow, direction) : LineNeighbour(m_focusRow, direction),
            modifiers, false);
        return;
    }
    case Qt::Key_PageUp:
        MoveFocus(PageNeighbour(m_focusRow, -1), modifiers, false);
        return;
    case Qt::Key_PageDown:
        MoveFocus(PageNeighbour(m_focusRow, 1), modifiers, false);
        return;
    case Qt::Key_Home:
        MoveFocus(OuterItem(-1), modifiers, true);
        return;
    case Qt::Key_End:
        MoveFocus(OuterItem(1), modifiers, true);
        return;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (modifiers & ~Qt::ShiftModifier)
            break;
        if (focus.IsHeader())
            ToggleGroup(focus.group);
        else if (focus.IsItem())
            Q_EMIT Activated(m_focusRow);
        return;
    case Qt::Key_F2:
        BeginLabelEdit(m_focusRow);
        return;
    case Qt::Key_Space:
        if (typing && modifiers == Qt::NoModifier)
            break; // a blank in the name that is being typed
        SpaceKey(modifiers);
        return;
    default:
        break;
    }

    const QString text = event->text();
    if (!text.isEmpty() && text[0].isPrint() && !(modifiers & Qt::ControlModifier))
        TypeAhead(text);
    else
        event->ignore();
}

// The next item whose name begins with what was typed. One letter again and again walks through its items, unless
// a name begins with them all, as "007" does.
void GroupingListView::TypeAhead(const QString& text)
{
    if (m_sinceTyped.isValid() && m_sinceTyped.elapsed() >= s_typeAheadMs)
        m_typed.clear();
    m_sinceTyped.start();
    m_typed += text;

    const int focus = std::max(0, m_focusRow);
    m_nameSearches.clear();
    if (m_typed.size() > 1 && m_typed.count(text) == m_typed.size())
        m_nameSearches.push_back({text, focus + 1});
    m_nameSearches.push_back({m_typed, m_typed == text && IsSelected(focus) ? focus + 1 : focus});
    SearchTyped(QDeadlineTimer(s_searchSliceMs));
}

void GroupingListView::SearchTyped(QDeadlineTimer until)
{
    m_searchingOn.stop();
    const int count = m_layout.RowCount();
    for (; !m_nameSearches.empty(); m_nameSearches.pop_back())
        for (NameSearch& search = m_nameSearches.back(); search.done < count; ++search.done) {
            const int row = (search.firstRow + search.done) % count;
            if (m_layout.Locate(row).IsItem() && GetRowText(row).startsWith(search.beginning, Qt::CaseInsensitive)) {
                m_nameSearches.clear();
                SetUsesKeyboard(true);
                Unfold(row);
                return SelectOnly(row);
            }
            if (search.done % 1024 == 1023 && until.hasExpired())
                return m_searchingOn.start(0, this);
        }
}

// Editing in place

bool GroupingListView::IsEditingLabel() const
{
    return m_edit != nullptr;
}

int GroupingListView::GetEditedRow() const
{
    return m_edit ? m_edit->Row() : -1;
}

void GroupingListView::KeepLabelEdit(const std::function<int()>& refill)
{
    CLabelEdit* const edit = std::exchange(m_edit, nullptr);
    const int row = refill();
    if (!edit)
        return;
    m_edit = edit;
    if (const QRect label = GetLabelRect(row); label.isValid())
        edit->MoveTo(row, label);
    else
        CloseLabelEdit();
}

void GroupingListView::BeginLabelEdit(int row)
{
    CloseLabelEdit();
    if (!m_layout.Locate(row).IsItem() || !m_layout.IsShown(row))
        return;
    ScrollRowIntoView(row);
    ScrollTo(ScrollPosition(), false); // the field needs its final place
    const QRect label = GetLabelRect(row);
    if (!label.isValid())
        return;

    m_edit = new CLabelEdit(row, label, viewport());
    m_edit->setMaxLength(GetLabelMaxLength());
    m_edit->SetText(GetLabelText(row), CLabelEdit::Select::Name);
    connect(m_edit, &CLabelEdit::Ended, this, &GroupingListView::EndLabelEdit);
    connect(m_edit, &CLabelEdit::Cancelled, this, [this] {
        CloseLabelEdit();
        setFocus();
    });
    m_edit->show();
    m_edit->setFocus();
}

void GroupingListView::EndLabelEdit(EditEnd end)
{
    if (!m_edit || m_edit->property("ending").toBool()) // a message box takes the focus
        return;
    m_edit->setProperty("ending", true);
    const int row = m_edit->Row();
    const bool accepted = m_edit->IsUnchanged() || CommitLabelEdit(row, m_edit->text(), end);
    if (!m_edit)
        return; // the list was filled anew meanwhile
    if (!accepted) {
        m_edit->setFocus();
        m_edit->setProperty("ending", false);
        return;
    }
    CloseLabelEdit();
    if (end != EditEnd::FocusLost)
        setFocus();
    if (const int next = SequenceNeighbour(row, 1); end == EditEnd::Tab && next >= 0) {
        SelectOnly(next);
        BeginLabelEdit(next);
    }
}

void GroupingListView::CloseLabelEdit()
{
    if (!m_edit)
        return;
    CLabelEdit* edit = m_edit;
    m_edit = nullptr;
    edit->disconnect(this);
    if (edit->hasFocus())
        setFocus(); // else it would go to whatever comes next in the window
    edit->hide();
    edit->deleteLater();
    viewport()->update();
}
