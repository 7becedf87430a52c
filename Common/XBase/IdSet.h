// IdSet: many ids or record numbers, each once, for searches that join tables.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace xbase {

struct IdSet {
    bool all = false;         // everything is in the set; `ids` is empty then
    std::vector<int64_t> ids; // ascending after each question; additions wait unsorted at the end

    void add(int64_t id);
    void remove(int64_t id);
    void clear();
    bool has(int64_t id);
    size_t count(); // 0 for `all`: only the table knows how many these are
    void intersect(IdSet& other);
    void unite(IdSet& other);
    void settle(); // sorts the additions in; whoever reads `ids` calls it first

private:
    size_t m_settled = 0; // so many ids at the front are ascending and without doubles
};

} // namespace xbase
