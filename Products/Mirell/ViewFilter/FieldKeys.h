// While one types in a field of the tool bar, the window's shortcuts take no key but these.
#pragma once

#include <QKeyEvent>

// To the menus, or to the next pane.
[[nodiscard]] inline bool LeavesField(const QKeyEvent& event)
{
    const bool opensMenu = event.modifiers() == Qt::AltModifier && event.key() >= Qt::Key_A && event.key() <= Qt::Key_Z;
    return opensMenu || event.key() == Qt::Key_F6;
}
