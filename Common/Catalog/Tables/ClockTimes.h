// People mean their own clock. Cameras write that, too; what the program and the file system note is UTC.
#pragma once

#include "Common/Catalog/Records/CatalogTime.h"

#include <string_view>

[[nodiscard]] bool IsStoredAsUtc(std::string_view dateColumn);
// Between what a column holds and what the clock showed. Empty times stay empty.
[[nodiscard]] FileTime ClockToUtc(FileTime clock);
[[nodiscard]] FileTime UtcToClock(FileTime utc);
[[nodiscard]] inline FileTime ClockToStored(std::string_view dateColumn, FileTime clock)
{
    return IsStoredAsUtc(dateColumn) ? ClockToUtc(clock) : clock;
}
[[nodiscard]] inline FileTime StoredToClock(std::string_view dateColumn, FileTime stored)
{
    return IsStoredAsUtc(dateColumn) ? UtcToClock(stored) : stored;
}
