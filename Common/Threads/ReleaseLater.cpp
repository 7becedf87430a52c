#include "Common/Threads/ReleaseLater.h"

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

} // namespace orv
