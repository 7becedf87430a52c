// KeySorter: collects the entries of one tag in the order of the rows, and gives them in the order of the keys.
#pragma once

#include "Common/XBase/Private/Leaf.h"

#include <cstdint>
#include <vector>

namespace xbase::Private {

class alignas(64) KeySorter { // neighbours are filled by different threads
public:
    explicit KeySorter(KeyFormat format)
        : m_format(format)
    {
    }

    void Reserve(size_t entries) { m_entries.reserve(entries); }
    void Add(const uint8_t* key, uint32_t row);
    void Sort(); // may run on another thread
    template<typename Visit>
    void ForEach(Visit&& visit) const; // visit(Key, row)

private:
    // Most keys differ in their first eight bytes. The others' rest lies in m_rests, without the fill at its end.
    struct Entry {
        uint64_t start;
        uint32_t row;
        uint32_t rest;
    };
    static constexpr int s_startLength = 8;

    KeyFormat m_format;
    std::vector<Entry> m_entries;
    std::vector<uint8_t> m_rests; // for each a byte with its length, then the bytes

    void SortByStarts();
    [[nodiscard]] int CompareRests(const Entry& left, const Entry& right) const;
};

template<typename Visit>
void KeySorter::ForEach(Visit&& visit) const
{
    uint8_t key[LongestKey + s_startLength];
    const Key whole(key, static_cast<size_t>(m_format.length));
    for (const Entry& entry : m_entries) {
        Store(key, Swapped(entry.start));
        if (m_format.length > s_startLength) {
            const uint8_t* rest = m_rests.data() + entry.rest;
            const size_t length = *rest;
            std::memcpy(key + s_startLength, rest + 1, length);
            std::memset(key + s_startLength + length, m_format.fill,
                static_cast<size_t>(m_format.length - s_startLength) - length);
        }
        visit(whole, entry.row);
    }
}

} // namespace xbase::Private
