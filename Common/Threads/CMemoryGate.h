// CMemoryGate: lets so many pictures into memory as there is room for. One that is larger than all of it goes alone.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>

namespace orv {

class CMemoryGate {
public:
    explicit CMemoryGate(uint64_t room)
        : m_room(room)
    {
    }

    class CPlace {
    public:
        CPlace(CMemoryGate& gate, uint64_t bytes)
            : m_gate(gate)
            , m_bytes(bytes)
        {
            const std::lock_guard turn(gate.m_turn); // nobody passes one that waits: large pictures come too
            std::unique_lock lock(gate.m_lock);
            gate.m_changed.wait(lock, [&] { return gate.m_used == 0 || gate.m_used + bytes <= gate.m_room; });
            gate.m_used += bytes;
        }
        ~CPlace()
        {
            const std::lock_guard lock(m_gate.m_lock);
            m_gate.m_used -= m_bytes;
            m_gate.m_changed.notify_all();
        }
        CPlace(const CPlace&) = delete;
        CPlace& operator=(const CPlace&) = delete;

    private:
        CMemoryGate& m_gate;
        const uint64_t m_bytes;
    };

private:
    const uint64_t m_room;
    std::mutex m_turn;
    std::mutex m_lock; // guards what is used
    std::condition_variable m_changed;
    uint64_t m_used = 0;
};

} // namespace orv
