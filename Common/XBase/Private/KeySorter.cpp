#include "Common/XBase/Private/KeySorter.h"

#include <algorithm>

namespace xbase::Private {

void KeySorter::Add(const uint8_t* key, uint32_t row)
{
    uint64_t start = 0;
    std::memcpy(&start, key, static_cast<size_t>(std::min(m_format.length, s_startLength)));
    m_entries.push_back({Swapped(start), row, static_cast<uint32_t>(m_rests.size())});

    int length = m_format.length;
    if (length <= s_startLength)
        return;
    while (length > s_startLength && key[length - 1] == m_format.fill)
        --length;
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

void KeySorter::Sort()
{
    const bool hasRests = m_format.length > s_startLength;
    std::ranges::sort(m_entries, [&](const Entry& left, const Entry& right) {
        if (left.start != right.start)
            return left.start < right.start;
        if (const int order = hasRests ? CompareRests(left, right) : 0; order != 0)
            return order < 0;
        return left.row < right.row;
    });
}

} // namespace xbase::Private
