#include "Common/Platform/Priority.h"

#include "Common/Platform/Private/SystemCalls.h"

#include <fcntl.h>
#include <sched.h>
#include <sys/resource.h>
#include <sys/syscall.h>

namespace orv {

namespace {

// The kernel shares the processors between sessions first, and only then between the threads of one.
void SetNicenessOfSession(int process, int niceness)
{
    const std::string path = process > 0 ? fmt::format("/proc/{}/autogroup", process) : "/proc/self/autogroup";
    const std::string text = std::to_string(niceness);
    if (const CDescriptor file(open(path.c_str(), O_WRONLY | O_CLOEXEC)); file) // there isn't one in every system
        [[maybe_unused]]
        const auto written = write(file.Get(), text.data(), text.size());
}

} // namespace

void YieldToOthers()
{
    constexpr int WhoProcess = 1, IdleClass = 3 << 13; // of the kernel; the C library has no names for them
    syscall(SYS_ioprio_set, WhoProcess, 0, IdleClass);
    setpriority(PRIO_PROCESS, 0, 19);
    const sched_param none{};
    sched_setscheduler(0, SCHED_IDLE, &none);
    SetNicenessOfSession(0, 19);
}

void StopYielding(int process)
{
    SetNicenessOfSession(process, 0);
}

} // namespace orv
