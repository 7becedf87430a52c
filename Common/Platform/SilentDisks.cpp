#include "Common/Platform/SilentDisks.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Private/SystemCalls.h"

#include <fcntl.h>
#include <sys/statvfs.h>

#include <condition_variable>
#include <memory>
#include <mutex>
#include <system_error>
#include <thread>

namespace orv {

namespace {

struct Answer {
    std::mutex lock; // guards the flag
    std::condition_variable_any came;
    bool isHere = false;
};

// None when there is no thread for it: whoever asks the disk may then have to wait.
std::shared_ptr<Answer> Ask(const QString& path)
{
    const auto answer = std::make_shared<Answer>();
    try {
        // It may stay behind for as long as the disk is silent, also at the program's end: it uses nothing of ours but
        // these two. What a file system says of its room comes from no cache.
        std::thread([answer, bytes = ToFileBytes(path)] {
            const CDescriptor place(open(bytes.c_str(), O_PATH | O_CLOEXEC)); // mounts nothing
            struct statvfs data = {};
            fstatvfs(place.Get(), &data);
            const std::lock_guard guard(answer->lock);
            answer->isHere = true;
            answer->came.notify_all();
        }).detach();
    } catch (const std::system_error&) {
        return nullptr;
    }
    return answer;
}

} // namespace

bool WaitForDisk(const QString& path, const std::stop_token& stop)
{
    const auto answer = Ask(path);
    if (!answer)
        return !stop.stop_requested();
    std::unique_lock guard(answer->lock);
    return answer->came.wait(guard, stop, [&] { return answer->isHere; });
}

bool AnswersSoon(const QString& path)
{
    using namespace std::chrono_literals;
    const auto answer = Ask(path);
    if (!answer)
        return true;
    std::unique_lock guard(answer->lock);
    return answer->came.wait_for(guard, 300ms, [&] { return answer->isHere; });
}

} // namespace orv
