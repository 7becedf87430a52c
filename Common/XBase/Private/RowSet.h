// RowSet: the rows of a table that a search still has to look at.
//
// A few are a list; many have one bit for each row of the table, so that they needn't be sorted.
#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace xbase::Private {

class RowSet {
public:
    explicit RowSet(uint32_t rowCount)
        : m_rowCount(rowCount)
    {
    }

    [[nodiscard]] size_t Count() const { return m_words.empty() ? m_few.size() : m_count; }

    // What a damaged index names beyond the last row is left out.
    void Add(uint32_t row)
    {
        if (row > m_rowCount)
            return;
        if (m_words.empty()) {
            AddToFew(row);
            return;
        }
        uint64_t& word = m_words[row / 64];
        const uint64_t bit = uint64_t{1} << row % 64;
        m_count += (word & bit) == 0;
        word |= bit;
    }

    [[nodiscard]] bool Has(uint32_t row) const
    {
        return m_words.empty() ? std::ranges::binary_search(m_few, row)
                               : row <= m_rowCount && (m_words[row / 64] >> row % 64 & 1);
    }

    void Intersect(const RowSet& other)
    {
        const bool isSmaller = Count() < other.Count();
        RowSet both(m_rowCount);
        (isSmaller ? *this : other).ForEach([&, &larger = isSmaller ? other : *this](uint32_t row) {
            if (larger.Has(row))
                both.Add(row);
        });
        *this = std::move(both);
    }
    void Unite(const RowSet& other)
    {
        other.ForEach([&](uint32_t row) { Add(row); });
    }

    template<typename Visit>
    void ForEach(Visit&& visit) const // visit(row), ascending
    {
        for (const uint32_t row : m_few)
            visit(row);
        for (size_t i = 0; i < m_words.size(); ++i)
            for (uint64_t word = m_words[i]; word != 0; word &= word - 1)
                visit(static_cast<uint32_t>(i * 64 + static_cast<size_t>(std::countr_zero(word))));
    }

private:
    static constexpr size_t s_mostInList = 128;

    uint32_t m_rowCount;
    std::vector<uint32_t> m_few; // ascending; empty once there are words
    std::vector<uint64_t> m_words;
    size_t m_count = 0; // of their bits

    void AddToFew(uint32_t row)
    {
        if (const auto place = std::ranges::lower_bound(m_few, row); place == m_few.end() || *place != row)
            m_few.insert(place, row);
        if (m_few.size() <= s_mostInList)
            return;
        m_words.resize(m_rowCount / 64 + 1);
        for (const uint32_t few : m_few)
            Add(few);
        m_few.clear();
    }
};

} // namespace xbase::Private
