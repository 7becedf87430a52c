// The calendar's arithmetic. All its dates are whole hours as the clock showed them, counted from the first one that
// the catalog can hold. So a year, a month, a day and an hour are all a range, and every view counts and chooses alike.
#pragma once

#include "Common/Catalog/Browse/CBrowseParam.h"

#include <QDate>

using CalendarHour = int;

[[nodiscard]] CalendarHour ToHour(QDate date, int hour = 0);
[[nodiscard]] CalendarHour ToHour(orv::FileTime time);
[[nodiscard]] QDate ToDate(CalendarHour hour);
[[nodiscard]] inline int HourOfDay(CalendarHour hour)
{
    return hour % 24;
}

enum class CalendarUnit { Year, Month, Day, Hour };
[[nodiscard]] CalendarHour StartOf(CalendarUnit unit, CalendarHour hour);
[[nodiscard]] CalendarHour AddUnits(CalendarUnit unit, CalendarHour hour, int count); // to the start of that one
[[nodiscard]] int CountUnits(CalendarUnit unit, CalendarHour from, CalendarHour to);  // steps from one to the other

struct CalendarRange {
    CalendarHour first = 0, end = 0; // the end is outside

    [[nodiscard]] bool IsEmpty() const { return first >= end; }
    [[nodiscard]] bool Contains(const CalendarRange& other) const { return first <= other.first && other.end <= end; }
    bool operator==(const CalendarRange&) const = default;
};
[[nodiscard]] CalendarRange RangeOf(CalendarUnit unit, CalendarHour hour);

// Dates that people chose: ranges in order that neither overlap nor touch.
class CalendarRanges {
public:
    CalendarRanges() = default;
    explicit CalendarRanges(const std::vector<CalendarDateRange>& dates);
    [[nodiscard]] std::vector<CalendarDateRange> ToDates() const;

    void Add(const CalendarRange& range);
    void Remove(const CalendarRange& range);
    [[nodiscard]] bool Contains(const CalendarRange& range) const; // all of it

    [[nodiscard]] bool IsEmpty() const { return m_ranges.empty(); }
    [[nodiscard]] auto begin() const { return m_ranges.begin(); }
    [[nodiscard]] auto end() const { return m_ranges.end(); }
    bool operator==(const CalendarRanges&) const = default;

private:
    std::vector<CalendarRange> m_ranges;
};
