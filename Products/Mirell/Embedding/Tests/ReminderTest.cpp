#include "Products/Mirell/Embedding/Reminder.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using enum ReminderInterval;

TEST(Reminder, ComesWhenItsTimeHasPassed)
{
    const auto at = [](const QString& text) { return QDateTime::fromString(text, Qt::ISODate); };
    const QDateTime now = at(u"2024-03-15T10:00:00"_s);
    const struct {
        ReminderInterval interval;
        QDateTime last;
        bool isDue;
    } cases[] = {
        {EachTime, {}, true},
        {Week, {}, false}, // from today on
        {Day, at(u"2024-03-14T10:00:00"_s), true},
        {Day, at(u"2024-03-14T10:01:00"_s), false},
        {Week, at(u"2024-03-08T11:00:00"_s), false},
        {TwoWeeks, at(u"2024-03-01T09:00:00"_s), true},
        {Month, at(u"2024-02-15T10:00:00"_s), true},
        {Month, at(u"2024-02-15T10:01:00"_s), false},
        {Day, at(u"2030-01-01T00:00:00"_s), false}, // the clock was wrong
        {static_cast<ReminderInterval>(9), at(u"2000-01-01T00:00:00"_s), false},
    };
    for (const auto& [interval, last, isDue] : cases)
        EXPECT_EQ(IsReminderDue(interval, last, now), isDue)
            << static_cast<int>(interval) << last.toString().toStdString();
}
