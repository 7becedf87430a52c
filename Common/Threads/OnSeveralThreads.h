// For work that mostly waits for a disk, and shares out its parts itself. Pixels go to ParallelRows.
#pragma once

#include <functional>

namespace orv {

// Runs it on this thread and on up to `count - 1` others. What it throws arrives here, when all have ended.
void OnSeveralThreads(int count, const std::function<void()>& work);

} // namespace orv
