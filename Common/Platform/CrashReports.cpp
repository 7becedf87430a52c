#include "Common/Platform/CrashReports.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"

#include <execinfo.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <ucontext.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <csignal>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr std::array s_signals{SIGSEGV, SIGABRT, SIGBUS, SIGFPE, SIGILL};
constexpr int s_mostFrames = 64;
constexpr int s_fixedArguments = 8; // program, folder, product, version, process, thread, signal, address

// The handler runs in a program whose memory may be damaged: it allocates nothing, takes no lock and finds
// everything here.
struct Prepared {
    std::string reporter, folder, product, version;
    const char* messenger[3]; // the command; without a switch there is none
    char numbers[s_fixedArguments + s_mostFrames][20];
    char* arguments[s_fixedArguments + s_mostFrames + 1];
    void* frames[s_mostFrames];
};
Prepared& s_prepared = *new Prepared(); // never destroyed: a program may crash while it ends
std::atomic_flag s_isReporting;

char* WriteNumber(int slot, uint64_t number) // in hexadecimal
{
    char* end = s_prepared.numbers[slot] + 18;
    char* text = end;
    *text = '\0';
    do {
        *--text = "0123456789abcdef"[number & 15];
        number >>= 4;
    } while (number != 0);
    return text;
}

void OnCrash(int signal, siginfo_t* info, void* context)
{
    if (s_isReporting.test_and_set())
        for (;;) // another thread has crashed as well; it ends with the program
            pause();

    Prepared& all = s_prepared;
    const uint64_t numbers[] = {static_cast<uint64_t>(getpid()), static_cast<uint64_t>(gettid()),
        static_cast<uint64_t>(signal), reinterpret_cast<uint64_t>(info->si_addr)};
    int count = s_fixedArguments - static_cast<int>(std::size(numbers));
    for (const uint64_t number : numbers) {
        all.arguments[count] = WriteNumber(count, number);
        ++count;
    }
    // For a system that lets nobody look from outside: where this thread stood, without this handler.
    const int frames = backtrace(all.frames, s_mostFrames);
    const auto place = static_cast<ucontext_t*>(context)->uc_mcontext.gregs[REG_RIP];
    const auto* crashed = std::find(all.frames, all.frames + frames, reinterpret_cast<void*>(place));
    for (auto i = static_cast<int>(crashed - all.frames); i < frames; ++i, ++count)
        all.arguments[count] = WriteNumber(count, reinterpret_cast<uint64_t>(all.frames[i]));
    all.arguments[count] = nullptr;

    prctl(PR_SET_PTRACER, PR_SET_PTRACER_ANY);
    const pid_t reporter = vfork(); // not fork(): that takes locks which this thread may hold
    if (reporter == 0) {
        execve(all.arguments[0], all.arguments, environ);
        _exit(127);
    }
    int status = 0;
    while (reporter > 0 && waitpid(reporter, &status, 0) < 0 && errno == EINTR) { }
    if (reporter < 0 || status != 0)
        backtrace_symbols_fd(all.frames, frames, STDERR_FILENO);
    if (all.messenger[1] && vfork() == 0) {
        execve("/proc/self/exe", const_cast<char**>(all.messenger), environ);
        _exit(127);
    }

    ::signal(signal, SIG_DFL);
    raise(signal); // comes when this handler returns
}

} // namespace

QString GetCrashReportFolder()
{
    return GetKnownFolder(KnownFolder::State) + u"/MirellCrashDumps/MirellHemlar25"_s;
}

void StartCrashReports(const QString& product, const QString& version, const char* messageSwitch)
{
    Prepared& all = s_prepared;
    all.messenger[0] = program_invocation_name;
    all.messenger[1] = messageSwitch;
    all.reporter = ToFileBytes(GetProgramFolder() + u"/orv-crash-report"_s);
    all.folder = ToFileBytes(GetCrashReportFolder());
    all.product = product.toStdString();
    all.version = version.toStdString();
    int count = 0;
    for (std::string* text : {&all.reporter, &all.folder, &all.product, &all.version})
        all.arguments[count++] = text->data();
    backtrace(all.frames, 1); // the first call loads a library

    // A stack of its own, for a thread that has used up its own one.
    static constexpr size_t stackSize = 256 << 10;
    static void* stack = mmap(nullptr, stackSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (stack != MAP_FAILED) {
        const stack_t other{stack, 0, stackSize};
        sigaltstack(&other, nullptr);
    }
    struct sigaction action = {};
    action.sa_sigaction = OnCrash;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    for (const int signal : s_signals)
        sigaction(signal, &action, nullptr);
}

void StopCrashReports()
{
    for (const int signal : s_signals)
        ::signal(signal, SIG_DFL);
}

} // namespace orv
