// The size of texts, in pixels: that of the desktop, within what all windows have room for.
#pragma once

// At once: what the desktop tells Qt, or what it said the last time.
[[nodiscard]] int GetTextSize();

// Calls when the desktop answers with another size, now or later.
void WhenTextSizeChanges(void (*change)(int pixels));
