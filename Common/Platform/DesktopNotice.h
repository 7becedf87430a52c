// A word of the desktop in its corner, from a program without a window. Nobody has to answer it.
#pragma once

#include <QString>

namespace orv {

void ShowDesktopNotice(const QString& program, const QString& title, const QString& text);

} // namespace orv
