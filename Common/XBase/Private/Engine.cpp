#include "Common/XBase/Private/Engine.h"

#include "Common/XBase/Code4.h"
#include "Common/XBase/Private/Table.h"

#include <sys/resource.h>

#include <cstring>
#include <mutex>
#include <thread>

namespace xbase::Private {

namespace {

// A catalog has some 56 tables of three files, and several connections are open at a time.
void AllowManyFiles()
{
    rlimit limit{};
    if (getrlimit(RLIMIT_NOFILE, &limit) == 0 && limit.rlim_cur < limit.rlim_max) {
        limit.rlim_cur = limit.rlim_max;
        setrlimit(RLIMIT_NOFILE, &limit);
    }
}

} // namespace

Engine::Engine(Code4& owner)
    : settings(owner)
    , cache(owner.bufferBytes)
{
    static std::once_flag s_once;
    std::call_once(s_once, AllowManyFiles);
}

int Engine::Report(const Failure& failure, const std::string& table, bool tellHook)
{
    settings.errorCode = failure.status;
    if (tellHook && failure.status < 0 && settings.errorHook) {
        const std::string reason = failure.systemError != 0
            ? std::strerror(failure.systemError) // NOLINT(concurrency-mt-unsafe)
            : Code4::errorText(failure.status);
        settings.errorHook(
            &settings, failure.status, failure.systemError, failure.what.c_str(), table.c_str(), reason.c_str());
    }
    return failure.status;
}

std::chrono::milliseconds Engine::Patience() const
{
    if (settings.lockAttempts <= 0)
        return std::chrono::seconds(30);
    return std::chrono::milliseconds((settings.lockAttempts - 1) * settings.lockDelayMs);
}

void Engine::Pause()
{
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
}

} // namespace xbase::Private
