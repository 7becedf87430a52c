// File logs: plain texts in the user's log folder, written only while the program log is switched on.
//
// The switch is the number "WillLog" under "Software\Orv Systems\ProgramLog". Traces for developers go through
// Qt's categories instead.
#pragma once

#include <QString>

namespace orv {

void SetProgramLog(bool on); // at start-up; the setting decides when nobody calls it
[[nodiscard]] bool IsProgramLogOn();

[[nodiscard]] QString GetLogPath(const QString& fileName); // "exit.tsv"

// Any thread. The first entry of a run is preceded by what machine this is.
void WriteFileLog(const QString& path, const QString& text);

} // namespace orv
