#include "Common/Platform/SilentDisks.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Private/MountNames.h"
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
#include <utility>

using namespace std::chrono_literals;

namespace orv {

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::milliseconds Moment = 300ms, Patience = 5s, LongPatience = 20s;

struct Answer {
    std::mutex lock; // guards the others
    std::condition_variable_any came;
    bool isHere = false;
    Clock::time_point time; // since then

    bool Wait(Clock::time_point latest, const std::stop_token& stop = {})
    {
        std::unique_lock guard(lock);
        return came.wait_until(guard, stop, latest, [this] { return isHere; });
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
            answer->time = Clock::now();
            answer->came.notify_all();
        }).detach();
    } catch (const std::system_error&) {
        return nullptr;
    }
    return answer;
}

struct Question {
    std::shared_ptr<Answer> answer;
    Clock::time_point asked;

    // The patience begins when the disk was asked: of all who want to know, only the first has to wait.
    [[nodiscard]] bool StaysOpenFor(std::chrono::milliseconds patience, const std::stop_token& stop = {}) const
    {
        return answer && !answer->Wait(asked + patience, stop);
    }
};

Question AskOnce(const QString& path)
{
    static std::mutex lock;                                           // guards the questions
    static std::map<std::pair<QString, QString>, Question> questions; // by path and mount point

    // What a folder answered says nothing of the share that was mounted there a moment later.
    const std::pair place(path, FindMountPointByName(path));
    const auto now = Clock::now();
    const std::lock_guard guard(lock);
    // Another disk may have come to the place of one that never answers. A late answer counts for longer: a slow disk
    // would seem silent whenever it's asked anew.
    std::erase_if(questions, [&](const auto& each) {
        const auto& [answer, asked] = each.second;
        return !answer || now - asked > (!answer->Wait(now) ? 60s : answer->time - asked > Moment ? 10s : 2s);
    });
    if (!questions.contains(place))
        questions[place] = {Ask(path), now};
    return questions[place];
}

// A dead share's folders aren't waited for one by one. The path is asked, too: a link may lead to another disk.
bool IsSilentFor(std::chrono::milliseconds patience, const QString& path, const std::stop_token& stop = {})
{
    const QString disk = FindMountPointByName(path);
    return (disk != u"/" && AskOnce(disk).StaysOpenFor(patience, stop)) || AskOnce(path).StaysOpenFor(patience, stop);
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
    return !answer || answer->Wait(Clock::now() + Moment);
}

bool IsSilent(const QString& path)
{
    return IsSilentFor(Moment, path);
}

bool IsSilentMount(const QString& folder)
{
    return FindMountPointByName(folder) == folder && IsSilent(folder);
}

bool StaysSilent(const QString& path, const std::stop_token& stop)
{
    return IsSilentFor(Patience, path, stop);
}

std::vector<Volume> GetAnsweringVolumes()
{
    std::vector<Volume> volumes = GetVolumes();
    for (const Volume& volume : volumes) // all are asked before one is waited for
        static_cast<void>(IsSilent(volume.mountPoint));
    std::erase_if(volumes, [](const Volume& volume) { return StaysSilent(volume.mountPoint); });
    return volumes;
}

bool AwaitVolumes(const std::function<bool()>& goesOn)
{
    std::vector<Question> questions; // all are asked before one is waited for
    for (const Volume& volume : GetVolumes())
        questions.push_back(AskOnce(volume.mountPoint));
    for (const Question& question : questions)
        while (question.StaysOpenFor(0ms) && Clock::now() < question.asked + LongPatience) {
            if (!goesOn())
                return false;
            std::this_thread::sleep_for(50ms);
        }
    return true;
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
