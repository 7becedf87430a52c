// What the main program tells the companion beside the clock. Nobody waits for it: a thread sends, in order.
#pragma once

#include "Common/Messaging/CSenderProcessManager.h"

#include <condition_variable>
#include <deque>
#include <thread>

class IApplication;

enum class TrayCommand { Started = 1, Exiting = 2, OptionsChanged = 4 };

class TrayCommands {
public:
    explicit TrayCommands(IApplication&); // a service: tells that the program has started
    ~TrayCommands();                      // and that it ends, which gets a second
    TrayCommands(const TrayCommands&) = delete;
    TrayCommands& operator=(const TrayCommands&) = delete;

    void Queue(TrayCommand command); // starts the companion when it is installed and doesn't run

private:
    void SendAll(const std::stop_token& stop);

    orv::CSenderProcessManager m_sender;
    std::mutex m_lock; // guards the queue
    std::condition_variable_any m_changed;
    std::deque<TrayCommand> m_queue;
    std::jthread m_thread;
};
