#include "HoldMeter.h"

#include <chrono>
#include <fstream>

HoldMeter::HoldMeter()
{
    m_timer.setTimerType(Qt::PreciseTimer);
    m_timer.setInterval(2);
    m_timer.callOnTimeout([this] { Tick(); });
}

HoldMeter::Times HoldMeter::Now()
{
    double runningNs = 0, readyNs = 0;
    std::ifstream("/proc/thread-self/schedstat") >> runningNs >> readyNs;
    timespec used{}; // finer than the first of these
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &used);
    const std::chrono::duration<double, std::milli> now = std::chrono::steady_clock::now().time_since_epoch();
    return {
        now.count() - readyNs / 1e6, static_cast<double>(used.tv_sec) * 1e3 + static_cast<double>(used.tv_nsec) / 1e6};
}

void HoldMeter::Tick()
{
    const Times before = std::exchange(m_last, Now());
    if (m_last.held - before.held > m_longest.held)
        m_longest = {m_last.held - before.held, m_last.computing - before.computing};
}

QJsonObject HoldMeter::TakeLongest()
{
    if (!m_timer.isActive()) {
        m_last = Now();
        m_timer.start();
    }
    Tick();
    const Times longest = std::exchange(m_longest, {});
    return {{"held", longest.held}, {"computing", longest.computing}};
}
