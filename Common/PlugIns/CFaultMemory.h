// CFaultMemory: the files that brought a decoder down, so that a scan doesn't try them again.
#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <mutex>
#include <set>
#include <tuple>
#include <vector>

namespace orv {

class PlugIn;

// Lives as long as the program; any thread may ask it.
class CFaultMemory {
public:
    // A file as it is now: changed, it gets another chance.
    struct FileKey {
        explicit FileKey(int descriptor); // -1: bytes in memory, which aren't remembered
        std::tuple<uint64_t, uint64_t, int64_t, int64_t> value{};
    };

    [[nodiscard]] bool IsKnown(const FileKey& file) const;

    // True when this module has now failed on five different files within a minute.
    bool Remember(const FileKey& file, const PlugIn* plugIn = nullptr);

private:
    using Clock = std::chrono::steady_clock;

    mutable std::mutex m_lock; // guards all below
    std::set<decltype(FileKey::value)> m_files;
    std::map<const PlugIn*, std::vector<Clock::time_point>> m_times;
};

} // namespace orv
