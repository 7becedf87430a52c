// ListLayout: where every row of a grouped list lies.
//
// A row is a group's header or an item; rows are counted in the order in which they are shown, headers included.
// Only groups are stored, so a list of a million items is laid out as fast as one of ten. The one exception is
// ListMode::Flow, where every item has a width of its own.
// All places are content coordinates: the point (0, 0) is the list's top left corner before any scrolling.
#pragma once

#include <QPoint>
#include <QRect>
#include <QSize>

#include <algorithm>
#include <functional>
#include <utility>
#include <vector>

// The numbers are stored in settings.
enum class ListMode {
    Grid = 0,
    Details = 1, // one item a line, under column headings
    List = 2,    // columns filled from top to bottom
    TightGrid = 3,
    TallDetails = 4, // details beside a thumbnail
    Strip = 5,       // one horizontal line
    Rows = 6,        // one item a line, as wide as the view
    SmallRows = 7,
    Flow = 8, // lines of items of individual widths, justified
};

class ListLayout {
public:
    // Item -1 is the group's header.
    struct Position {
        int group = -1;
        int item = -1;

        [[nodiscard]] bool IsHeader() const { return group >= 0 && item < 0; }
        [[nodiscard]] bool IsItem() const { return item >= 0; }
        bool operator==(const Position&) const = default;
    };

    // Content. A list without groups is one group without a header.
    void SetItemCount(int count);
    void SetGroups(const std::vector<int>& itemCounts);
    void SetExpanded(int group, bool expanded) { m_groups[static_cast<size_t>(group)].expanded = expanded; }

    // Where the rows went in a change.
    struct RowMap {
        int insertedAt = 0, insertedCount = 0;
        std::vector<int> deleted = {}; // ascending

        [[nodiscard]] int NewRowOf(int row) const; // -1: it is gone
        [[nodiscard]] int PlaceOf(int row) const;  // of one that is gone: the row that followed it
    };
    RowMap InsertItems(Position before, int count);
    RowMap InsertGroup(int before, int itemCount);
    RowMap DeleteRows(std::vector<int> rows); // a group goes with its header, and with its last item

    [[nodiscard]] bool IsGrouped() const { return m_grouped; }
    [[nodiscard]] int GroupCount() const { return m_grouped ? static_cast<int>(m_groups.size()) : 0; }
    [[nodiscard]] int RowCount() const { return m_rowCount; }
    [[nodiscard]] int ItemCount() const { return m_rowCount - GroupCount(); }
    [[nodiscard]] int ItemCount(int group) const { return m_groups[static_cast<size_t>(group)].itemCount; }
    [[nodiscard]] bool IsExpanded(int group) const { return m_groups[static_cast<size_t>(group)].expanded; }
    [[nodiscard]] Position Locate(int row) const;     // both -1 for a row outside the list
    [[nodiscard]] int RowOf(Position position) const; // -1 for a position outside the list

    // Measures; each counts from the next Place().
    ListMode mode = ListMode::Grid;
    QSize cell{100, 100}; // the least size of an item; columns share what a line has left
    int margin = 0;       // left and right of the content
    int top = 0;          // free space above the first row
    int headerHeight = 34;
    int spacing = 0; // added to the width of every item
    bool sharesWidth = true;
    int columnsWidth = 0;                  // of all column headings together; details are never narrower
    std::function<int(int row)> flowWidth; // the width that an item wants in ListMode::Flow

    void Place(QSize view);

    [[nodiscard]] QSize ContentSize() const { return m_content; }
    [[nodiscard]] int ColumnCount() const { return m_columns; } // items beside each other
    [[nodiscard]] bool IsHorizontal() const { return mode == ListMode::List || mode == ListMode::Strip; }
    [[nodiscard]] QRect RectOf(int row) const; // empty for an item of a collapsed group
    [[nodiscard]] bool IsShown(int row) const;
    [[nodiscard]] int RowAt(QPoint point) const;                      // -1 where there is none
    [[nodiscard]] int NearestRow(const QRect& area, QPoint to) const; // among the rows that the area touches, or -1

    // Calls visit(row, rect) for every shown row that the area touches, in order.
    template<typename Visit>
    void ForEachIn(const QRect& area, Visit visit) const;

private:
    struct Group {
        int itemCount = 0;
        bool expanded = true;
        int firstRow = 0; // the header's, or the first item's where there are no headers
        int top = 0;
        int height = 0; // with its header
    };
    struct FlowLine {
        int firstRow, rowCount, top;
    };

    void CountRows();
    void PlaceFlow(int width);
    [[nodiscard]] int HeaderRows() const { return m_grouped ? 1 : 0; }
    [[nodiscard]] int HeaderSpace() const { return m_grouped ? headerHeight : 0; }
    [[nodiscard]] const Group& GroupOf(int row) const;
    [[nodiscard]] QRect HeaderRect(const Group& group) const;
    [[nodiscard]] QRect ItemRect(const Group& group, int item) const;
    [[nodiscard]] QRect SlotRect(int row) const; // in the horizontal modes

    std::vector<Group> m_groups;
    bool m_grouped = false;
    int m_rowCount = 0;
    int m_columns = 1;
    int m_slotsPerColumn = 1; // in the horizontal modes
    QSize m_slot{1, 1};       // the cell with its share of the free width
    QSize m_content;
    int m_headerWidth = 0;
    std::vector<FlowLine> m_flowLines;            // by their top
    std::vector<std::pair<int, int>> m_flowSpans; // by row: left edge and width
};

template<typename Visit>
void ListLayout::ForEachIn(const QRect& area, Visit visit) const
{
    if (m_rowCount == 0 || area.isEmpty())
        return;

    if (IsHorizontal()) {
        const int first = std::max(0, (area.left() - margin) / m_slot.width()) * m_slotsPerColumn;
        const int last
            = std::min(m_rowCount - 1, ((area.right() - margin) / m_slot.width() + 1) * m_slotsPerColumn - 1);
        for (int row = first; row <= last; ++row)
            if (const QRect rect = SlotRect(row); rect.intersects(area))
                visit(row, rect);
        return;
    }

    auto group = std::partition_point(
        m_groups.begin(), m_groups.end(), [&](const Group& g) { return g.top + g.height <= area.top(); });
    for (; group != m_groups.end() && group->top <= area.bottom(); ++group) {
        if (m_grouped)
            if (const QRect rect = HeaderRect(*group); rect.intersects(area))
                visit(group->firstRow, rect);
        if (!group->expanded || group->itemCount == 0)
            continue;

        const int firstItemRow = group->firstRow + HeaderRows();
        int first = 0, last = group->itemCount - 1;
        if (mode == ListMode::Flow) {
            const auto line = std::partition_point(m_flowLines.begin(), m_flowLines.end(),
                [&](const FlowLine& l) { return l.top + m_slot.height() <= area.top(); });
            if (line == m_flowLines.end())
                return;
            first = std::max(0, line->firstRow - firstItemRow);
        } else {
            const int itemsTop = group->top + HeaderSpace();
            first = std::max(0, (area.top() - itemsTop) / m_slot.height()) * m_columns;
            last = std::min(last, ((area.bottom() - itemsTop) / m_slot.height() + 1) * m_columns - 1);
        }
        for (int item = first; item <= last; ++item) {
            const QRect rect = ItemRect(*group, item);
            if (rect.top() > area.bottom())
                break;
            if (rect.intersects(area))
                visit(firstItemRow + item, rect);
        }
    }
}
