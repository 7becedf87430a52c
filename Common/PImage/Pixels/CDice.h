// CDice: the chance in filters. A run has its own, and so has each row of a parallel loop: the same seed always gives
// the same picture, however the rows are shared out among threads.
#pragma once

#include <cstdint>

namespace orv {

class CDice {
public:
    explicit CDice(int seed, int row = 0)
        : m_state((uint64_t(seed) << 52 | uint64_t(row) << 26) ^ uint64_t(seed >> 12) * Golden)
    {
    }

    // From 0 to one less than `sides` (the SplitMix mixer over a counter).
    int Throw(int sides)
    {
        uint64_t bits = ++m_state * Golden;
        bits = (bits ^ bits >> 30) * 0xBF58476D1CE4E5B9;
        bits = (bits ^ bits >> 27) * 0x94D049BB133111EB;
        return int((bits >> 32) * uint64_t(sides) >> 32);
    }

    int Next() { return Throw(32768); }
    double Between(double low, double high) { return low + (high - low) * Next() / 32767; }

private:
    static constexpr uint64_t Golden = 0x9E3779B97F4A7C15;

    uint64_t m_state;
};

} // namespace orv
