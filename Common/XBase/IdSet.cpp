#include "Common/XBase/IdSet.h"

#include <algorithm>
#include <bit>
#include <iterator>

namespace xbase {

namespace {

// Ids and record numbers lie close together: where a bit for each number between them takes less room than the
// numbers, they are marked there and read off again. Doubles go to the end.
void Sort(std::vector<int64_t>::iterator begin, std::vector<int64_t>::iterator end)
{
    constexpr uint64_t bits = 64;
    const auto [lowest, highest] = std::minmax_element(begin, end);
    const int64_t first = *lowest, last = *highest;
    const uint64_t words = (static_cast<uint64_t>(last) - static_cast<uint64_t>(first)) / bits + 1;
    if (words > static_cast<uint64_t>(end - begin)) {
        std::sort(begin, end);
        return;
    }
    std::vector<uint64_t> marks(words);
    for (auto id = begin; id != end; ++id) {
        const auto place = static_cast<uint64_t>(*id - first);
        marks[place / bits] |= uint64_t{1} << place % bits;
    }
    for (size_t word = 0; word < words; ++word)
        for (uint64_t rest = marks[word]; rest != 0; rest &= rest - 1)
            *begin++ = first + static_cast<int64_t>(word * bits) + std::countr_zero(rest);
    std::fill(begin, end, last);
}

} // namespace

void IdSet::settle()
{
    // Somebody may have worked on `ids` directly and made it shorter.
    m_settled = std::min(m_settled, ids.size());
    if (m_settled == ids.size())
        return;

    const auto middle = ids.begin() + static_cast<ptrdiff_t>(m_settled);
    if (!std::is_sorted(middle, ids.end()))
        Sort(middle, ids.end());
    if (middle != ids.begin() && *middle <= *(middle - 1))
        std::inplace_merge(ids.begin(), middle, ids.end());
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    m_settled = ids.size();
}

void IdSet::add(int64_t id)
{
    if (!all)
        ids.push_back(id);
}

void IdSet::remove(int64_t id)
{
    settle();
    const auto found = std::lower_bound(ids.begin(), ids.end(), id);
    if (found != ids.end() && *found == id) {
        ids.erase(found);
        m_settled = ids.size();
    }
}

void IdSet::clear()
{
    all = false;
    ids.clear();
    m_settled = 0;
}

bool IdSet::has(int64_t id)
{
    settle();
    return all || std::binary_search(ids.begin(), ids.end(), id);
}

size_t IdSet::count()
{
    settle();
    return ids.size();
}

void IdSet::intersect(IdSet& other)
{
    if (other.all)
        return;
    settle();
    other.settle();
    if (all) {
        *this = other;
        return;
    }
    std::vector<int64_t> both;
    std::set_intersection(ids.begin(), ids.end(), other.ids.begin(), other.ids.end(), std::back_inserter(both));
    ids = std::move(both);
    m_settled = ids.size();
}

void IdSet::unite(IdSet& other)
{
    if (all || other.all) {
        clear();
        all = true;
        return;
    }
    settle();
    other.settle();
    std::vector<int64_t> either;
    either.reserve(ids.size() + other.ids.size());
    std::set_union(ids.begin(), ids.end(), other.ids.begin(), other.ids.end(), std::back_inserter(either));
    ids = std::move(either);
    m_settled = ids.size();
}

} // namespace xbase
