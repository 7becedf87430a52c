#include "Common/Threads/LeftThreads.h"

#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <vector>

namespace orv {

namespace {

struct Left {
    std::mutex lock; // guards both
    bool isAny = false;
    std::vector<std::shared_ptr<void>> used;
};

Left& GetLeft()
{
    static auto* const left = new Left; // never destroyed
    return *left;
}

} // namespace

void LeaveThread(std::shared_ptr<void> used)
{
    Left& left = GetLeft();
    const std::lock_guard guard(left.lock);
    if (!std::exchange(left.isAny, true))
        on_exit([](int status, void*) { EndAtOnce(status); }, nullptr);
    left.used.push_back(std::move(used));
}

bool IsAnyThreadLeft()
{
    const std::lock_guard guard(GetLeft().lock);
    return GetLeft().isAny;
}

void EndAtOnce(int status)
{
    std::fflush(nullptr);
    std::_Exit(status); // _exit() would save what may be unsaved: see EndSignals.cpp
}

} // namespace orv
