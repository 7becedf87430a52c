#include "Products/Mirell/Calendar/CalendarDates.h"

#include <gmock/gmock.h>

namespace {

CalendarRange Days(int from, int to) // of June 2026
{
    return {ToHour(QDate(2026, 6, from)), ToHour(QDate(2026, 6, to)) + 24};
}

std::vector<std::pair<int, int>> Tell(const CalendarRanges& ranges)
{
    std::vector<std::pair<int, int>> days;
    for (const CalendarRange& range : ranges)
        days.emplace_back(ToDate(range.first).day(), ToDate(range.end - 1).day());
    return days;
}

} // namespace

TEST(Calendar, ChosenDatesStayInOrderAndJoin)
{
    using Pairs = std::vector<std::pair<int, int>>;
    CalendarRanges chosen;
    chosen.Add(Days(9, 12));
    chosen.Add(Days(20, 20));
    chosen.Add(Days(2, 3));
    EXPECT_EQ(Tell(chosen), (Pairs{{2, 3}, {9, 12}, {20, 20}}));
    chosen.Add(Days(13, 14)); // touches
    chosen.Remove(Days(11, 11));
    EXPECT_EQ(Tell(chosen), (Pairs{{2, 3}, {9, 10}, {12, 14}, {20, 20}}));
    EXPECT_FALSE(chosen.Contains(Days(10, 12)));
    chosen.Add(Days(3, 19));
    EXPECT_EQ(Tell(chosen), (Pairs{{2, 20}}));

    // The filter of the window keeps them, and history brings them back.
    EXPECT_EQ(CalendarRanges(chosen.ToDates()), chosen);
    const auto dates = chosen.ToDates();
    EXPECT_EQ(ToHour(dates[0].last), ToHour(QDate(2026, 6, 20), 23));
}

TEST(Calendar, StepsOverEveryBorder)
{
    using enum CalendarUnit;
    const struct {
        CalendarUnit unit;
        QDate from;
        int steps;
        QDate to;
    } cases[] = {
        {Day, {2024, 2, 28}, 2, {2024, 3, 1}},
        {Month, {2024, 1, 31}, 1, {2024, 2, 1}},
        {Month, {2024, 1, 31}, -1, {2023, 12, 1}},
        {Year, {2024, 2, 29}, 1, {2025, 1, 1}},
        {Year, {1826, 7, 4}, -1, {1825, 1, 1}},
        {Month, {1601, 1, 1}, -5, {1601, 1, 1}},
    };
    for (const auto& [unit, from, steps, to] : cases)
        EXPECT_EQ(ToDate(AddUnits(unit, ToHour(from, 5), steps)), to) << from.toString(Qt::ISODate).toStdString();

    const CalendarHour last = ToHour(static_cast<orv::FileTime>(INT64_MAX));
    EXPECT_EQ(ToDate(last).year(), 9999);
    for (const CalendarUnit unit : {Year, Month, Day, Hour})
        EXPECT_TRUE(RangeOf(unit, last).Contains({last, last + 1}));
}
