#include "Common/Catalog/Tables/ClockTimes.h"

#include <QDateTime>

#include <ctime>

bool IsStoredAsUtc(std::string_view column)
{
    return column == "RECCREDATE" || column == "FTMODIFIED" || column == "FTCREATED" || column == "FTACCESSED";
}

FileTime ClockToUtc(FileTime clock)
{
    const CalendarTime t = ToCalendarTime(clock);
    if (t.year == 0)
        return clock;
    const QDateTime time(QDate(t.year, t.month, t.day), QTime(t.hour, t.minute, t.second, t.millisecond));
    const QDateTime utc = time.toUTC();
    return ToFileTime({utc.date().year(), utc.date().month(), utc.date().day(), utc.time().hour(), utc.time().minute(),
        utc.time().second(), utc.time().msec()});
}

// Counting by date asks this for every picture: QDateTime takes ten times as long.
FileTime UtcToClock(FileTime utc)
{
    constexpr int64_t secondsFrom1601To1970 = 11'644'473'600, ticksPerSecond = 10'000'000;
    if (IsFileTimeEmpty(utc))
        return utc;
    const time_t seconds = static_cast<int64_t>(utc) / ticksPerSecond - secondsFrom1601To1970;
    tm local{};
    if (!localtime_r(&seconds, &local))
        return utc;
    return static_cast<FileTime>(static_cast<int64_t>(utc) + local.tm_gmtoff * ticksPerSecond);
}
