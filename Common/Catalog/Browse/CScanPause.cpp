#include "Common/Catalog/Browse/CScanPause.h"

#include <condition_variable>
#include <mutex>

namespace {

std::mutex s_lock; // guards the counts
std::condition_variable_any s_ended;
int s_pauses = 0, s_steps = 0;

} // namespace

CScanPause::CScanPause()
{
    std::unique_lock lock(s_lock);
    ++s_pauses;
    s_ended.wait(lock, [] { return s_steps == 0; });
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

CScanPause::CStep::CStep(const std::stop_token& quit)
    : m_isTaken([&] {
        std::unique_lock lock(s_lock);
        const bool goesOn = s_ended.wait(lock, quit, [] { return s_pauses == 0; }) && !quit.stop_requested();
        s_steps += goesOn;
        return goesOn;
    }())
{
}

CScanPause::CStep::CStep()
    : m_isTaken([] {
        const std::lock_guard lock(s_lock);
        const bool goesOn = s_pauses == 0;
        s_steps += goesOn;
        return goesOn;
    }())
{
}

CScanPause::CStep::~CStep()
{
    const std::lock_guard lock(s_lock);
    s_steps -= m_isTaken;
    s_ended.notify_all();
}
