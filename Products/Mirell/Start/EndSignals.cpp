#include "Products/Mirell/Start/EndSignals.h"

#include "Common/Platform/SilentDisks.h"
#include "Common/ThemeLib/Controls/CMirellGenericProgress.h"
#include "Common/Threads/WindowsThread.h"

#include <QApplication>
#include <QSocketNotifier>
#include <QTimer>
#include <QWidget>

#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <thread>
#include <utility>

using namespace std::chrono_literals;

static std::atomic<bool> s_dismisses = false, s_isToldToEnd = false;
static std::deque<std::function<void()>> s_rescues;
static std::atomic<bool> s_isRescuing = false;
static const pid_t s_program = getpid();

// Nothing frees a thread that a silent disk holds, perhaps amid a save, and who ends the session soon kills what still
// runs: so what is unsaved is kept as without a display.
static void EndSoonDespiteSilentDisks()
{
    auto* const patience = new QTimer(qApp);
    patience->callOnTimeout([] {
        if (orv::IsAnyDiskSilent())
            exit(0);
    });
    patience->start(10s);
}

void EndInOrderOnSignals(std::function<void()> end, std::function<void()> before)
{
    // A signal may come at any moment on any thread, so its handler only writes to a pipe.
    static int s_pipe[2];
    if (pipe2(s_pipe, O_CLOEXEC | O_NONBLOCK) != 0)
        return;
    auto* notifier = new QSocketNotifier(s_pipe[0], QSocketNotifier::Read, qApp);
    QObject::connect(notifier, &QSocketNotifier::activated, qApp, [end = std::move(end), before = std::move(before)] {
        for (char bytes[16]; read(s_pipe[0], bytes, sizeof bytes) > 0;) { }
        s_isToldToEnd = true;
        EndSoonDespiteSilentDisks();
        DismissDialogsThen(end, before);
    });
    for (const int signal : {SIGTERM, SIGINT, SIGHUP})
        std::signal(signal, [](int) { static_cast<void>(write(s_pipe[1], "", 1)); });
}

void DismissDialogsThen(const std::function<void()>& then, const std::function<void()>& before)
{
    QWidget* const menu = QApplication::activePopupWidget();
    QWidget* const open = menu ? menu : QApplication::activeModalWidget();
    s_dismisses = open || CMirellGenericProgress::IsAnyWaiting();
    if (open || !s_dismisses) // what is only waited for isn't cut off
        before();
    if (!s_dismisses)
        return then();
    if (open)
        open->close();
    // Otherwise the work is short, perhaps a save. When it takes longer, its progress is seen and can be cancelled.
    QTimer::singleShot(10ms, qApp, [=] { DismissDialogsThen(then, before); });
}

bool IsToldToEnd()
{
    return s_isToldToEnd;
}

bool AreDialogsDismissed()
{
    return s_dismisses;
}

void RescueWithoutDisplay(std::function<void()> rescue)
{
    s_rescues.push_back(std::move(rescue));
}

static void Rescue()
{
    s_isRescuing = true;
    while (!s_rescues.empty()) {
        const auto rescue = std::move(s_rescues.front());
        s_rescues.pop_front(); // it may come by here again
        rescue();
    }
}

// Libraries that lose the display call this from within any window's work, while all workers go on. The system's own
// would take apart what these use, and then crash or wait for ever. The end of `main` doesn't come by here.
extern "C" void exit(int status) noexcept
{
    if (orv::IsWindowsThread())
        Rescue();
    std::fflush(nullptr);
    std::_Exit(status);
}

// Under Wayland they call this one, mostly on a thread of their own, which tells the windows' one then. Children that
// were forked off come by here, too, and leave alone what is their parent's.
extern "C" void _exit(int status)
{
    if (getpid() == s_program && orv::IsWindowsThread()) {
        Rescue();
    } else if (getpid() == s_program && qApp) {
        QMetaObject::invokeMethod(qApp, [status] { _exit(status); });
        for (int i = 0; i < 100 || s_isRescuing; ++i)
            std::this_thread::sleep_for(100ms);
    }
    std::_Exit(status);
}
