// On X11, window managers hold each click back until they have looked at it, and keys don't wait for that. On a busy
// machine, a text would go to where the keyboard was before the click, and the click to where the pointer is by then.
#pragma once

namespace orv {

// In all windows of this program, from now on: keys come after the clicks that were made before them, and these come
// where they were made. Once, when the application object stands; it does nothing on other window systems.
void KeepInputInOrder();

} // namespace orv
