// Where an edge of a text or a watermark lies: so many pixels, or per cent, from one side of the picture.
#pragma once

#include "Common/ZozuDez/Filters/FilterRow.h"

enum class EdgePlace { // numbers as profiles name them
    Automatic = 1,     // of a watermark: in the middle
    PixelsFromLeft,
    PixelsFromRight,
    PercentFromLeft,
    PercentFromRight,
    PixelsFromTop,
    PixelsFromBottom,
    PercentFromTop,
    PercentFromBottom,
};

// Counted from the left or the top.
[[nodiscard]] int ToPixels(EdgePlace place, int value, int length);
[[nodiscard]] int FromPixels(EdgePlace place, int pixel, int length);
[[nodiscard]] bool IsFromFarSide(EdgePlace place); // the right or the lower one
// The same unit, from the side that is nearer.
[[nodiscard]] EdgePlace FromNearerSide(EdgePlace place, Qt::Orientation axis, int pixel, int length);

[[nodiscard]] std::vector<orv::FilterChoice> EdgePlaceChoices(
    Qt::Orientation axis, const QString& automatic, const char* automaticWord);
