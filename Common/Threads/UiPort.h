// UiPort: the way from a worker to a window.
//
// The user-interface thread owns all windows. A worker gets a copy of the window's port and knows nothing else
// of it; when the window has gone, its port answers false. In the window's destructor: Close the port, then stop
// the workers, then let the members go.
#pragma once

#include <QCoreApplication>
#include <QEvent>
#include <QThread>

#include <functional>
#include <future>
#include <memory>
#include <mutex>

namespace orv {

class UiPort {
public:
    UiPort() = default; // leads nowhere
    explicit UiPort(QObject* target)
        : m_state(std::make_shared<State>())
    {
        m_state->target = target;
    }

    // Any thread, never waits. `call` runs on the window's thread, unless the window goes first.
    bool Post(std::function<void()> call) const
    {
        if (!m_state)
            return false;
        const std::lock_guard guard(m_state->lock);
        return m_state->target && QMetaObject::invokeMethod(m_state->target, std::move(call), Qt::QueuedConnection);
    }

    // Waits until `call` has run; for a worker that needs an answer. False when the window went away.
    bool Ask(std::function<void()> call) const
    {
        if (IsOwnThread()) { // waiting here would be for ever
            call();
            return true;
        }
        auto done = std::make_shared<std::promise<void>>();
        std::future<void> answered = done->get_future();
        if (!Post([call = std::move(call), done = std::move(done)] {
                call();
                done->set_value();
            }))
            return false;
        try {
            answered.get();
            return true;
        } catch (const std::future_error&) { // the call was dropped
            return false;
        }
    }

    // The first line of the window's destructor: frees the workers that wait in Ask.
    void Close()
    {
        if (!m_state)
            return;
        QObject* target = nullptr;
        {
            const std::lock_guard guard(m_state->lock);
            target = std::exchange(m_state->target, nullptr);
        }
        if (target)
            QCoreApplication::removePostedEvents(target, QEvent::MetaCall);
    }

private:
    struct State {
        std::mutex lock; // guards the target
        QObject* target = nullptr;
    };

    [[nodiscard]] bool IsOwnThread() const
    {
        if (!m_state)
            return false;
        const std::lock_guard guard(m_state->lock);
        return m_state->target && m_state->target->thread() == QThread::currentThread();
    }

    std::shared_ptr<State> m_state;
};

} // namespace orv
