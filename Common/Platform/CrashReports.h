// CrashReports: when a program crashes, a small program beside it writes down where all its threads stood.
//
// Reports lie in the user's state folder and hold names of functions and modules, nothing of the user's pictures
// or settings. The crashed program ends by its signal afterwards, as it would without this.
#pragma once

#include <QString>
#include <QStringList>

namespace orv {

// Once at start. The product's name and its version of four numbers, "25.0.0.0", are part of the reports' names.
// With a switch, the program is started with it after the report, to tell the person.
void StartCrashReports(const QString& product, const QString& version, const char* messageSwitch = nullptr);
void StopCrashReports(); // the system's own handling from now on

[[nodiscard]] QString GetCrashReportFolder();

} // namespace orv
