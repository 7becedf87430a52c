#include "Common/Utils/Rational.h"

#include <cmath>
#include <utility>

namespace orv {

Rational ApproximateRational(double value, int32_t largestDenominator)
{
    constexpr double largest = INT32_MAX;
    if (!(std::abs(value) <= largest))
        return {};
    int64_t numerator = 1, denominator = 0, lastNumerator = 0, lastDenominator = 1;
    for (double rest = std::abs(value); rest <= largest; rest = 1 / (rest - std::trunc(rest))) {
        const auto part = static_cast<int64_t>(rest);
        const int64_t nextNumerator = part * numerator + lastNumerator;
        const int64_t nextDenominator = part * denominator + lastDenominator;
        if (nextDenominator > largestDenominator || nextNumerator > INT32_MAX)
            break;
        lastNumerator = std::exchange(numerator, nextNumerator);
        lastDenominator = std::exchange(denominator, nextDenominator);
    }
    return {static_cast<int32_t>(value < 0 ? -numerator : numerator), static_cast<int32_t>(denominator)};
}

} // namespace orv
