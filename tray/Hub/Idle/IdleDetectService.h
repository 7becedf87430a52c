// IdleDetectService: tells when the person has been away for some minutes, and when somebody is there again.
#pragma once

#include "tray/Hub/Idle/IIdleSource.h"

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

class IdleDetectService {
public:
    enum class State { Idle = 1, Busy = 2 };
    using Observer = std::function<void(State)>; // on a thread of its own; only changes are told
    using FindSource = std::function<std::unique_ptr<IIdleSource>()>;

    // Nobody minds when it begins a moment later, and a sleeping processor isn't woken.
    explicit IdleDetectService(Observer observer, FindSource findSource = FindIdleSource,
        std::chrono::milliseconds timeBetweenLooks = std::chrono::seconds(3));
    ~IdleDetectService() { Stop(); }
    IdleDetectService(const IdleDetectService&) = delete;
    IdleDetectService& operator=(const IdleDetectService&) = delete;

    void Start();
    void Stop();
    void SetMonitoring(bool on, int minutes); // 1 to 999; any other number means 10

private:
    void Watch(const std::stop_token& quit);
    [[nodiscard]] State Look(std::chrono::milliseconds threshold);

    const Observer m_observer;
    const FindSource m_findSource;
    const std::chrono::milliseconds m_timeBetweenLooks;

    // Of the thread
    std::unique_ptr<IIdleSource> m_source;
    std::chrono::steady_clock::time_point m_nextSearch{};
    std::optional<std::chrono::steady_clock::time_point> m_assumedInput; // while nobody tells

    std::mutex m_lock; // guards the two below
    std::condition_variable_any m_changed;
    bool m_isOn = false;
    std::chrono::milliseconds m_threshold{};
    std::jthread m_thread; // last
};
