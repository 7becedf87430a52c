// CThreadStore: lets the owner of worker threads ask them to stop, and wait for them.
//
//     m_threads.Start(u"Calendar counts"_s, [port = m_port](CThreadStore::CQuitThread& quit) {
//         while (!quit.IsQuitRequested()) ...
//     });
//
// Nothing is forced: a worker that doesn't look at its token within 5 seconds is left running. So a worker
// holds copies and shared handles, and reaches windows through a UiPort.
#pragma once

#include "Common/Threads/ThreadLib.h"

#include <condition_variable>
#include <list>
#include <memory>
#include <mutex>
#include <stop_token>

namespace orv {

class CThreadStore {
public:
    // The quit token that one worker and its store share.
    class CQuitThread {
    public:
        [[nodiscard]] bool IsQuitRequested() const { return m_stop.stop_requested(); }

        // For waits that end when the worker shall stop (std::condition_variable_any, std::stop_callback).
        [[nodiscard]] std::stop_token GetStopToken() const { return m_stop.get_token(); }

        void RequestQuit() { m_stop.request_stop(); }

        // The worker's last word, on every way out.
        void DetachFromStore();

    private:
        friend class CThreadStore;
        [[nodiscard]] bool IsDetached();
        bool WaitUntilDetached();
        [[nodiscard]] bool IsDetachedBy(std::chrono::steady_clock::time_point latest);

        std::stop_source m_stop;
        ThreadId m_thread = 0; // set before the worker runs

        std::mutex m_lock; // guards the flag
        std::condition_variable m_changed;
        bool m_detached = false;
    };
    using Token = std::shared_ptr<CQuitThread>;

    CThreadStore() = default;
    ~CThreadStore() { QuitAll(true); }
    CThreadStore(const CThreadStore&) = delete;
    CThreadStore& operator=(const CThreadStore&) = delete;

    // Creates, lists and runs a worker, and detaches it when `body` returns. 0 when there is no thread for it.
    ThreadId Start(
        const QString& name, std::function<void(CQuitThread&)> body, ThreadPriority priority = ThreadPriority::Normal);

    // For a worker that its owner creates: before ThreadLib::Resume.
    void Add(const Token& token, ThreadId thread);
    void Remove(ThreadId thread);

    // False when it waited and the worker didn't end in time.
    bool QuitThread(ThreadId thread, bool wait);
    // Each worker gets its own 5 seconds. The store is empty after waiting.
    void QuitAll(bool wait);

    // For an owner that must not wait, and whose workers use nothing of it: they are told to stop, and are the heir's.
    void LeaveTo(CThreadStore& heir);
    // False when one still runs at the end of this time.
    [[nodiscard]] bool AwaitAll(std::chrono::milliseconds most);

private:
    std::mutex m_lock;         // guards the list
    std::list<Token> m_tokens; // newest first; those of ended workers leave with the next Add
};

} // namespace orv
