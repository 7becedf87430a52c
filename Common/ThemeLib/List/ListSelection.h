// ListSelection: what is selected in a list, the row that keys move from, and the row where a range begins.
//
// Only items are ever selected.
#pragma once

#include "Common/ThemeLib/List/RowSelection.h"

#include <QObject>

#include <functional>

class ListLayout;

class ListSelection : public QObject {
    Q_OBJECT

public:
    explicit ListSelection(const ListLayout& layout);

    // The layout has other rows. The first forgets everything; the second follows the rows to where they went.
    void Reset(int focusRow);
    void Follow(const std::function<int(int)>& newRowOf, int focusRow); // -1: that row is gone
    void SetTwinRows(std::vector<int> next) { m_nextTwin = std::move(next); }

    [[nodiscard]] const RowSelection& Rows() const { return m_rows; }
    [[nodiscard]] bool HasOthers(int row) const; // selected items; its twins are the same one
    void Select(int row, bool selected);
    void SelectRange(int from, int to, bool selected = true);
    void Set(const std::vector<int>& rows, int focusRow);
    void Restore(const RowSelection& rows);
    void Clear();
    void Invert();

    [[nodiscard]] int Focus() const { return m_focusRow; }
    void SetFocus(int row);
    [[nodiscard]] int Anchor() const { return m_anchorRow; }
    void SetAnchor(int row) { m_anchorRow = row; }
    // What Shift does: from the anchor to this row; with Ctrl in addition to what is selected.
    void ExtendTo(int row, Qt::KeyboardModifiers modifiers);
    void ToggleGroup(
        int headerRow, Qt::KeyboardModifiers modifiers); // all of it, or nothing when all of it is selected

Q_SIGNALS:
    void Touched(); // at once, for painting
    void Changed(); // once, after the current event: one gesture may change thousands of rows in several steps
    void FocusMoved(int before, int row);

private:
    [[nodiscard]] int NextTwin(int row) const
    {
        return m_nextTwin.empty() ? row : m_nextTwin[static_cast<size_t>(row)];
    }
    bool SelectItem(int row, bool selected); // with its twins; false: nothing changed
    void Announce();

    const ListLayout& m_layout;
    RowSelection m_rows;
    std::vector<int> m_nextTwin; // empty: every item has one row
    int m_focusRow = -1;
    int m_anchorRow = 0;
    bool m_isAnnounced = true;
};
