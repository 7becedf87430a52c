// How a GroupingListView draws what a derived list leaves to it.
#include "Common/ThemeLib/List/GroupingListView.h"
#include "Common/ThemeLib/List/ListMarquee.h"
#include "Common/ThemeLib/List/ListSelection.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLocale>

using orv::Str;

QColor GroupingListView::BackgroundColor() const
{
    return m_isOnPane ? Look::Pane() : ThemeColor("FileListController/Background");
}

ListRowState GroupingListView::StateOf(int row) const
{
    return {.selected = IsSelected(row),
        .focused = row == GetFocusRow() && m_usesKeyboard,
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
    m_marquee->Draw(painter);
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
    if (const int selected = m_selection->Rows().CountIn(row + 1, row + 1 + m_layout.ItemCount(group)); selected > 0)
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
