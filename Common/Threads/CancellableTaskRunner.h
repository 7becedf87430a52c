// CancellableTaskRunner: runs the latest of a series of tasks, for a list that fills itself anew with each request.
//
//     m_runner.Run([people = m_people, port = m_port](const std::stop_token& stop) { ... });
//
// A new task asks the one before to stop and doesn't wait for it. A task looks at its token now and then: the
// destructor waits for all of them. Used by one thread.
#pragma once

#include <atomic>
#include <functional>
#include <list>
#include <memory>
#include <thread>

namespace orv {

class CancellableTaskRunner {
public:
    using Task = std::function<void(const std::stop_token& stop)>;

    CancellableTaskRunner() = default;
    ~CancellableTaskRunner() { Cancel(Wait::Yes); }
    CancellableTaskRunner(const CancellableTaskRunner&) = delete;
    CancellableTaskRunner& operator=(const CancellableTaskRunner&) = delete;

    enum class Wait { No, Yes };
    void Run(Task task);
    void Cancel(Wait wait = Wait::No);

private:
    struct Running {
        std::shared_ptr<std::atomic<bool>> isDone;
        std::jthread thread;
    };
    std::list<Running> m_tasks; // the newest last; those that have ended leave with the next
};

} // namespace orv
