#include "Common/Threads/ReleaseLater.h"

#include <future>
#include <system_error>
#include <thread>

namespace orv {

void ReleaseLater(std::shared_ptr<void> thing)
{
    try {
        std::thread([thing = std::move(thing)] {}).detach();
    } catch (const std::system_error&) { // without a thread it has been released here
    }
}

void ReleaseSoon(std::shared_ptr<void> thing)
{
    using namespace std::chrono_literals;
    const auto gone = std::make_shared<std::promise<void>>();
    const std::future<void> isGone = gone->get_future();
    ReleaseLater({nullptr, [thing = std::move(thing), gone](void*) mutable {
                      thing.reset();
                      gone->set_value();
                  }});
    isGone.wait_for(500ms);
}

} // namespace orv
