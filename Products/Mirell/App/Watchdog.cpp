#include "Products/Mirell/App/Watchdog.h"

#include <QAbstractEventDispatcher>
#include <QCoreApplication>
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

int64_t Now()
{
    return std::chrono::steady_clock::now().time_since_epoch().count();
}

} // namespace

Watchdog::Watchdog()
    : m_watched(pthread_self())
{
    backtrace(s_frames, 1); // loads its library now, which a signal handler mustn't
    std::signal(TraceSignal(), [](int) { s_frameCount = backtrace(s_frames, s_mostFrames); });

    auto* dispatcher = QAbstractEventDispatcher::instance();
    QObject::connect(dispatcher, &QAbstractEventDispatcher::awake, dispatcher, [this] { m_busySince = Now(); });
    QObject::connect(dispatcher, &QAbstractEventDispatcher::aboutToBlock, dispatcher, [this] { m_busySince = 0; });
    m_thread = std::jthread([this](std::stop_token stop) { Watch(std::move(stop)); });
}

Watchdog::~Watchdog()
{
    QAbstractEventDispatcher::instance()->disconnect(QAbstractEventDispatcher::instance());
}

void Watchdog::Watch(std::stop_token stop)
{
    for (int64_t told = 0; !stop.stop_requested(); std::this_thread::sleep_for(10ms)) {
        const int64_t since = m_busySince;
        if (since == 0 || since == told || Now() - since < std::chrono::nanoseconds(50ms).count())
            continue;
        told = since; // once for each time
        s_frameCount = 0;
        pthread_kill(m_watched, TraceSignal());
        for (int tries = 0; s_frameCount == 0 && tries < 100; ++tries)
            std::this_thread::sleep_for(1ms);

        QByteArray trace;
        const std::unique_ptr<char*, decltype(&free)> names(backtrace_symbols(s_frames, s_frameCount), free);
        for (int i = 2; names && i < s_frameCount; ++i) // without the handler
            trace += QByteArray("\n    ") + names.get()[i];
        qCWarning(logWatchdog, "the window thread was busy for 50 ms in%s", trace.constData());
    }
}
