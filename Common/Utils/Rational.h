// Rational: a number as a fraction, as camera metadata and develop settings keep it.
#pragma once

#include <cstdint>

namespace orv {

struct Rational {
    int32_t numerator = 0, denominator = 1;
};

// The nearest fraction along the continued one whose denominator isn't above the limit: pi gives 22/7, then 355/113.
[[nodiscard]] Rational ApproximateRational(double value, int32_t largestDenominator);

} // namespace orv
