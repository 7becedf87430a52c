// Fitting one size to another, and print sizes in their units.
#pragma once

#include <QRect>
#include <QSizeF>

namespace orv {

// Each edge is scaled and rounded.
[[nodiscard]] QRect ScaleRect(const QRect& rect, float factor);

// The numbers stand in presets.
enum class ScaledRectType { Box = 0, TurnedBox = 1, LongSide = 2, ShortSide = 3 };

// The size that a picture of the size `reference` gets when `wanted` is asked for. For the two sides only the height
// of `wanted` counts, and proportions are always kept.
[[nodiscard]] QSize ComputeScaledRect(QSize reference, QSize wanted, ScaledRectType type, bool keepProportions);

enum class LengthUnit { Pixels = 0, Inches = 1, Centimetres = 2 };

struct PrintResolution {
    enum Unit { PerInch = 2, PerCentimetre = 3 }; // as in EXIF
    int dots = 72;
    Unit unit = PerInch;
};

[[nodiscard]] QSizeF ConvertSizeToPixels(QSizeF size, LengthUnit unit, PrintResolution resolution);
[[nodiscard]] QSizeF ConvertSizeUnits(
    QSizeF size, LengthUnit from, PrintResolution fromResolution, LengthUnit to, PrintResolution toResolution);

} // namespace orv
