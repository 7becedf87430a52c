// Cards date their files by the clock on the wall, in steps of two seconds. So after summer time and on a journey all
// of them have moved by whole quarters of an hour.
#pragma once

#include "Common/Catalog/Records/CatalogTime.h"

#include <cstdlib>

enum class CardDate { Another, Same, Moved };

inline CardDate CompareCardDates(orv::FileTime one, orv::FileTime other)
{
    constexpr int64_t Second = 10'000'000, Quarter = 15 * 60 * Second, Farthest = 15 * 4 * Quarter;
    const int64_t apart = std::abs(static_cast<int64_t>(one) - static_cast<int64_t>(other)) + 2 * Second;
    if (IsFileTimeEmpty(one) || IsFileTimeEmpty(other) || apart >= Farthest || apart % Quarter > 4 * Second)
        return CardDate::Another;
    return apart < Quarter ? CardDate::Same : CardDate::Moved;
}
