// When people are reminded of a backup, which they would otherwise miss on the day when a disk fails.
#pragma once

#include <QDateTime>

// The first question only starts the clock.
[[nodiscard]] bool IsBackupDue(int interval);
void RestartReminder(); // after a backup, or after the question

// The intervals that people choose from, by their number in the settings: a week … a year; 2 is a month.
[[nodiscard]] bool IsBackupDueAfter(int interval, const QDateTime& last, const QDateTime& now);
[[nodiscard]] QString GetIntervalName(int interval); // "month"
