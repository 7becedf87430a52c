// How a program ends when the session or a terminal tells it to: in order, and without questions. And what is left to
// do when its display goes.
#pragma once

#include <QStringList>

#include <functional>

// `end` is called on the user-interface thread after SIGTERM, SIGINT or SIGHUP, when no dialog is open any more; and
// `before` as below. When a silent disk holds the program for 10 seconds, it ends as without a display.
void EndInOrderOnSignals(
    std::function<void()> end, std::function<void()> before = [] {});

// Cancels menus and questions first: a window must not go while one of its commands still waits for an answer. `before`
// comes each time that one is cancelled, and once more at the end: what was asked may have begun its work meanwhile.
void DismissDialogsThen(
    const std::function<void()>& then, const std::function<void()>& before = [] {});

// Since the signal: windows go one after the other, and keep their unsaved work beside its pictures.
[[nodiscard]] bool IsToldToEnd();

// Pictures beside which a logout has left unsaved work. Their windows may be gone by now, or the logout called off.
inline QStringList s_rescuedPictures;

// While that goes on: a command that asks until it is answered has to give up now.
[[nodiscard]] bool AreDialogsDismissed();

// What comes before the end when the display has gone and no window can be asked any more, in this order. Many desktops
// end a session that way.
void RescueWithoutDisplay(std::function<void()> rescue);
