// Opens a file with the program that the desktop has for its kind. Where it has none, the desktop asks for one.
#pragma once

#include <QString>

[[nodiscard]] bool ShellOpenFile(const QString& path); // waits for other programs: on a worker
