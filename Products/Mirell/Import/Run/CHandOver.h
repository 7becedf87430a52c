// CHandOver: what one thread hands to others, in its order. Who is ahead waits for the others.
#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>
#include <vector>

template<class Thing>
class CHandOver {
public:
    explicit CHandOver(size_t most)
        : m_most(most)
    {
    }

    void Put(Thing thing)
    {
        std::unique_lock lock(m_lock);
        m_changed.wait(lock, [this] { return m_things.size() < m_most; });
        m_things.push_back(std::move(thing));
        m_changed.notify_all();
    }
    void Close() // nothing more comes
    {
        const std::lock_guard guard(m_lock);
        m_isClosed = true;
        m_changed.notify_all();
    }
    // As many as wait, but at least one. Empty: there won't be any more.
    [[nodiscard]] std::vector<Thing> Take(size_t most)
    {
        std::unique_lock lock(m_lock);
        m_changed.wait(lock, [this] { return !m_things.empty() || m_isClosed; });
        std::vector<Thing> taken;
        while (!m_things.empty() && taken.size() < most) {
            taken.push_back(std::move(m_things.front()));
            m_things.pop_front();
        }
        m_changed.notify_all();
        return taken;
    }

private:
    const size_t m_most;
    std::mutex m_lock; // guards the two below
    std::condition_variable m_changed;
    std::deque<Thing> m_things;
    bool m_isClosed = false;
};
