#include "Common/Threads/CancellableTaskRunner.h"

#include <QDebug>

#include <exception>

namespace orv {

void CancellableTaskRunner::Run(Task task)
{
    Cancel();
    auto isDone = std::make_shared<std::atomic<bool>>(false);
    std::jthread thread([task = std::move(task), isDone](const std::stop_token& stop) {
        try {
            task(stop);
        } catch (const std::exception& error) { // it would end the program
            qCritical("a task ended by %s", error.what());
        }
        *isDone = true;
    });
    m_tasks.push_back({std::move(isDone), std::move(thread)});
}

void CancellableTaskRunner::Cancel(Wait wait)
{
    for (Running& task : m_tasks)
        task.thread.request_stop();
    m_tasks.remove_if([&](const Running& task) { return wait == Wait::Yes || *task.isDone; });
}

} // namespace orv
