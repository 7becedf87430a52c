#include "Common/Catalog/Records/CatalogTime.h"

#include <fmt/format.h>

#include <charconv>
#include <chrono>
#include <ctime>

namespace {

constexpr int64_t s_daysFrom1601To1970 = 134'774;

int Number(std::string_view text, size_t start, size_t length)
{
    int value = 0;
    if (start < text.size())
        std::from_chars(text.data() + start, text.data() + std::min(text.size(), start + length), value);
    return value;
}

} // namespace

FileTime GetCurrentFileTime()
{
    timespec now{};
    clock_gettime(CLOCK_REALTIME, &now);
    return orv::ToFileTime(now);
}

CalendarTime ToCalendarTime(FileTime time)
{
    if (IsFileTimeEmpty(time))
        return {};
    using namespace std::chrono;
    const auto milliseconds = static_cast<int64_t>(Milliseconds(time));
    const int64_t day = milliseconds / 86'400'000;
    const auto rest = static_cast<int>(milliseconds % 86'400'000);
    const year_month_day date{sys_days{days{day - s_daysFrom1601To1970}}};
    return {static_cast<int>(date.year()), static_cast<int>(static_cast<unsigned>(date.month())),
        static_cast<int>(static_cast<unsigned>(date.day())), rest / 3'600'000, rest / 60'000 % 60, rest / 1000 % 60,
        rest % 1000};
}

FileTime ToFileTime(const CalendarTime& time)
{
    using namespace std::chrono;
    const year_month_day date{
        year{time.year}, month{static_cast<unsigned>(time.month)}, day{static_cast<unsigned>(time.day)}};
    if (!date.ok() || time.year < 1601)
        return FileTime::None;
    const int64_t day = sys_days{date}.time_since_epoch().count() + s_daysFrom1601To1970;
    const int64_t inDay = ((time.hour * 60LL + time.minute) * 60 + time.second) * 1000 + time.millisecond;
    return static_cast<FileTime>((day * 86'400'000 + inDay) * static_cast<int64_t>(TicksPerMillisecond));
}

std::string FormatFileTime(FileTime time)
{
    const CalendarTime t = ToCalendarTime(time);
    return fmt::format(
        "{:04}{:02}{:02} {:02}:{:02}:{:02}.{:03}", t.year, t.month, t.day, t.hour, t.minute, t.second, t.millisecond);
}

std::string FormatFileDate(FileTime time)
{
    return FormatFileTime(time).substr(0, 8);
}

FileTime ParseFileTime(std::string_view text)
{
    return ToFileTime(CalendarTime{Number(text, 0, 4), Number(text, 4, 2), Number(text, 6, 2), Number(text, 9, 2),
        Number(text, 12, 2), Number(text, 15, 2), Number(text, 18, 3)});
}

FileTime ParseFileDate(std::string_view text)
{
    return ParseFileTime(text.substr(0, 8));
}
