// A window that is opened gets the keyboard only when the window manager has seen it. On X11, keys that are typed until
// then go to the window before, or to nobody: a lost arrow key means that the stars behind it go to the wrong picture.
#pragma once

class QWidget;

namespace orv {

// What was typed behind the key that opened this window, and what comes until it has the keyboard, goes to it. Call it
// when the window is shown, and before the one that it takes the place of is hidden. Does nothing on other window
// systems.
void LeadKeysTo(QWidget& window);

// What is typed behind the key that closes this dialog goes to its owner, or to the dialog that opens next. Held down,
// that key does nothing else. Call it when the dialog is shown.
void LeadKeysBackFrom(QWidget& dialog);

// For a command whose dialog opens only when a worker has read what it shows: what is typed from now on waits for it.
// It is forgotten when another window comes instead, when somebody clicks, and after 5 seconds.
void HoldKeysForDialog();
void LetKeysGo();      // to a field that has opened in the same window instead
void ForgetHeldKeys(); // nothing has opened

} // namespace orv
