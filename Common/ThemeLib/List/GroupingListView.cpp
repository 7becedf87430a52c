#include "Common/ThemeLib/List/GroupingListView.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/List/GroupNavigation.h"
#include "Common/ThemeLib/List/ListLabelEditor.h"
#include "Common/ThemeLib/List/ListMarquee.h"
#include "Common/ThemeLib/List/ListNameSearch.h"
#include "Common/ThemeLib/List/ListNeighbours.h"
#include "Common/ThemeLib/List/ListScroller.h"
#include "Common/ThemeLib/List/ListSelection.h"
#include "Common/ThemeLib/List/ListTouch.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QAccessibleWidget>
#include <QScrollBar>

using orv::Str;
using orv::TextId;

namespace {

// A screen reader hears the focused row as the list's value; a million child objects aren't needed.
class ListAccessible : public QAccessibleWidget {
public:
    explicit ListAccessible(GroupingListView* list)
        : QAccessibleWidget(list, QAccessible::List)
    {
    }

    QString text(QAccessible::Text kind) const override
    {
        return kind == QAccessible::Value ? static_cast<GroupingListView*>(widget())->Describe()
                                          : QAccessibleWidget::text(kind);
    }
};

QAccessibleInterface* MakeAccessible(const QString&, QObject* object)
{
    auto* list = qobject_cast<GroupingListView*>(object);
    return list ? new ListAccessible(list) : nullptr;
}

} // namespace

GroupingListView::GroupingListView(QWidget* parent)
    : QAbstractScrollArea(parent)
    , m_selection(std::make_unique<ListSelection>(m_layout))
    , m_scroller(std::make_unique<ListScroller>(*this, m_layout))
    , m_marquee(std::make_unique<ListMarquee>(*viewport(), m_layout, *m_selection, *m_scroller))
    , m_search(std::make_unique<ListNameSearch>(*this,
          [this](int row) {
              SetUsesKeyboard(true);
              Unfold(row);
              SelectOnly(row);
          }))
    , m_editor(std::make_unique<ListLabelEditor>(*this))
    , m_touch(std::make_unique<ListTouch>(*viewport(), *m_scroller, [this](int steps) { Q_EMIT ZoomRequested(steps); }))
    , m_navigation(new GroupNavigation(this))
{
    [[maybe_unused]] static const bool s_once = (QAccessible::installFactory(MakeAccessible), true);

    setFocusPolicy(Qt::StrongFocus);
    setFrameShape(QFrame::NoFrame);
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
    viewport()->setMouseTracking(true);
    SetOnPane(false);
    addScrollBarWidget(m_navigation, Qt::AlignBottom);

    m_layout.margin = ListMetrics().inset;
    m_layout.flowWidth = [this](int row) { return GetFlowItemWidth(row); };

    connect(m_selection.get(), &ListSelection::Touched, viewport(), qOverload<>(&QWidget::update));
    connect(m_selection.get(), &ListSelection::Changed, this, [this] {
        if (QAccessible::isActive()) {
            QAccessibleValueChangeEvent event(this, Describe());
            QAccessible::updateAccessibility(&event);
        }
        Q_EMIT SelectionChanged();
    });
    connect(m_selection.get(), &ListSelection::FocusMoved, this, [this](int before, int row) {
        UpdateRow(before);
        UpdateRow(row);
        Q_EMIT FocusRowChanged(row);
    });
}

GroupingListView::~GroupingListView() = default;

// Content

void GroupingListView::SetItemCount(int count)
{
    m_layout.SetItemCount(count);
    ContentChanged();
}

void GroupingListView::SetGroups(const std::vector<int>& itemCounts, const std::vector<int>& collapsedGroups)
{
    m_layout.SetGroups(itemCounts);
    for (const int group : collapsedGroups)
        m_layout.SetExpanded(group, false);
    ContentChanged();
}

void GroupingListView::SetTwinRows(std::vector<int> next)
{
    m_selection->SetTwinRows(std::move(next));
}

void GroupingListView::ForgetRows()
{
    m_marquee->Cancel();
    m_search->Cancel();
    m_editor->ForgetClick();
    m_hotRow = m_dropRow = m_insertionRow = m_pressRow = m_clickRow = m_editRow = -1;
}

void GroupingListView::AnnounceContent()
{
    Q_EMIT ContentReplaced();
    m_announcedRows = {-2, -2}; // other items stand on the same rows
    AnnounceVisibleRows();
}

void GroupingListView::ContentChanged()
{
    m_editor->Close();
    m_scroller->Stop();
    ForgetRows();
    m_layout.top = m_layout.IsGrouped() ? 4 : m_headingHeight;
    m_selection->Reset(ListNeighbours::Outermost(m_layout, -1));
    m_columnX = 0;

    PlaceRows(-1, {});
    verticalScrollBar()->setValue(0);
    horizontalScrollBar()->setValue(0);
    AnnounceContent();
    // By itself a bar takes its room after the next paint, and columns would be seen that don't stay.
    if (verticalScrollBar()->maximum() > 0 && !verticalScrollBar()->isVisible())
        setVerticalScrollBarPolicy(verticalScrollBarPolicy());
}

void GroupingListView::InsertEntry(ListLayout::Position before, int count)
{
    ChangeRows([&] { return m_layout.InsertItems(before, count); });
}

void GroupingListView::InsertGroup(int before, int itemCount)
{
    ChangeRows([&] { return m_layout.InsertGroup(before, itemCount); });
}

void GroupingListView::DeleteEntries(std::vector<int> rows)
{
    ChangeRows([&] { return m_layout.DeleteRows(std::move(rows)); });
}

void GroupingListView::ChangeRows(const std::function<ListLayout::RowMap()>& change)
{
    m_scroller->Finish();
    std::vector<std::pair<int, QPoint>> watched; // the first of them that stays keeps its place
    if (viewport()->rect().intersects(GetRowRect(GetFocusRow())))
        watched.emplace_back(GetFocusRow(), GetRowRect(GetFocusRow()).topLeft());
    for (const int row : GetRowsInView())
        watched.emplace_back(row, GetRowRect(row).topLeft());
    const int focus = GetFocusRow(), edited = GetEditedRow(), pressed = m_pressRow;

    const ListLayout::RowMap rows = change();
    const auto newRowOf = [&](int row) { return rows.NewRowOf(row); };
    // The focus of an item that is gone goes to what takes its place.
    int newFocus = newRowOf(focus);
    if (newFocus < 0)
        newFocus = ListNeighbours::InSequence(m_layout, rows.PlaceOf(std::max(0, focus)) - 1, 1);
    if (newFocus < 0)
        newFocus = ListNeighbours::Outermost(m_layout, 1);
    KeepPress([&] {
        ForgetRows();
        return newRowOf(pressed);
    });
    m_selection->Follow(newRowOf, newFocus);

    const auto stays = std::ranges::find_if(watched, [&](const auto& row) { return newRowOf(row.first) >= 0; });
    m_editor->KeepOver([&] {
        if (stays != watched.end())
            PlaceRows(newRowOf(stays->first), stays->second);
        else
            PlaceRows(watched.empty() ? -1 : std::min(rows.PlaceOf(watched.back().first), RowCount() - 1), {});
        return newRowOf(edited);
    });
    AnnounceContent();
    if (newFocus != focus || newRowOf(focus) < 0)
        Q_EMIT FocusRowChanged(newFocus);
}

// Look

void GroupingListView::SetMetrics(const ListMetrics& metrics)
{
    m_layout.headerHeight = metrics.headerHeight;
    m_layout.margin = metrics.inset;
    m_layout.spacing = metrics.spacing;
    m_layout.sharesWidth = metrics.sharesWidth;
    m_hasNavigation = metrics.hasNavigation;
    SetOnPane(metrics.isOnPane);
    Relayout();
}

void GroupingListView::SetOnPane(bool isOnPane)
{
    m_isOnPane = isOnPane;
    for (QScrollBar* bar : {verticalScrollBar(), horizontalScrollBar()})
        bar->setProperty(StyleMark::OnCanvas, !isOnPane);
}

void GroupingListView::SetMode(ListMode mode, QSize cell)
{
    Relayout([&] {
        m_layout.mode = mode;
        m_layout.cell = cell;
    });
}

void GroupingListView::SetColumnsWidth(int width)
{
    m_layout.columnsWidth = width;
    Relayout();
}

void GroupingListView::SetHeadingHeight(int height)
{
    m_headingHeight = height;
    if (!m_layout.IsGrouped()) {
        m_layout.top = height;
        Relayout();
    }
}

// What the user looks at stays where it is: the focused row if it is in view, else the first one.
void GroupingListView::Relayout(const std::function<void()>& change)
{
    FinishScrolling();
    const int kept = viewport()->rect().intersects(GetRowRect(GetFocusRow())) ? GetFocusRow() : GetVisibleRows().first;
    const QPoint place = GetRowRect(kept).topLeft();
    if (change)
        change();
    PlaceRows(kept, place);
    AnnounceVisibleRows();
}

void GroupingListView::PlaceRows(int keptRow, QPoint place)
{
    const bool atStart = Origin().isNull();
    m_layout.Place(viewport()->size());
    m_scroller->FitToContent();
    if (!atStart)
        m_scroller->PlaceAt(keptRow, place, false);
    m_editor->MoveTo(GetEditedRow());
    m_navigation->setVisible(m_hasNavigation && m_layout.GroupCount() > 1 && !m_layout.IsHorizontal());
    viewport()->update();
}

void GroupingListView::resizeEvent(QResizeEvent* event)
{
    QAbstractScrollArea::resizeEvent(event);
    const bool wasSeen = QRect(QPoint(), event->oldSize()).intersects(GetRowRect(GetFocusRow()));
    Relayout();
    if (wasSeen && !viewport()->rect().intersects(GetRowRect(GetFocusRow())))
        ScrollRowIntoView(GetFocusRow()); // a smaller window still shows where one is
}

// Selection

bool GroupingListView::IsSelected(int row) const
{
    return m_selection->Rows().Contains(row);
}

int GroupingListView::GetSelectedCount() const
{
    return m_selection->Rows().Count();
}

uint64_t GroupingListView::GetSelectionRevision() const
{
    return m_selection->Rows().Revision();
}

std::vector<int> GroupingListView::GetSelectedRows() const
{
    return m_selection->Rows().Rows();
}

void GroupingListView::SetSelection(const std::vector<int>& rows, int focusRow)
{
    m_selection->Set(rows, focusRow);
}

int GroupingListView::GetAnchorRow() const
{
    return m_selection->Anchor();
}

void GroupingListView::SetAnchorRow(int row)
{
    m_selection->SetAnchor(row);
}

void GroupingListView::SelectOnly(int row)
{
    SetSelection({row}, row);
    m_columnX = m_layout.RectOf(row).center().x();
    ScrollRowIntoView(row);
}

void GroupingListView::SetRowSelected(int row, bool selected)
{
    m_selection->Select(row, selected);
}

void GroupingListView::SelectAll()
{
    m_selection->SelectRange(0, RowCount() - 1);
}

void GroupingListView::DeselectAll()
{
    m_selection->Clear();
}

void GroupingListView::InvertSelection()
{
    m_selection->Invert();
}

int GroupingListView::GetFocusRow() const
{
    return m_selection->Focus();
}

void GroupingListView::SetFocusRow(int row)
{
    m_selection->SetFocus(row);
}

// Editing in place

void GroupingListView::BeginLabelEdit(int row)
{
    m_editor->Begin(row);
}

int GroupingListView::GetEditedRow() const
{
    return m_editor->Row();
}

void GroupingListView::KeepLabelEdit(const std::function<int()>& refill)
{
    m_editor->KeepOver(refill);
}

void GroupingListView::KeepPress(const std::function<int()>& refill)
{
    const bool isPressed = m_pressRow >= 0, isClick = m_clickRow >= 0;
    const int row = refill();
    m_pressRow = isPressed ? row : -1;
    m_clickRow = isClick ? row : -1;
}

void GroupingListView::KeepTyping(const std::function<void()>& refill)
{
    m_search->KeepOver(refill);
}

// Places

QPoint GroupingListView::Origin() const
{
    return m_scroller->Origin();
}

QRect GroupingListView::GetRowRect(int row) const
{
    const QRect rect = m_layout.RectOf(row);
    return rect.isEmpty() ? QRect() : rect.translated(-Origin());
}

int GroupingListView::HitTest(QPoint point) const
{
    const int row = m_layout.RowAt(point + Origin());
    return row >= 0 && (m_layout.Locate(row).IsHeader() || HitsItem(row, point)) ? row : -1;
}

bool GroupingListView::HitsItem(int row, QPoint point) const
{
    // Between two items there is room to begin a marquee.
    const int gap = m_layout.mode == ListMode::Grid || m_layout.mode == ListMode::TightGrid ? 3 : 0;
    return GetRowRect(row).adjusted(gap, gap, -gap, -gap).contains(point);
}

std::pair<int, int> GroupingListView::GetVisibleRows() const
{
    std::pair<int, int> rows{-1, -1};
    m_layout.ForEachIn(viewport()->rect().translated(Origin()), [&](int row, const QRect&) {
        if (rows.first < 0)
            rows.first = row;
        rows.second = row;
    });
    return rows;
}

std::vector<int> GroupingListView::GetRowsInView(int viewsAway) const
{
    const QRect view = viewport()->rect();
    const QPoint step = m_layout.IsHorizontal() ? QPoint(view.width(), 0) : QPoint(0, view.height());
    std::vector<int> rows;
    m_layout.ForEachIn(
        view.translated(Origin() + viewsAway * step), [&](int row, const QRect&) { rows.push_back(row); });
    return rows;
}

void GroupingListView::AnnounceVisibleRows()
{
    const auto rows = GetVisibleRows();
    if (rows == std::exchange(m_announcedRows, rows))
        return;
    m_navigation->SetLastVisibleGroup(m_layout.Locate(rows.second).group);
    Q_EMIT VisibleRowsChanged();
}

QRect GroupingListView::RectOfCaption(const QString& text) const
{
    for (const int row : GetRowsInView())
        if (GetRowText(row) == text)
            return GetRowRect(row).intersected(viewport()->rect()).translated(viewport()->pos());
    return {};
}

void GroupingListView::UpdateRow(int row)
{
    viewport()->update(GetRowRect(row));
}

// Scrolling

int GroupingListView::ScrollPosition() const
{
    return m_scroller->Position();
}

void GroupingListView::ScrollTo(int position, bool smooth)
{
    m_scroller->ScrollTo(position, smooth);
}

void GroupingListView::ScrollRowIntoView(int row)
{
    m_scroller->ScrollIntoView(row);
}

void GroupingListView::EnsureVisible(int row)
{
    m_scroller->PlaceAt(row, {}, true);
}

void GroupingListView::PlaceRowAt(int row, QPoint place)
{
    m_scroller->PlaceAt(row, place, false);
}

void GroupingListView::ScrollToNextGroup(int direction)
{
    m_scroller->ScrollToNextGroup(direction);
}

void GroupingListView::FinishScrolling()
{
    if (m_scroller->IsGliding())
        m_scroller->Finish();
}

void GroupingListView::SetDragPointer(std::optional<QPoint> point)
{
    m_scroller->SetDragPointer(point);
}

void GroupingListView::scrollContentsBy(int dx, int dy)
{
    if (m_marquee->IsActive())
        m_marquee->FollowScroll();
    else
        viewport()->scroll(dx, dy);
    m_editor->MoveTo(GetEditedRow());
    AnnounceVisibleRows();
}

// Groups

void GroupingListView::SetExpanded(int group, bool expanded)
{
    if (m_layout.IsExpanded(group) == expanded)
        return;
    m_layout.SetExpanded(group, expanded);
    if (!expanded && m_layout.Locate(GetFocusRow()).group == group)
        SetFocusRow(m_layout.RowOf({group, -1}));
    m_announcedRows = {-2, -2}; // others may lie between the same two
    Relayout();
    Q_EMIT GroupToggled(group);
}

void GroupingListView::ToggleGroup(int group)
{
    const bool expanding = !m_layout.IsExpanded(group);
    SetExpanded(group, expanding);
    if (!expanding || m_layout.ItemCount(group) == 0)
        return;
    // As much of the group as the view has room for.
    const int header = m_layout.RowOf({group, -1});
    const int last = m_layout.RowOf({group, m_layout.ItemCount(group) - 1});
    if (m_layout.RectOf(last).bottom() - m_layout.RectOf(header).top() > viewport()->height())
        EnsureVisible(header);
    else
        ScrollRowIntoView(last);
}

void GroupingListView::Unfold(int row)
{
    if (const auto position = m_layout.Locate(row); position.IsItem() && m_layout.IsGrouped())
        SetExpanded(position.group, true);
}

void GroupingListView::SetAllExpanded(bool expanded)
{
    for (int group = 0; group < m_layout.GroupCount(); ++group)
        m_layout.SetExpanded(group, expanded);
    if (!m_layout.IsShown(GetFocusRow()))
        SetFocusRow(m_layout.RowOf({m_layout.Locate(GetFocusRow()).group, -1}));
    m_announcedRows = {-2, -2};
    Relayout();
    Q_EMIT GroupToggled(-1);
}

QString GroupingListView::Describe() const
{
    const auto position = m_layout.Locate(GetFocusRow());
    if (position.group < 0)
        return {};
    if (position.IsHeader())
        return Str(m_layout.IsExpanded(position.group) ? TextId(115004, "%1, group of %2, expanded")
                                                       : TextId(115003, "%1, group of %2, collapsed"))
            .arg(GetRowText(GetFocusRow()), QString::number(m_layout.ItemCount(position.group)));
    const int number = GetFocusRow() + 1 - (m_layout.IsGrouped() ? position.group + 1 : 0);
    return Str(IsSelected(GetFocusRow()) ? TextId(115002, "%1, %2 of %3, selected") : TextId(115001, "%1, %2 of %3"))
        .arg(GetRowText(GetFocusRow()), QString::number(number), QString::number(m_layout.ItemCount()));
}
