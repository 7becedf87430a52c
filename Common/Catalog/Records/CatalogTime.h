// Times of catalog records. Tables keep milliseconds, so two times are the same when they agree in these.
#pragma once

#include "Common/Base/Values.h"

#include <QString>

#include <string>

using orv::FileTime;

constexpr uint64_t TicksPerMillisecond = 10'000;
constexpr uint64_t TicksPerDay = 864'000'000'000;

constexpr uint64_t Milliseconds(FileTime time)
{
    return static_cast<uint64_t>(time) / TicksPerMillisecond;
}
constexpr bool IsFileTimeEmpty(FileTime time)
{
    return Milliseconds(time) == 0;
}
constexpr bool SameTimeInMilliseconds(FileTime a, FileTime b)
{
    return Milliseconds(a) == Milliseconds(b);
}
constexpr bool EarlierInMilliseconds(FileTime a, FileTime b)
{
    return Milliseconds(a) < Milliseconds(b);
}
constexpr FileTime AddDaysToFileTime(FileTime time, int days)
{
    return static_cast<FileTime>(static_cast<uint64_t>(time) + static_cast<uint64_t>(days) * TicksPerDay);
}
constexpr FileTime TruncateFileTimeToDay(FileTime time)
{
    return static_cast<FileTime>(static_cast<uint64_t>(time) / TicksPerDay * TicksPerDay);
}

FileTime GetCurrentFileTime();

// The calendar date and time of day in UTC; all zero for an empty time.
struct CalendarTime {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0, millisecond = 0;

    auto operator<=>(const CalendarTime&) const = default;
};
CalendarTime ToCalendarTime(FileTime time);
FileTime ToFileTime(const CalendarTime& time); // None when it isn't a date of the calendar

std::string FormatFileTime(FileTime time);     // "20240131 13:05:09.123"
std::string FormatFileDate(FileTime time);     // "20240131"
FileTime ParseFileTime(std::string_view text); // what FormatFileTime writes
FileTime ParseFileDate(std::string_view text); // midnight of that day
