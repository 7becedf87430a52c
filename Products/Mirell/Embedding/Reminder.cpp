#include "Products/Mirell/Embedding/Reminder.h"

bool IsReminderDue(ReminderInterval interval, const QDateTime& last, const QDateTime& now)
{
    if (interval == ReminderInterval::EachTime)
        return true;
    if (!last.isValid() || last >= now)
        return false;
    switch (interval) {
    case ReminderInterval::Day:
        return last.addDays(1) <= now;
    case ReminderInterval::Week:
        return last.addDays(7) <= now;
    case ReminderInterval::TwoWeeks:
        return last.addDays(14) <= now;
    case ReminderInterval::Month:
        return last.addMonths(1) <= now;
    default:
        return false;
    }
}
