// The catalog's date is what a clock showed, like a camera's; files keep their times in UTC.
#pragma once

#include "Common/Catalog/Records/CatalogTime.h"
#include "Common/Utils/QtValues.h"

inline FileTime ToClockTime(FileTime universal)
{
    constexpr int64_t TicksInSecond = 10'000'000;
    const int64_t ahead = orv::ToQDateTime(universal).toLocalTime().offsetFromUtc();
    return IsFileTimeEmpty(universal) ? universal : FileTime(static_cast<int64_t>(universal) + ahead * TicksInSecond);
}
