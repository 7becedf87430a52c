// Hands files to the desktop. All wait for other programs: call them on a worker.
#pragma once

#include <QStringList>

// With the program that the desktop has for its kind. Where it has none, the desktop asks for one.
[[nodiscard]] bool ShellOpenFile(const QString& path);
[[nodiscard]] bool ShellOpenFileWith(const QString& path); // the desktop asks for the program
[[nodiscard]] bool ShowInFileManager(const QStringList& paths);
