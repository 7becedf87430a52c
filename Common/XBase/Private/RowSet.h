// RowSet: the rows of a table that a search still has to look at. One bit for each row, so nothing is ever sorted.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace xbase::Private {

class RowSet {
public:
    explicit RowSet(uint32_t rowCount)
        : m_rowCount(rowCount)
        , m_words(rowCount / 64 + 1)
    {
    }

    [[nodiscard]] size_t Count() const { return m_count; }

    // What a damaged index names beyond the last row is left out.
    void Add(uint32_t row)
    {
        if (row > m_rowCount)
            return;
        uint64_t& word = m_words[row / 64];
        const uint64_t bit = uint64_t{1} << row % 64;
        m_count += (word & bit) == 0;
        word |= bit;
    }

    void Intersect(const RowSet& other)
    {
        Combine([&](size_t i) { return m_words[i] & other.m_words[i]; });
    }
    void Unite(const RowSet& other)
    {
        Combine([&](size_t i) { return m_words[i] | other.m_words[i]; });
    }

    template<typename Visit>
    void ForEach(Visit&& visit) const // visit(row), ascending
    {
        for (size_t i = 0; i < m_words.size(); ++i)
            for (uint64_t word = m_words[i]; word != 0; word &= word - 1)
                visit(static_cast<uint32_t>(i * 64 + static_cast<size_t>(std::countr_zero(word))));
    }

private:
    uint32_t m_rowCount;
    std::vector<uint64_t> m_words;
    size_t m_count = 0;

    template<typename Word>
    void Combine(Word&& word)
    {
        m_count = 0;
        for (size_t i = 0; i < m_words.size(); ++i) {
            m_words[i] = word(i);
            m_count += static_cast<size_t>(std::popcount(m_words[i]));
        }
    }
};

} // namespace xbase::Private
