#include "Common/ThemeLib/List/GroupingListView.h"

#include "Common/ThemeLib/List/CLabelEdit.h"
#include "Common/ThemeLib/List/GroupNavigation.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QAccessibleWidget>
#include <QLocale>
#include <QScrollBar>

using orv::Str;
using orv::TextId;

namespace {

constexpr int s_glideMs = 160;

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
    , m_navigation(new GroupNavigation(this))
{
    [[maybe_unused]] static const bool s_once = (QAccessible::installFactory(MakeAccessible), true);

    setFocusPolicy(Qt::StrongFocus);
    setFrameShape(QFrame::NoFrame);
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
    viewport()->setMouseTracking(true);
    verticalScrollBar()->setProperty("onList", true);
    horizontalScrollBar()->setProperty("onList", true);
    addScrollBarWidget(m_navigation, Qt::AlignBottom);

    m_layout.margin = 10;
    m_layout.flowWidth = [this](int row) { return GetFlowItemWidth(row); };

    m_glide.setDuration(s_glideMs);
    m_glide.setEasingCurve(QEasingCurve::OutCubic);
    connect(&m_glide, &QVariantAnimation::valueChanged, this,
        [this](const QVariant& value) { MainScrollBar()->setValue(value.toInt()); });
}

GroupingListView::~GroupingListView() = default;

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

void GroupingListView::ContentChanged()
{
    CloseLabelEdit();
    m_glide.stop();
    m_autoScroll.stop();
    m_marquee = Marquee::None;
    m_hotRow = m_dropRow = m_insertionRow = m_pressRow = m_clickRow = m_editRow = -1;
    m_typed.clear();
    m_nameSearches.clear();
    const bool hadSelection = m_selection.Count() > 0;
    m_selection.Reset(m_layout.RowCount());
    m_nextTwin.clear();
    m_layout.top = m_layout.IsGrouped() ? 4 : m_headingHeight;
    m_focusRow = -1;
    m_focusRow = OuterItem(-1);
    m_anchorRow = std::max(0, m_focusRow);
    m_columnX = 0;

    Relayout();
    verticalScrollBar()->setValue(0);
    horizontalScrollBar()->setValue(0);
    Q_EMIT ContentReplaced();
    m_announcedRows = {-2, -2}; // other items stand on the same rows
    AnnounceVisibleRows();
    if (hadSelection)
        AnnounceSelection();
}

void GroupingListView::SetMode(ListMode mode, QSize cell)
{
    m_layout.mode = mode;
    m_layout.cell = cell;
    Relayout();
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

void GroupingListView::Relayout()
{
    if (m_glide.state() == QAbstractAnimation::Running)
        ScrollTo(ScrollPosition(), false);
    // What the user looks at stays where it is: the focused row if it is in view, else the first one.
    int kept = m_focusRow;
    if (const QRect rect = GetRowRect(kept); rect.isEmpty() || !viewport()->rect().intersects(rect))
        kept = GetVisibleRows().first;
    const QPoint place = GetRowRect(kept).topLeft();
    const bool atStart = Origin().isNull();

    m_layout.Place(viewport()->size());

    const QSize view = viewport()->size(), content = m_layout.ContentSize();
    const bool wide
        = m_layout.IsHorizontal() || m_layout.mode == ListMode::Details || m_layout.mode == ListMode::TallDetails;
    const QSize slot = m_layout.cell;
    verticalScrollBar()->setRange(0, m_layout.IsHorizontal() ? 0 : std::max(0, content.height() - view.height()));
    verticalScrollBar()->setPageStep(view.height());
    verticalScrollBar()->setSingleStep(
        slot.height() > 60 ? std::min(slot.height(), view.height() / 2 + 1) : 3 * slot.height());
    horizontalScrollBar()->setRange(0, wide ? std::max(0, content.width() - view.width()) : 0);
    horizontalScrollBar()->setPageStep(view.width());
    horizontalScrollBar()->setSingleStep(m_layout.IsHorizontal() ? slot.width() : 30);

    if (!atStart && kept >= 0) {
        const QPoint moved = m_layout.RectOf(kept).topLeft() - place;
        verticalScrollBar()->setValue(moved.y());
        horizontalScrollBar()->setValue(m_layout.IsHorizontal() ? moved.x() : horizontalScrollBar()->value());
    }
    if (m_edit)
        m_edit->MoveTo(m_edit->Row(), GetLabelRect(m_edit->Row()));
    m_navigation->setVisible(m_layout.GroupCount() > 1 && !m_layout.IsHorizontal());
    viewport()->update();
    AnnounceVisibleRows();
}

void GroupingListView::resizeEvent(QResizeEvent* event)
{
    QAbstractScrollArea::resizeEvent(event);
    Relayout();
}

// Places

QScrollBar* GroupingListView::MainScrollBar() const
{
    return m_layout.IsHorizontal() ? horizontalScrollBar() : verticalScrollBar();
}

QPoint GroupingListView::Origin() const
{
    return {horizontalScrollBar()->value(), verticalScrollBar()->value()};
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
    return m_glide.state() == QAbstractAnimation::Running ? m_glide.endValue().toInt() : MainScrollBar()->value();
}

void GroupingListView::ScrollTo(int position, bool smooth)
{
    QScrollBar* bar = MainScrollBar();
    position = std::clamp(position, bar->minimum(), bar->maximum());
    m_glide.stop();
    if (!smooth || !isVisible() || std::abs(position - bar->value()) < 8) {
        bar->setValue(position);
        return;
    }
    // Over a long way only its end is shown: the rows between would be a blur.
    const int longest = 2 * bar->pageStep();
    m_glide.setStartValue(std::clamp(bar->value(), position - longest, position + longest));
    m_glide.setEndValue(position);
    m_glide.start();
}

void GroupingListView::ScrollRowIntoView(int row)
{
    const QRect rect = m_layout.RectOf(row);
    if (rect.isEmpty())
        return;
    const bool horizontal = m_layout.IsHorizontal();
    const int first = horizontal ? rect.left() : rect.top(), end = first + (horizontal ? rect.width() : rect.height());
    const int view = horizontal ? viewport()->width() : viewport()->height();
    const int position = ScrollPosition();

    // With the first line its heading comes into view, too.
    if (!horizontal && first <= m_layout.top + m_layout.headerHeight)
        ScrollTo(0, true);
    else if (first < position || end - first > view)
        ScrollTo(first, true);
    else if (end > position + view)
        ScrollTo(end - view, true);
}

void GroupingListView::EnsureVisible(int row)
{
    if (const QRect rect = m_layout.RectOf(row); !rect.isEmpty())
        ScrollTo(m_layout.IsHorizontal() ? rect.left() : rect.top(), true);
}

void GroupingListView::PlaceRowAt(int row, QPoint place)
{
    if (const QRect rect = m_layout.RectOf(row); !rect.isEmpty())
        ScrollTo(m_layout.IsHorizontal() ? rect.left() - place.x() : rect.top() - place.y(), false);
}

void GroupingListView::ScrollToNextGroup(int direction)
{
    if (!m_layout.IsGrouped() || m_layout.IsHorizontal())
        return;
    const int position = ScrollPosition();
    int group
        = m_layout.Locate(m_layout.NearestRow({0, position, m_layout.ContentSize().width(), 1}, {0, position})).group;
    if (group < 0)
        return;
    // Back goes first to the top of the group that the view stands in.
    if (direction > 0 || m_layout.RectOf(m_layout.RowOf({group, -1})).top() >= position)
        group += direction;
    EnsureVisible(m_layout.RowOf({group, -1}));
}

void GroupingListView::scrollContentsBy(int dx, int dy)
{
    if (m_marquee != Marquee::None)
        viewport()->update(); // the marquee spans the whole view
    else
        viewport()->scroll(dx, dy);
    AnnounceVisibleRows();
}

// Groups

void GroupingListView::SetExpanded(int group, bool expanded)
{
    if (m_layout.IsExpanded(group) == expanded)
        return;
    m_layout.SetExpanded(group, expanded);
    if (!expanded && m_layout.Locate(m_focusRow).group == group)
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
    if (!m_layout.IsShown(m_focusRow))
        SetFocusRow(m_layout.RowOf({m_layout.Locate(m_focusRow).group, -1}));
    m_announcedRows = {-2, -2};
    Relayout();
    Q_EMIT GroupToggled(-1);
}

// Painting

QColor GroupingListView::BackgroundColor() const
{
    return ThemeColor("FileListController/Background");
}

ListRowState GroupingListView::StateOf(int row) const
{
    return {.selected = m_selection.Contains(row),
        .focused = row == m_focusRow && m_usesKeyboard,
        .hot = row == m_hotRow,
        .dropTarget = row == m_dropRow,
        .listHasFocus = hasFocus() || IsEditingLabel()};
}

void GroupingListView::paintEvent(QPaintEvent* event)
{
    QPainter painter(viewport());
    const QRect clip = event->rect();
    DrawGround(painter, clip);
    if (m_layout.RowCount() == 0) {
        DrawEmpty(painter, viewport()->rect());
        return;
    }

    const QPoint origin = Origin();
    if (!m_layout.IsGrouped() && m_headingHeight > 0 && origin.y() < m_headingHeight && !m_layout.IsHorizontal())
        DrawHeading(
            painter, QRect(m_layout.margin, -origin.y(), viewport()->width() - 2 * m_layout.margin, m_headingHeight));

    m_layout.ForEachIn(clip.translated(origin), [&](int row, const QRect& rect) {
        if (m_layout.Locate(row).IsHeader())
            DrawGroupHeader(painter, rect.translated(-origin), row, StateOf(row));
        else
            DrawItem(painter, rect.translated(-origin), row, StateOf(row));
    });
    if (m_insertionRow >= 0)
        DrawInsertionMark(painter);
    if (m_marquee != Marquee::None)
        DrawMarquee(painter);
}

QRect GroupingListView::ExpandButtonRect(const QRect& header) const
{
    return {header.left(), header.top() + 7, 22, header.height() - 8};
}

void GroupingListView::DrawGroupHeader(QPainter& painter, const QRect& rect, int row, ListRowState state)
{
    const int group = m_layout.Locate(row).group;
    const QRect box = rect.adjusted(0, 6, 0, -2);
    if (state.hot || state.dropTarget)
        Look::Box(painter, box, Look::Hover());
    if (state.focused && state.listHasFocus)
        Look::Box(painter, box, {}, Look::Accent());

    const QRect button = ExpandButtonRect(rect);
    static const QIcon s_open = ThemeIcon(QStringLiteral("chevron-down"));
    static const QIcon s_closed = ThemeIcon(QStringLiteral("chevron-right"));
    QRect icon(0, 0, 12, 12);
    icon.moveCenter(button.center());
    (m_layout.IsExpanded(group) ? s_open : s_closed).paint(&painter, icon);

    painter.setFont(Look::Strong());
    painter.setPen(Look::Text());
    QString count = QLocale().toString(m_layout.ItemCount(group));
    if (const int selected = m_selection.CountIn(row + 1, row + 1 + m_layout.ItemCount(group)); selected > 0)
        count = Str(115020, "%1 (%2 selected)").arg(count, QLocale().toString(selected));
    const QFontMetrics strong(painter.font());
    const QRect text = box.adjusted(button.width(), 0, -8, 0);
    const int countWidth = QFontMetrics(Look::Small()).horizontalAdvance(count) + 14;
    QString title = GetRowText(row);
    title
        = strong.elidedText(title, title.contains(u'/') ? Qt::ElideMiddle : Qt::ElideRight, text.width() - countWidth);
    painter.drawText(text, Qt::AlignVCenter | Qt::TextSingleLine, title);
    painter.setFont(Look::Small());
    painter.setPen(Look::Dim());
    painter.drawText(text.adjusted(strong.horizontalAdvance(title) + 14, 0, 0, 0), Qt::AlignVCenter, count);
}

void GroupingListView::DrawGround(QPainter& painter, const QRect& area)
{
    painter.fillRect(area, BackgroundColor());
}

void GroupingListView::DrawHeading(QPainter&, const QRect&) { }

void GroupingListView::DrawEmpty(QPainter&, const QRect&) { }

int GroupingListView::GetFlowItemWidth(int) const
{
    return m_layout.cell.height();
}

void GroupingListView::DrawMarquee(QPainter& painter)
{
    QColor fill = Look::Accent();
    fill.setAlpha(50);
    Look::Box(painter, m_marqueeRect.translated(-Origin()), fill, Look::Accent(), 2);
}

void GroupingListView::DrawInsertionMark(QPainter& painter)
{
    const QRect rect = GetRowRect(m_insertionRow);
    if (rect.isEmpty())
        return;
    const bool lines = m_layout.ColumnCount() == 1; // items below each other
    const int x = m_insertAfter ? rect.right() : rect.left(), y = m_insertAfter ? rect.bottom() : rect.top();
    painter.fillRect(
        lines ? QRect(rect.left(), y - 1, rect.width(), 2) : QRect(x - 1, rect.top() + 4, 2, rect.height() - 8),
        Look::Accent());
}

void GroupingListView::SetDropRow(int row)
{
    const int before = std::exchange(m_dropRow, row);
    UpdateRow(before);
    UpdateRow(row);
}

void GroupingListView::SetInsertionMark(int row, bool after)
{
    if (m_insertionRow != row || m_insertAfter != after)
        viewport()->update();
    m_insertionRow = row;
    m_insertAfter = after;
}

QString GroupingListView::Describe() const
{
    const auto position = m_layout.Locate(m_focusRow);
    if (position.group < 0)
        return {};
    if (position.IsHeader())
        return Str(m_layout.IsExpanded(position.group) ? TextId(115004, "%1, group of %2, expanded")
                                                       : TextId(115003, "%1, group of %2, collapsed"))
            .arg(GetRowText(m_focusRow))
            .arg(m_layout.ItemCount(position.group));
    const int number = m_focusRow + 1 - (m_layout.IsGrouped() ? position.group + 1 : 0);
    return Str(IsSelected(m_focusRow) ? TextId(115002, "%1, %2 of %3, selected") : TextId(115001, "%1, %2 of %3"))
        .arg(GetRowText(m_focusRow))
        .arg(number)
        .arg(m_layout.ItemCount());
}
