#include "Common/XBase/Private/KeySorter.h"

#include <algorithm>
#include <numeric>

namespace xbase::Private {

void KeySorter::Add(const uint8_t* key, uint32_t row)
{
    uint64_t start = 0;
    if (m_format.length >= s_startLength)
        start = Load<uint64_t>(key);
    else
        std::memcpy(&start, key, static_cast<size_t>(m_format.length));
    m_entries.push_back({Swapped(start), row, static_cast<uint32_t>(m_rests.size())});
    if (m_format.length <= s_startLength)
        return;

    const int length
        = std::max(LengthWithoutFill({key, static_cast<size_t>(m_format.length)}, m_format.fill), s_startLength);
    m_rests.push_back(static_cast<uint8_t>(length - s_startLength));
    m_rests.insert(m_rests.end(), key + s_startLength, key + length);
}

int KeySorter::CompareRests(const Entry& left, const Entry& right) const
{
    const uint8_t* one = m_rests.data() + left.rest;
    const uint8_t* other = m_rests.data() + right.rest;
    const size_t both = std::min(*one, *other);
    if (const int order = std::memcmp(one + 1, other + 1, both); order != 0)
        return order;
    // The shorter one goes on with fill bytes.
    const bool isLonger = *one > *other;
    const uint8_t* longer = isLonger ? one : other;
    for (size_t i = both; i < *longer; ++i)
        if (longer[i + 1] != m_format.fill)
            return (longer[i + 1] > m_format.fill) == isLonger ? 1 : -1;
    return 0;
}

// Byte by byte from the last one, which keeps equal keys in their order. Most bytes are the same in all keys.
void KeySorter::SortByStarts()
{
    if (std::ranges::is_sorted(m_entries, {}, &Entry::start))
        return;
    uint64_t differing = 0;
    for (const Entry& entry : m_entries)
        differing |= entry.start ^ m_entries.front().start;
    std::vector<Entry> sorted(m_entries.size());
    for (int shift = 0; shift < 64; shift += 8) {
        if ((differing >> shift & 255) == 0)
            continue;
        std::array<size_t, 256> places{};
        for (const Entry& entry : m_entries)
            ++places[entry.start >> shift & 255];
        std::exclusive_scan(places.begin(), places.end(), places.begin(), size_t{0});
        for (const Entry& entry : m_entries)
            sorted[places[entry.start >> shift & 255]++] = entry;
        m_entries.swap(sorted);
    }
}

void KeySorter::Sort()
{
    SortByStarts();
    if (m_format.length <= s_startLength)
        return;
    const auto isBefore = [&](const Entry& left, const Entry& right) {
        const int order = CompareRests(left, right);
        return order != 0 ? order < 0 : left.row < right.row;
    };
    for (auto first = m_entries.begin(), end = first; first != m_entries.end(); first = end) {
        end = std::find_if(first, m_entries.end(), [&](const Entry& entry) { return entry.start != first->start; });
        if (!std::is_sorted(first, end, isBefore))
            std::sort(first, end, isBefore);
    }
}

} // namespace xbase::Private
