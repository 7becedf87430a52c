#include "Common/ThemeLib/List/ListNeighbours.h"

#include "Common/ThemeLib/List/ListLayout.h"

namespace ListNeighbours {

int InSequence(const ListLayout& layout, int row, int direction)
{
    for (row += direction; row >= 0 && row < layout.RowCount(); row += direction) {
        const auto position = layout.Locate(row);
        if (position.IsItem() && layout.IsShown(row))
            return row;
        // Over the hidden items of a collapsed group in one step.
        if (position.IsItem() && direction < 0)
            row = layout.RowOf({position.group, -1});
        else if (position.IsHeader() && direction > 0 && !layout.IsExpanded(position.group))
            row += layout.ItemCount(position.group);
    }
    return -1;
}

int InNextLine(const ListLayout& layout, int row, int direction, int columnX, bool skipsHeaders)
{
    const QRect rect = layout.RectOf(row);
    const QSize content = layout.ContentSize();
    if (layout.IsHorizontal()) {
        const int x = direction > 0 ? rect.right() + 1 : rect.left() - 1;
        return layout.NearestRow({x, 0, 1, content.height()}, {x, rect.center().y()});
    }
    int y = direction > 0 ? rect.bottom() + 1 : rect.top() - 1;
    int found = layout.NearestRow({0, y, content.width(), 1}, {columnX, y});
    while (found >= 0 && layout.Locate(found).IsHeader() && skipsHeaders) {
        const QRect header = layout.RectOf(found);
        y = direction > 0 ? header.bottom() + 1 : header.top() - 1;
        found = layout.NearestRow({0, y, content.width(), 1}, {columnX, y});
    }
    return found;
}

int OnNextPage(const ListLayout& layout, int row, int direction, int columnX, QSize view)
{
    const QRect rect = layout.RectOf(row);
    const QSize content = layout.ContentSize();
    const bool horizontal = layout.IsHorizontal();
    const int page = horizontal ? view.width() - rect.width() : view.height() - rect.height();
    QPoint to = rect.center();
    int& along = horizontal ? to.rx() : to.ry();
    along = std::clamp(along + direction * std::max(1, page), 0, (horizontal ? content.width() : content.height()) - 1);
    if (!horizontal)
        to.setX(columnX);
    const int found = horizontal ? layout.NearestRow({to.x(), 0, 1, content.height()}, to)
                                 : layout.NearestRow({0, to.y(), content.width(), 1}, to);
    if (found < 0)
        return Outermost(layout, direction);
    const auto position = layout.Locate(found);
    if (position.IsItem())
        return found;
    if (const int item = InSequence(layout, found, direction); item >= 0)
        return item;
    return layout.IsExpanded(position.group) ? Outermost(layout, direction) : found; // only folded groups follow
}

int Outermost(const ListLayout& layout, int direction)
{
    const int item = direction < 0 ? InSequence(layout, -1, 1) : InSequence(layout, layout.RowCount(), -1);
    if (item >= 0 || layout.GroupCount() == 0)
        return item;
    return layout.RowOf({direction < 0 ? 0 : layout.GroupCount() - 1, -1}); // all are collapsed
}

} // namespace ListNeighbours
