// On X11, window managers hold each click back until they have looked at it, and keys don't wait for that. On a busy
// machine, a text would go to where the keyboard was before the click, and the click to where the pointer is by then.
#pragma once

class QKeyEvent;

namespace orv {

// In all windows of this program, from now on: keys come after the clicks that were made before them, and these come
// where they were made. Once, when the application object stands; it does nothing on other window systems.
void KeepInputInOrder();

// The key that is typed just now because it had to wait, as it came: with its time and its place on the keyboard, which
// Qt can't be given again. Null when none is.
const QKeyEvent* GetLateKey();

} // namespace orv
