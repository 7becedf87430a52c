#include "Products/Mirell/Calendar/CalendarDates.h"

namespace {

const qint64 s_firstDay = QDate(1601, 1, 1).toJulianDay();
constexpr uint64_t s_ticksPerHour = 36'000'000'000, s_ticksPerMillisecond = 10'000;
// Beyond the year 9999 no camera's date is meant.
const CalendarHour s_lastHour = static_cast<CalendarHour>(QDate(9999, 12, 31).toJulianDay() - s_firstDay) * 24 + 23;

} // namespace

CalendarHour ToHour(QDate date, int hour)
{
    return std::clamp(static_cast<CalendarHour>(date.toJulianDay() - s_firstDay) * 24 + hour, 0, s_lastHour + 1);
}

CalendarHour ToHour(orv::FileTime time)
{
    return static_cast<CalendarHour>(
        std::min(static_cast<uint64_t>(time) / s_ticksPerHour, static_cast<uint64_t>(s_lastHour)));
}

QDate ToDate(CalendarHour hour)
{
    return QDate::fromJulianDay(s_firstDay + hour / 24);
}

CalendarHour StartOf(CalendarUnit unit, CalendarHour hour)
{
    const QDate date = ToDate(hour);
    switch (unit) {
    case CalendarUnit::Year:
        return ToHour(QDate(date.year(), 1, 1));
    case CalendarUnit::Month:
        return ToHour(QDate(date.year(), date.month(), 1));
    case CalendarUnit::Day:
        return hour - HourOfDay(hour);
    case CalendarUnit::Hour:
        break;
    }
    return hour;
}

CalendarHour AddUnits(CalendarUnit unit, CalendarHour hour, int count)
{
    const CalendarHour start = StartOf(unit, hour);
    switch (unit) {
    case CalendarUnit::Year:
        return ToHour(ToDate(start).addYears(count));
    case CalendarUnit::Month:
        return ToHour(ToDate(start).addMonths(count));
    case CalendarUnit::Day:
        return std::clamp(start + 24 * count, 0, s_lastHour + 1);
    case CalendarUnit::Hour:
        break;
    }
    return std::clamp(start + count, 0, s_lastHour + 1);
}

int CountUnits(CalendarUnit unit, CalendarHour from, CalendarHour to)
{
    const QDate a = ToDate(from), b = ToDate(to);
    switch (unit) {
    case CalendarUnit::Year:
        return b.year() - a.year();
    case CalendarUnit::Month:
        return (b.year() - a.year()) * 12 + b.month() - a.month();
    case CalendarUnit::Day:
        return to / 24 - from / 24;
    case CalendarUnit::Hour:
        break;
    }
    return to - from;
}

CalendarRange RangeOf(CalendarUnit unit, CalendarHour hour)
{
    return {StartOf(unit, hour), AddUnits(unit, hour, 1)};
}

// ---- CalendarRanges

CalendarRanges::CalendarRanges(const std::vector<CalendarDateRange>& dates)
{
    for (const auto& [first, last] : dates)
        if (first <= last)
            Add({ToHour(first), ToHour(last) + 1});
}

std::vector<CalendarDateRange> CalendarRanges::ToDates() const
{
    std::vector<CalendarDateRange> dates;
    for (const auto& [first, end] : m_ranges)
        dates.push_back({static_cast<orv::FileTime>(
                             std::max<uint64_t>(static_cast<uint64_t>(first) * s_ticksPerHour, s_ticksPerMillisecond)),
            static_cast<orv::FileTime>(static_cast<uint64_t>(end) * s_ticksPerHour - s_ticksPerMillisecond)});
    return dates;
}

void CalendarRanges::Add(const CalendarRange& range)
{
    if (range.IsEmpty())
        return;
    CalendarRange whole = range;
    std::erase_if(m_ranges, [&](const CalendarRange& old) {
        if (old.end < whole.first || whole.end < old.first)
            return false;
        whole = {std::min(old.first, whole.first), std::max(old.end, whole.end)};
        return true;
    });
    m_ranges.insert(std::ranges::lower_bound(m_ranges, whole.first, {}, &CalendarRange::first), whole);
}

void CalendarRanges::Remove(const CalendarRange& range)
{
    std::vector<CalendarRange> left;
    for (const CalendarRange& old : m_ranges)
        for (const CalendarRange& piece : {CalendarRange{old.first, std::min(old.end, range.first)},
                 CalendarRange{std::max(old.first, range.end), old.end}})
            if (!piece.IsEmpty())
                left.push_back(piece);
    m_ranges = std::move(left);
}

bool CalendarRanges::Contains(const CalendarRange& range) const
{
    return std::ranges::any_of(m_ranges, [&](const CalendarRange& own) { return own.Contains(range); });
}
