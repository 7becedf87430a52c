// CAsyncDatabaseRequestManager: two threads for requests whose askers don't wait; see Operation::Post.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

class CAsyncDatabaseRequestManager {
public:
    CAsyncDatabaseRequestManager();
    ~CAsyncDatabaseRequestManager() = default; // does what was posted first

    void Post(std::function<void()> request); // never waits

private:
    void Work(const std::stop_token& quit);

    std::mutex m_lock; // guards the queue
    std::condition_variable_any m_posted;
    std::deque<std::function<void()>> m_waiting;
    std::vector<std::jthread> m_workers; // last
};
