#include "Common/ThemeLib/List/ListSelection.h"

#include "Common/ThemeLib/List/ListLayout.h"

ListSelection::ListSelection(const ListLayout& layout)
    : m_layout(layout)
{
}

void ListSelection::Reset(int focusRow)
{
    const bool hadSelection = m_rows.Count() > 0;
    m_rows.Reset(m_layout.RowCount());
    m_nextTwin.clear();
    m_focusRow = focusRow;
    m_anchorRow = std::max(0, focusRow);
    if (hadSelection)
        Announce();
}

void ListSelection::Follow(const std::function<int(int)>& newRowOf, int focusRow)
{
    const std::vector<int> before = m_rows.Rows();
    m_rows.Reset(m_layout.RowCount());
    m_nextTwin.clear();
    bool hasChanged = false;
    for (const int row : before) {
        const int now = newRowOf(row);
        m_rows.Set(now, true);
        hasChanged |= now != row;
    }
    const int anchor = newRowOf(m_anchorRow);
    m_anchorRow = std::max(0, anchor >= 0 ? anchor : focusRow);
    m_focusRow = focusRow;
    if (hasChanged)
        Announce();
}

void ListSelection::Announce()
{
    Q_EMIT Touched();
    if (!std::exchange(m_isAnnounced, false))
        return;
    QMetaObject::invokeMethod(
        this,
        [this] {
            m_isAnnounced = true;
            Q_EMIT Changed();
        },
        Qt::QueuedConnection);
}

bool ListSelection::SelectItem(int row, bool selected)
{
    if (!m_layout.Locate(row).IsItem() || !m_rows.Set(row, selected))
        return false;
    for (int twin = NextTwin(row); twin != row; twin = NextTwin(twin))
        m_rows.Set(twin, selected);
    return true;
}

bool ListSelection::HasOthers(int row) const
{
    int places = 1;
    for (int twin = NextTwin(row); twin != row; twin = NextTwin(twin))
        ++places;
    return m_rows.Count() > places;
}

void ListSelection::Select(int row, bool selected)
{
    if (SelectItem(row, selected))
        Announce();
}

void ListSelection::SelectRange(int from, int to, bool selected)
{
    for (int row = std::max(0, std::min(from, to)), last = std::max(from, to); row <= last; ++row)
        SelectItem(row, selected);
    Announce();
}

void ListSelection::Set(const std::vector<int>& rows, int focusRow)
{
    m_rows.Reset(m_layout.RowCount());
    for (const int row : rows)
        SelectItem(row, true);
    SetFocus(focusRow);
    if (focusRow >= 0)
        m_anchorRow = focusRow;
    Announce();
}

void ListSelection::Restore(const RowSelection& rows)
{
    m_rows.Assign(rows);
    Announce();
}

void ListSelection::Clear()
{
    if (m_rows.Count() > 0) {
        m_rows.Reset(m_layout.RowCount());
        Announce();
    }
}

void ListSelection::Invert()
{
    for (int row = 0; row < m_layout.RowCount(); ++row)
        if (m_layout.Locate(row).IsItem())
            m_rows.Set(row, !m_rows.Contains(row));
    Announce();
}

void ListSelection::SetFocus(int row)
{
    if (row != m_focusRow && (row < 0 || m_layout.IsShown(row)))
        Q_EMIT FocusMoved(std::exchange(m_focusRow, row), row);
}

void ListSelection::ExtendTo(int row, Qt::KeyboardModifiers modifiers)
{
    if (!(modifiers & Qt::ControlModifier))
        m_rows.Reset(m_layout.RowCount());
    SetFocus(row);
    int anchor = m_anchorRow;
    if (!m_layout.IsShown(anchor)) // its group was folded since
        anchor = m_layout.RowOf({m_layout.Locate(anchor).group, -1});
    int last = std::max(anchor, row);
    while (last + 1 < m_layout.RowCount() && !m_layout.IsShown(last + 1)) // a folded group as a whole
        ++last;
    SelectRange(std::min(anchor, row), last);
}

void ListSelection::ToggleGroup(int headerRow, Qt::KeyboardModifiers modifiers)
{
    const int first = headerRow + 1, end = first + m_layout.ItemCount(m_layout.Locate(headerRow).group);
    const bool wasSelected = m_rows.CountIn(first, end) == end - first;
    if (!(modifiers & Qt::ControlModifier))
        Clear();
    SetFocus(headerRow);
    if (end > first)
        SelectRange(first, end - 1, !wasSelected);
}
