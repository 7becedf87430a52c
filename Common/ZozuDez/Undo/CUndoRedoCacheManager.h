// CUndoRedoCacheManager: keeps the pixels of a session's histories within one budget of memory.
//
// What lies nearest to the present stays in memory, or is fetched back before it is asked for; the rest goes to files.
// That happens on a thread of its own, and no step waits for it.
#pragma once

#include "Common/ZozuDez/Undo/CUndoRedoCacheDIB.h"

#include <condition_variable>
#include <list>
#include <thread>

namespace orv {

class CUndoRedoCacheManager {
public:
    static constexpr size_t DefaultBudget = size_t(256) << 20;

    // The folder is made with the first file. Without one, everything stays in memory.
    explicit CUndoRedoCacheManager(QString folder, size_t budgetInBytes = DefaultBudget);
    ~CUndoRedoCacheManager(); // finishes the file that it is writing

    // All buffers of one history, the nearest first. The history that spoke last is served first.
    void Start(const void* history, const CacheDIBs& nearestFirst);
    void Forget(const void* history);

    void WaitUntilSettled();
    [[nodiscard]] size_t GetBudget() const { return m_budget; }

private:
    using Buffers = std::vector<std::weak_ptr<CUndoRedoCacheDIB>>;

    void Work(const std::stop_token& stop);
    void Arrange(const Buffers& buffers, const std::stop_token& stop);

    const QString m_folder;
    const size_t m_budget;

    std::mutex m_lock; // guards the three below
    std::list<std::pair<const void*, Buffers>> m_histories;
    std::atomic<bool> m_hasNews = false;
    bool m_isWorking = false;
    std::condition_variable_any m_changed;
    std::jthread m_worker;
};

} // namespace orv
