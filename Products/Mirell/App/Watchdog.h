// Watchdog: tells in the log where the window thread was when it left people waiting for 50 ms. Developer builds only.
#pragma once

#include <QObject>

#include <atomic>
#include <thread>

class Watchdog {
public:
    Watchdog(); // on the window thread, after the application object
    Watchdog(const Watchdog&) = delete;
    Watchdog& operator=(const Watchdog&) = delete;

private:
    void Watch(std::stop_token stop);

    const pthread_t m_watched;
    QObject m_window; // lives in the window thread
    std::atomic<bool> m_answered = true;
    std::jthread m_thread;
};
