#include "Common/Threads/Parallel.h"

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>

#include <atomic>
#include <thread>

namespace orv {

bool ParallelRows(int count, int atLeastPerBand, const RowBody& body, const Progress& progress)
{
    if (count <= 0) // the pool may not have started, which takes milliseconds
        return true;
    tbb::task_group_context context;
    std::atomic<int> done = 0;
    const auto caller = std::this_thread::get_id();
    const auto band = [&](const tbb::blocked_range<int>& range) {
        body(range.begin(), range.end());
        const int finished = done += static_cast<int>(range.size());
        if (progress && std::this_thread::get_id() == caller && !progress(finished, count))
            context.cancel_group_execution();
    };

    // Isolated: while the caller waits it must not pick up foreign work that could want a lock it holds.
    tbb::this_task_arena::isolate([&] {
        tbb::parallel_for(
            tbb::blocked_range<int>(0, count, static_cast<size_t>(std::max(atLeastPerBand, 1))), band, context);
    });
    return !context.is_group_execution_cancelled();
}

} // namespace orv
