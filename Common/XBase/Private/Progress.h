// Progress: tells the program how far long work on a table is, every 100 ms.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <functional>
#include <string>

namespace xbase::Private {

class Progress {
public:
    using Tell = std::function<void(const char* table, int percent)>;

    Progress(const Tell& tell, const std::string& table, uint64_t total)
        : m_tell(tell)
        , m_table(table)
        , m_total(std::max<uint64_t>(total, 1))
    {
    }

    void Add(uint64_t steps)
    {
        using namespace std::chrono_literals;
        m_done += steps;
        const auto now = std::chrono::steady_clock::now();
        if (!m_tell || now - m_last < 100ms)
            return;
        m_last = now;
        m_tell(m_table.c_str(), static_cast<int>(100 * m_done / m_total));
    }

private:
    const Tell& m_tell;
    const std::string& m_table;
    uint64_t m_total;
    uint64_t m_done = 0;
    std::chrono::steady_clock::time_point m_last = std::chrono::steady_clock::now();
};

} // namespace xbase::Private
