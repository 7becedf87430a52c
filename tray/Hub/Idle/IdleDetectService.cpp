#include "tray/Hub/Idle/IdleDetectService.h"

using namespace std::chrono_literals;

namespace {

constexpr auto TimeWhileIdle = 200ms; // whoever comes back wants the machine at once
constexpr auto TimeBetweenSearches = 1min;

} // namespace

IdleDetectService::IdleDetectService(
    Observer observer, FindSource findSource, std::chrono::milliseconds timeBetweenLooks)
    : m_observer(std::move(observer))
    , m_findSource(std::move(findSource))
    , m_timeBetweenLooks(timeBetweenLooks)
{
}

void IdleDetectService::Start()
{
    if (!m_thread.joinable())
        m_thread = std::jthread([this](const std::stop_token& quit) { Watch(quit); });
}

void IdleDetectService::Stop()
{
    m_thread = {};
}

void IdleDetectService::SetMonitoring(bool on, int minutes)
{
    const std::lock_guard guard(m_lock);
    m_isOn = on;
    m_threshold = std::chrono::minutes(minutes >= 1 && minutes <= 999 ? minutes : 10);
    m_changed.notify_all();
}

void IdleDetectService::Watch(const std::stop_token& quit)
{
    State state = State::Busy;
    std::unique_lock guard(m_lock);
    while (m_changed.wait(guard, quit, [this] { return m_isOn; }) && !quit.stop_requested()) {
        const std::chrono::milliseconds threshold = m_threshold;
        guard.unlock();
        if (const State now = Look(threshold); std::exchange(state, now) != now)
            m_observer(state);
        guard.lock();
        m_changed.wait_for(guard, quit, state == State::Idle ? TimeWhileIdle : m_timeBetweenLooks,
            [&] { return !m_isOn || m_threshold != threshold; });
    }
}

IdleDetectService::State IdleDetectService::Look(std::chrono::milliseconds threshold)
{
    const auto now = std::chrono::steady_clock::now();
    std::optional<std::chrono::milliseconds> idle = m_source ? m_source->GetIdleTime() : std::nullopt;
    if (!idle && now >= m_nextSearch) { // the desktop may have come later than we
        m_nextSearch = now + TimeBetweenSearches;
        m_source = m_findSource();
        idle = m_source ? m_source->GetIdleTime() : std::nullopt;
    }
    if (idle && m_source->IsScreenSaverOn())
        return State::Idle;
    if (!idle) { // one pause long somebody may be there
        m_assumedInput = m_assumedInput.value_or(now);
        idle = std::chrono::duration_cast<std::chrono::milliseconds>(now - *m_assumedInput);
    }
    return *idle < threshold ? State::Busy : State::Idle;
}
