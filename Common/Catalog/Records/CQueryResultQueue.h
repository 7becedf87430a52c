// CQueryResultQueue: hands the pieces of a long request's result from its worker thread to the thread that asked.
//
// At most two pieces wait; the worker then waits, too. Whoever asked may close the queue at any time: the worker's
// next Post answers false, and it stops. Several threads may call every method.
#pragma once

#include <any>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <utility>

struct CQueryResult {
    std::any payload; // usually a std::shared_ptr; empty for a mere report of progress
    int status = 0;   // 0 a piece, 513 the last one, else the CatalogResult with which the request failed
    int percent = 0;

    // Null when the payload is of another type.
    template<class T>
    [[nodiscard]] std::shared_ptr<T> Get() const
    {
        const auto* held = std::any_cast<std::shared_ptr<T>>(&payload);
        return held ? *held : nullptr;
    }
};

class CQueryResultQueue {
public:
    // False when the queue is closed; nothing was queued then.
    bool Post(std::any payload, int status, int percent);

    // Waits for the oldest piece; false when the queue was closed.
    bool Read(CQueryResult& result);

    // Drops what waits and wakes both sides. False when it was closed already.
    bool Close();

    [[nodiscard]] bool IsOpen() const;

private:
    mutable std::mutex m_lock; // guards the three below
    std::condition_variable m_changed;
    std::deque<CQueryResult> m_results;
    bool m_open = true;
};
