// While one types in a field of the tool bar, the window's shortcuts take no key but these.
#pragma once

#include <QKeyEvent>

// To the menus, to what was shown before, or to the next pane.
[[nodiscard]] inline bool LeavesField(const QKeyEvent& event)
{
    const int key = event.key();
    const bool isWay = key == Qt::Key_Left || key == Qt::Key_Right || key == Qt::Key_Up || key == Qt::Key_Home;
    return (event.modifiers() == Qt::AltModifier && (isWay || (key >= Qt::Key_A && key <= Qt::Key_Z)))
        || key == Qt::Key_F6;
}
