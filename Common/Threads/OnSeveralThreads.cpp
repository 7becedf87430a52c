#include "Common/Threads/OnSeveralThreads.h"

#include <future>
#include <vector>

namespace orv {

void OnSeveralThreads(int count, const std::function<void()>& work)
{
    std::vector<std::future<void>> others;
    for (int i = 1; i < count; ++i)
        others.push_back(std::async(std::launch::async, work));
    work();
    for (std::future<void>& other : others)
        other.get();
}

} // namespace orv
