// ParallelRows: spreads rows (or tiles) over the program's one thread pool.
//
// Calls may nest. Progress is reported on the calling thread only, so it may touch
// what belongs to that thread; answering false stops the work.
#pragma once

#include <functional>

namespace orv {

using RowBody = std::function<void(int first, int end)>;
using Progress = std::function<bool(int done, int total)>;

// False when the progress function asked to stop. What `body` throws arrives here.
[[nodiscard]] bool ParallelRows(int count, int atLeastPerBand, const RowBody& body, const Progress& progress = {});

} // namespace orv
