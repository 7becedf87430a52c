// Rows of samples, 8 or 16 bits wide, on all cores.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/Threads/Parallel.h"

#include <concepts>

namespace orv {

// Calls `body(y)` for each storage row.
template<std::invocable<int> Body>
void ForEachRow(const CDIB& dib, const Body& body)
{
    (void)ParallelRows(dib.GetHeight(), 32, [&](int first, int end) {
        for (int y = first; y < end; ++y)
            body(y);
    });
}

template<typename Sample>
const Sample* RowOf(const CDIB& dib, int y)
{
    return reinterpret_cast<const Sample*>(dib.GetScanLine(y));
}

template<typename Sample>
Sample* RowOf(CDIB& dib, int y)
{
    return reinterpret_cast<Sample*>(dib.GetScanLine(y));
}

// Calls `body` with a zero of the sample type that the buffer holds.
template<typename Body>
auto WithSamples(const CDIB& dib, const Body& body)
{
    return dib.Is16BitPerChannel() ? body(uint16_t()) : body(uint8_t());
}

// a * b / most, rounded.
template<typename Sample>
constexpr Sample Fraction(Sample a, Sample b)
{
    constexpr uint64_t most = Sample(~0);
    return Sample((uint64_t(a) * b + most / 2) / most);
}

// The same brightness with the other number of bits.
template<typename To, typename From>
constexpr To ToSample(From value)
{
    if constexpr (sizeof(To) == sizeof(From))
        return value;
    else if constexpr (sizeof(To) > sizeof(From))
        return To(value * 257);
    else
        return To(value / 257);
}

} // namespace orv
