// Small tables and curves that filters and their sliders share.
#pragma once

#include "Common/PImage/CDIB.h"

#include <array>
#include <vector>

namespace orv {

// 0 before `a`, rising to 255 at `b`, falling from `c` to 0 at `d`: how much a tone belongs to a range.
[[nodiscard]] std::array<uint8_t, 256> IP_MakeTrapezoidTable(double a, double b, double c, double d);

// `count` points of a bell: base + height at `centre`.
[[nodiscard]] std::vector<float> IP_MakeGaussianCurve(float centre, float base, float height, float width, int count);

// An amount of 0 to 1 as a radius up to `maximum`: a quarter gives at most 100 pixels, so small radii can be set well.
[[nodiscard]] int AmountToRadius(double amount, int maximum);

// A part of the picture's diagonal in whole pixels, at least 1.
[[nodiscard]] int DiagonalFraction(QSize size, double fraction);

// A slider from low + 1 to high - 1 as a factor of 0.1 to 10.
[[nodiscard]] double SliderToLogScale(int low, int position, int high);

[[nodiscard]] ColorQuad OffsetColor(ColorQuad colour, int offset);

// Marks pixels without drawing: burnt-out channels pull the colour towards red, drowned ones towards green.
void IP_MarkClipping(int& red, int& green, int& blue, int most, int shadows, int highlights);

} // namespace orv
