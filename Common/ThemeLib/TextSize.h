// The size of texts, in pixels: that of the desktop, within what all windows have room for.
#pragma once

#include <QString>

class QLabel;
class QWidget;

namespace orv {
class RegKey;
}

// At once: what the desktop tells Qt, or what it said the last time.
[[nodiscard]] int GetTextSize();

// Calls when the desktop answers with another size, now or later.
void WhenTextSizeChanges(void (*change)(int pixels));

// Wide enough for what texts of the design's size need in so many pixels, whatever size they get.
void FixTextWidth(QWidget* widget, int pixels);

// The same for a dialog, which somebody may make wider or narrower.
void SetDialogWidth(QWidget& dialog, int pixels);

// Its minimum size doesn't know how many lines a text takes. For what is shown in an open dialog from now on.
void FitDialogHeight(QWidget& dialog);

// A name may be one word of 200 letters, which would make its window as wide as the screen.
void BreakLongWords(QLabel& label);

// Where a dialog was and how large, for the next time, when texts may have another size.
void StoreDialogPlace(const QWidget& dialog, const orv::RegKey& key, const QString& value);
void RestoreDialogPlace(QWidget& dialog, const orv::RegKey& key, const QString& value); // nothing without such a value

// After the program's font has changed: gives open windows the sizes that they would have been made with.
void FollowTextSize(int before, int now);
