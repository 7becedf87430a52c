#include "Common/Platform/SilentDisks.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Private/SystemCalls.h"
#include "Common/Platform/Volumes.h"

#include <fcntl.h>
#include <sys/statvfs.h>

#include <algorithm>
#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>
#include <system_error>
#include <thread>

using namespace std::chrono_literals;

namespace orv {

namespace {

constexpr auto Moment = 300ms;

struct Answer {
    std::mutex lock; // guards the flag
    std::condition_variable_any came;
    bool isHere = false;

    bool Wait(std::chrono::milliseconds most)
    {
        std::unique_lock guard(lock);
        return came.wait_for(guard, most, [this] { return isHere; });
    }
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
    const auto answer = Ask(path);
    return !answer || answer->Wait(Moment);
}

bool IsSilent(const QString& path)
{
    struct Question {
        std::shared_ptr<Answer> answer;
        std::chrono::steady_clock::time_point asked;
        bool isLate;
    };
    static std::mutex lock; // guards the questions
    static std::map<QString, Question> questions;

    const auto now = std::chrono::steady_clock::now();
    {
        const std::lock_guard guard(lock);
        // Another disk may have come to the place of one that never answers. A late answer counts for longer: a slow
        // disk would seem silent whenever it's asked anew.
        std::erase_if(questions, [&](const auto& each) {
            const Question& question = each.second;
            return now - question.asked > (!question.answer->Wait(0ms) ? 60s : question.isLate ? 10s : 2s);
        });
        if (const auto known = questions.find(path); known != questions.end())
            return !known->second.answer->Wait(0ms);
    }
    const auto answer = Ask(path);
    if (!answer)
        return false;
    const bool isSilent = !answer->Wait(Moment);
    const std::lock_guard guard(lock);
    questions[path] = {answer, now, isSilent};
    return isSilent;
}

bool IsAnyDiskSilent()
{
    return std::ranges::any_of(GetVolumes(), [](const Volume& volume) {
        if (!IsSilent(volume.mountPoint))
            return false;
        std::this_thread::sleep_for(1s); // a busy machine may answer late
        return IsSilent(volume.mountPoint);
    });
}

} // namespace orv
