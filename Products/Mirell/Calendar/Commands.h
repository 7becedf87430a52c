// The commands of the calendar pane.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2005, CalendarPane, "Calendar")
ORV_COMMAND(169120, GoToCalendar, "Go to the calendar")

ORV_COMMAND(12216, CalendarEvents, "Show the days that have pictures as a list\n&Events")
ORV_COMMAND(2146, CalendarYears, "Show years with their months\n&Years")
ORV_COMMAND(2147, CalendarMonths, "Show months with their days\n&Months")
ORV_COMMAND(2148, CalendarDays, "Show days with their hours\n&Days")
ORV_COMMAND(1112, CalendarPhotoMonth, "Show a month with a picture for each day\nMonth with &thumbnails")
ORV_COMMAND(2378, CalendarPreviousDate, "Show the pictures of the previous date that has some\n&Previous date with pictures")
ORV_COMMAND(2379, CalendarNextDate, "Show the pictures of the next date that has some\n&Next date with pictures")

ORV_COMMAND(12231, CalendarByCatalogDate, "Pictures stand at the date that the catalog has for them\nBy the &catalog's date")
ORV_COMMAND(12232, CalendarByDateTaken, "Pictures stand at the date when they were taken\nBy date t&aken")
ORV_COMMAND(12233, CalendarByDateModified, "Pictures stand at the date when their file was changed\nBy date m&odified")
ORV_COMMAND(12234, CalendarByDateCreated, "Pictures stand at the date when their file was made\nBy date c&reated")
ORV_COMMAND(12235, CalendarOptions, "Choose when a week begins and which date of a picture counts\nOptions of the calendar…")
ORV_COMMAND(169121, CalendarCombines, "A date narrows what is shown, and doesn't replace it\nOnly &within what is shown")

namespace Topic {
inline constexpr int Calendar = 23;
}
