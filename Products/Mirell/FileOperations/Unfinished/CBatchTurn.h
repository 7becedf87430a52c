// CBatchTurn: one run of a kind at a time, also none beside what a killed program has left. Taken and given back by
// different threads.
#pragma once

#include <chrono>
#include <functional>
#include <semaphore>

class CBatchTurn {
public:
    explicit CBatchTurn(std::binary_semaphore& turn)
        : m_turn(turn)
    {
    }
    ~CBatchTurn()
    {
        if (m_isMine)
            m_turn.release();
    }
    CBatchTurn(const CBatchTurn&) = delete;
    CBatchTurn& operator=(const CBatchTurn&) = delete;

    bool Take(const std::function<bool()>& isCancelled) // false: cancelled
    {
        while (!m_isMine && !isCancelled())
            m_isMine = m_turn.try_acquire_for(std::chrono::milliseconds(50));
        return m_isMine;
    }

private:
    std::binary_semaphore& m_turn;
    bool m_isMine = false;
};
