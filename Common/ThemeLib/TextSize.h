// The size of texts, in pixels: that of the desktop, within what all windows have room for.
#pragma once

class QWidget;

// At once: what the desktop tells Qt, or what it said the last time.
[[nodiscard]] int GetTextSize();

// Calls when the desktop answers with another size, now or later.
void WhenTextSizeChanges(void (*change)(int pixels));

// Wide enough for what texts of the design's size need in so many pixels, whatever size they get.
void FixTextWidth(QWidget* widget, int pixels);

// After the program's font has changed: gives open windows the sizes that they would have been made with.
void FollowTextSize(int before, int now);
