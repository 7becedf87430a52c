#include "Common/ThemeLib/List/ListLayout.h"

void ListLayout::SetItemCount(int count)
{
    m_grouped = false;
    m_groups.clear();
    if (count > 0)
        m_groups.push_back({.itemCount = count});
    m_rowCount = std::max(0, count);
}

void ListLayout::SetGroups(const std::vector<int>& itemCounts)
{
    m_grouped = true;
    m_groups.clear();
    m_groups.reserve(itemCounts.size());
    for (const int count : itemCounts)
        m_groups.push_back({.itemCount = count});
    CountRows();
}

void ListLayout::CountRows()
{
    m_rowCount = 0;
    for (Group& group : m_groups) {
        group.firstRow = m_rowCount;
        m_rowCount += HeaderRows() + group.itemCount;
    }
}

int ListLayout::RowMap::PlaceOf(int row) const
{
    const auto gone = static_cast<int>(std::ranges::lower_bound(deleted, row) - deleted.begin());
    return row - gone + (row >= insertedAt ? insertedCount : 0);
}

int ListLayout::RowMap::NewRowOf(int row) const
{
    return row < 0 || std::ranges::binary_search(deleted, row) ? -1 : PlaceOf(row);
}

ListLayout::RowMap ListLayout::InsertItems(Position before, int count)
{
    if (!m_grouped && m_groups.empty() && count > 0)
        m_groups.emplace_back();
    if (count <= 0 || before.group < 0 || before.group >= std::ssize(m_groups))
        return {};
    Group& group = m_groups[static_cast<size_t>(before.group)];
    const int row = group.firstRow + HeaderRows() + std::clamp(before.item, 0, group.itemCount);
    group.itemCount += count;
    CountRows();
    return {row, count};
}

ListLayout::RowMap ListLayout::InsertGroup(int before, int itemCount)
{
    if (!m_grouped && m_rowCount > 0)
        return {};
    m_grouped = true;
    const auto group
        = m_groups.insert(m_groups.begin() + std::clamp(before, 0, GroupCount()), {.itemCount = itemCount});
    CountRows();
    return {group->firstRow, 1 + itemCount};
}

ListLayout::RowMap ListLayout::DeleteRows(std::vector<int> rows)
{
    std::ranges::sort(rows);
    rows.erase(std::unique(rows.begin(), rows.end()), rows.end());
    RowMap map;
    std::vector<Group> kept;
    for (Group group : m_groups) {
        const int end = group.firstRow + HeaderRows() + group.itemCount;
        const auto from = std::ranges::lower_bound(rows, group.firstRow), to = std::ranges::lower_bound(rows, end);
        if (from != to && (to - from >= group.itemCount || (m_grouped && *from == group.firstRow))) {
            for (int row = group.firstRow; row < end; ++row)
                map.deleted.push_back(row);
            continue;
        }
        map.deleted.insert(map.deleted.end(), from, to);
        group.itemCount -= static_cast<int>(to - from);
        kept.push_back(group);
    }
    m_groups = std::move(kept);
    CountRows();
    return map;
}

const ListLayout::Group& ListLayout::GroupOf(int row) const
{
    return *std::prev(
        std::partition_point(m_groups.begin(), m_groups.end(), [row](const Group& g) { return g.firstRow <= row; }));
}

ListLayout::Position ListLayout::Locate(int row) const
{
    if (row < 0 || row >= m_rowCount)
        return {};
    const Group& group = GroupOf(row);
    return {static_cast<int>(&group - m_groups.data()), row - group.firstRow - HeaderRows()};
}

int ListLayout::RowOf(Position position) const
{
    if (position.group < 0 || position.group >= static_cast<int>(m_groups.size()))
        return -1;
    const Group& group = m_groups[static_cast<size_t>(position.group)];
    if (position.item >= group.itemCount || position.item < -HeaderRows())
        return -1;
    return group.firstRow + HeaderRows() + position.item;
}

void ListLayout::Place(QSize view)
{
    const int width = std::max(1, view.width() - 2 * margin);
    m_columns = 1;
    m_slot = (cell + QSize(spacing, 0)).expandedTo({1, 1});

    if (IsHorizontal()) {
        m_slotsPerColumn = mode == ListMode::List ? std::max(1, (view.height() - top) / m_slot.height()) : 1;
        m_columns = (m_rowCount + m_slotsPerColumn - 1) / m_slotsPerColumn;
        m_content = {2 * margin + m_columns * m_slot.width(), top + m_slotsPerColumn * m_slot.height()};
        return;
    }

    switch (mode) {
    case ListMode::Grid:
    case ListMode::TightGrid:
        m_columns = std::max(1, width / m_slot.width());
        m_slot.setWidth(std::clamp(width / m_columns, 1, sharesWidth ? width : m_slot.width()));
        break;
    case ListMode::Details:
    case ListMode::TallDetails:
        m_slot.setWidth(std::max(width, columnsWidth));
        break;
    default:
        m_slot.setWidth(width);
        break;
    }
    m_headerWidth = std::max(m_columns * m_slot.width(), sharesWidth ? 0 : width);
    if (mode == ListMode::Flow) {
        PlaceFlow(width);
        return;
    }

    int y = top;
    for (Group& group : m_groups) {
        const int lines = group.expanded ? (group.itemCount + m_columns - 1) / m_columns : 0;
        group.top = y;
        group.height = HeaderSpace() + lines * m_slot.height();
        y += group.height;
    }
    m_content = {2 * margin + m_columns * m_slot.width(), y};
}

// Fills lines from the left. An item that doesn't fit is squeezed into what is left when that is at least three
// times as wide as the line is high; otherwise the line's items share the rest and a new line begins.
void ListLayout::PlaceFlow(int width)
{
    m_flowLines.clear();
    m_flowSpans.assign(static_cast<size_t>(m_rowCount), {0, 0});
    const int height = m_slot.height();

    int y = top;
    for (Group& group : m_groups) {
        group.top = y;
        y += HeaderSpace();
        const int firstItemRow = group.firstRow + HeaderRows();
        int used = width; // the first item begins a line
        for (int row = firstItemRow; group.expanded && row < firstItemRow + group.itemCount; ++row) {
            auto& span = m_flowSpans[static_cast<size_t>(row)];
            int wanted = std::clamp(flowWidth ? flowWidth(row) : height, 1, width);
            const int left = width - used;
            if (wanted > left && left >= 3 * height)
                wanted = left;
            if (wanted > left) {
                if (row > firstItemRow && left > 0) {
                    const FlowLine& line = m_flowLines.back();
                    for (int i = 0; i < line.rowCount; ++i) {
                        auto& [x, w] = m_flowSpans[static_cast<size_t>(line.firstRow + i)];
                        x += i * (left / line.rowCount);
                        w += left / line.rowCount + (i == line.rowCount - 1 ? left % line.rowCount : 0);
                    }
                }
                m_flowLines.push_back({row, 0, y});
                y += height;
                used = 0;
            }
            span = {margin + used, wanted};
            used += wanted;
            ++m_flowLines.back().rowCount;
        }
        group.height = y - group.top;
    }
    m_content = {2 * margin + width, y};
}

QRect ListLayout::HeaderRect(const Group& group) const
{
    return {margin, group.top, m_headerWidth, headerHeight};
}

QRect ListLayout::ItemRect(const Group& group, int item) const
{
    if (mode == ListMode::Flow) {
        const int row = group.firstRow + HeaderRows() + item;
        const auto line = std::prev(std::partition_point(
            m_flowLines.begin(), m_flowLines.end(), [row](const FlowLine& l) { return l.firstRow <= row; }));
        const auto [x, width] = m_flowSpans[static_cast<size_t>(row)];
        return {x, line->top, width, m_slot.height()};
    }
    return {{margin + item % m_columns * m_slot.width(), //
                group.top + HeaderSpace() + item / m_columns * m_slot.height()},
        m_slot};
}

QRect ListLayout::SlotRect(int row) const
{
    return {{margin + row / m_slotsPerColumn * m_slot.width(), top + row % m_slotsPerColumn * m_slot.height()}, m_slot};
}

QRect ListLayout::RectOf(int row) const
{
    if (row < 0 || row >= m_rowCount)
        return {};
    if (IsHorizontal())
        return SlotRect(row);
    const Group& group = GroupOf(row);
    const int item = row - group.firstRow - HeaderRows();
    if (item < 0)
        return HeaderRect(group);
    return group.expanded ? ItemRect(group, item) : QRect();
}

bool ListLayout::IsShown(int row) const
{
    if (row < 0 || row >= m_rowCount)
        return false;
    const Group& group = GroupOf(row);
    return IsHorizontal() || group.expanded || (m_grouped && row == group.firstRow);
}

int ListLayout::RowAt(QPoint point) const
{
    int found = -1;
    ForEachIn(QRect(point, QSize(1, 1)), [&](int row, const QRect&) { found = row; });
    return found;
}

int ListLayout::NearestRow(const QRect& area, QPoint to) const
{
    int found = -1, least = 0;
    ForEachIn(area, [&](int row, const QRect& rect) {
        const int distance = (rect.center() - to).manhattanLength();
        if (found < 0 || distance < least) {
            found = row;
            least = distance;
        }
    });
    return found;
}
