// Watchdog: tells in the log where the window thread was when it left people waiting for 50 ms. Developer builds only.
#pragma once

#include <atomic>
#include <thread>

class Watchdog {
public:
    Watchdog(); // on the window thread, after the application object
    ~Watchdog();
    Watchdog(const Watchdog&) = delete;
    Watchdog& operator=(const Watchdog&) = delete;

private:
    void Watch(std::stop_token stop);

    const pthread_t m_watched;
    std::atomic<int64_t> m_busySince = 0; // steady clock; 0 while it waits for events
    std::jthread m_thread;
};
