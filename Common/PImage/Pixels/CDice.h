// CDice: chance for pixels. Each row has numbers of its own, so a picture doesn't depend on how rows are shared out
// among threads.
#pragma once

#include <cstdint>

namespace orv {

class CDice {
public:
    CDice(int seed, int row)
        : m_state(uint64_t(seed) << 52 | uint64_t(row) << 26)
    {
    }

    // From 0 to one less than `sides` (the SplitMix mixer over a counter).
    int Throw(int sides)
    {
        uint64_t bits = ++m_state * 0x9E3779B97F4A7C15;
        bits = (bits ^ bits >> 30) * 0xBF58476D1CE4E5B9;
        bits = (bits ^ bits >> 27) * 0x94D049BB133111EB;
        return int((bits >> 32) * uint64_t(sides) >> 32);
    }

private:
    uint64_t m_state;
};

} // namespace orv
