#include "Common/Catalog/Browse/CScanPause.h"

#include <condition_variable>
#include <mutex>

namespace {

std::mutex s_lock; // guards the count
std::condition_variable_any s_ended;
int s_pauses = 0;

} // namespace

CScanPause::CScanPause()
{
    const std::lock_guard lock(s_lock);
    ++s_pauses;
}

CScanPause::~CScanPause()
{
    const std::lock_guard lock(s_lock);
    --s_pauses;
    s_ended.notify_all();
}

bool CScanPause::WaitUntilOver(const std::stop_token& quit)
{
    std::unique_lock lock(s_lock);
    return s_ended.wait(lock, quit, [] { return s_pauses == 0; }) && !quit.stop_requested();
}
