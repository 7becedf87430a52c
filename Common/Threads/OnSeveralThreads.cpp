#include "Common/Threads/OnSeveralThreads.h"

#include <future>
#include <system_error>
#include <vector>

namespace orv {

void OnSeveralThreads(int count, const std::function<void()>& work)
{
    std::vector<std::future<void>> others;
    try {
        for (int i = 1; i < count; ++i)
            others.push_back(std::async(std::launch::async, work));
    } catch (const std::system_error&) { // the system has no more: fewer share the parts
    }
    work();
    for (std::future<void>& other : others)
        other.get();
}

} // namespace orv
