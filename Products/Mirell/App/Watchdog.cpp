#include "Products/Mirell/App/Watchdog.h"

#include <QLoggingCategory>

#include <execinfo.h>

#include <csignal>

using namespace std::chrono_literals;

namespace {

Q_LOGGING_CATEGORY(logWatchdog, "orv.watchdog")

constexpr int s_mostFrames = 48;
void* s_frames[s_mostFrames];
std::atomic<int> s_frameCount = 0;

int TraceSignal()
{
    return SIGRTMIN + 3;
}

// On a busy machine a thread is also late because it didn't get its turn.
std::chrono::milliseconds GetProcessorTime(pthread_t thread)
{
    clockid_t clock = 0;
    timespec used{};
    if (pthread_getcpuclockid(thread, &clock) == 0)
        clock_gettime(clock, &used);
    return std::chrono::milliseconds(used.tv_sec * 1000 + used.tv_nsec / 1'000'000);
}

} // namespace

Watchdog::Watchdog()
    : m_watched(pthread_self())
{
    backtrace(s_frames, 1); // loads its library now, which a signal handler mustn't
    std::signal(TraceSignal(), [](int) { s_frameCount = backtrace(s_frames, s_mostFrames); });

    m_thread = std::jthread([this](std::stop_token stop) { Watch(std::move(stop)); });
}

// It asks again and again, and the window thread answers when it gets round to it. The dispatcher's own signals don't
// tell: GLib's runs everything between "about to block" and "awake".
void Watchdog::Watch(std::stop_token stop)
{
    using Clock = std::chrono::steady_clock;
    for (; !stop.stop_requested(); std::this_thread::sleep_for(20ms)) {
        const Clock::time_point asked = Clock::now();
        const std::chrono::milliseconds usedBefore = GetProcessorTime(m_watched);
        m_answered = false;
        QMetaObject::invokeMethod(
            &m_window, [this] { m_answered = true; }, Qt::QueuedConnection);
        while (!m_answered && !stop.stop_requested() && Clock::now() - asked < 50ms)
            std::this_thread::sleep_for(5ms);
        if (m_answered || stop.stop_requested())
            continue;

        s_frameCount = 0;
        pthread_kill(m_watched, TraceSignal());
        while (!m_answered && !stop.stop_requested())
            std::this_thread::sleep_for(5ms);
        const auto busy = std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - asked);

        QByteArray trace;
        const int frames = s_frameCount; // on a busy machine the signal may arrive only now
        const std::unique_ptr<char*, decltype(&free)> names(backtrace_symbols(s_frames, frames), free);
        for (int i = 2; names && i < frames; ++i) // without the handler
            trace += QByteArray("\n    ") + names.get()[i];
        qCWarning(logWatchdog, "the window thread was busy for %d ms, %d of them computing, in%s",
            static_cast<int>(busy.count()), static_cast<int>((GetProcessorTime(m_watched) - usedBefore).count()),
            trace.constData());
    }
}
