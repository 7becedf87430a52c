// RowSelection: which rows of a list are selected. One bit for each row, so that "select all" of a million is instant.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

class RowSelection {
public:
    void Reset(int rowCount)
    {
        m_rows.assign(static_cast<size_t>(rowCount), false);
        m_count = 0;
        ++m_revision;
    }

    void Assign(const RowSelection& other) // a change like any other: the revision goes on
    {
        m_rows = other.m_rows;
        m_count = other.m_count;
        ++m_revision;
    }

    [[nodiscard]] bool Contains(int row) const
    {
        return row >= 0 && row < static_cast<int>(m_rows.size()) && m_rows[static_cast<size_t>(row)];
    }
    [[nodiscard]] int Count() const { return m_count; }
    [[nodiscard]] uint64_t Revision() const { return m_revision; } // another one after every change

    // Answers whether the row changed.
    bool Set(int row, bool selected)
    {
        if (row < 0 || row >= static_cast<int>(m_rows.size()) || m_rows[static_cast<size_t>(row)] == selected)
            return false;
        m_rows[static_cast<size_t>(row)] = selected;
        m_count += selected ? 1 : -1;
        ++m_revision;
        return true;
    }

    [[nodiscard]] int CountIn(int first, int end) const
    {
        return m_count == 0 ? 0 : static_cast<int>(std::count(m_rows.begin() + first, m_rows.begin() + end, true));
    }

    // The first selected row from this one on, or -1.
    [[nodiscard]] int Next(int row) const
    {
        const auto found
            = std::find(m_rows.begin() + std::min(row, static_cast<int>(m_rows.size())), m_rows.end(), true);
        return found == m_rows.end() ? -1 : static_cast<int>(found - m_rows.begin());
    }

    [[nodiscard]] std::vector<int> Rows() const
    {
        std::vector<int> rows;
        rows.reserve(static_cast<size_t>(m_count));
        for (int row = Next(0); static_cast<int>(rows.size()) < m_count; row = Next(row + 1))
            rows.push_back(row);
        return rows;
    }

private:
    std::vector<bool> m_rows;
    int m_count = 0;
    uint64_t m_revision = 0;
};
