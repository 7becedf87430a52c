// BlockStateArray: which blocks of a file have been transferred. It is kept with a paused transfer.
#pragma once

#include <QByteArray>

#include <algorithm>
#include <cstdint>
#include <vector>

class BlockStateArray {
public:
    static constexpr uint64_t BlockSize = 65'536;
    enum class State : int8_t { Pending = 0, InProgress = -1, Done = 1 };

    BlockStateArray() = default;
    explicit BlockStateArray(size_t count)
        : m_states(count)
    {
    }
    static size_t CountFor(uint64_t fileSize) { return (fileSize + BlockSize - 1) / BlockSize; }

    void Reset(size_t count) { m_states.assign(count, State::Pending); }
    [[nodiscard]] size_t GetCount() const { return m_states.size(); }
    [[nodiscard]] size_t CountDone() const { return static_cast<size_t>(std::ranges::count(m_states, State::Done)); }
    [[nodiscard]] bool IsPending(size_t block) const { return Get(block) == State::Pending; }
    [[nodiscard]] bool IsDone(size_t block) const { return Get(block) == State::Done; }
    void MarkDone(size_t block) { Set(block, State::Done); }
    void MarkInProgress(size_t block) { Set(block, State::InProgress); }
    void Set(size_t block, State state)
    {
        if (block < m_states.size())
            m_states[block] = state;
    }

    // 32 bits for each block, as queue files keep them. What was on its way is pending again.
    [[nodiscard]] QByteArray Export() const;
    bool Import(QByteArrayView bytes); // false when there is no whole entry

private:
    [[nodiscard]] State Get(size_t block) const
    {
        return block < m_states.size() ? m_states[block] : State::InProgress; // neither pending nor done
    }

    std::vector<State> m_states;
};
