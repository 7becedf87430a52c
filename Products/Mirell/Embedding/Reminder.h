// When a person who closes the program is asked whether what only the catalog knows shall go into the files.
#pragma once

#include <QDateTime>

// As "MetadataEmbedTimeInterval" stores it.
enum class ReminderInterval : int { EachTime = 0, Day = 1, Week = 2, TwoWeeks = 3, Month = 4 };

// `last` is invalid before the first time: only those who want to be asked each time are asked then.
[[nodiscard]] bool IsReminderDue(ReminderInterval interval, const QDateTime& last, const QDateTime& now);
