// From a picked colour to the two of the eight bands of hue that it lies between.
#pragma once

#include <QColor>

#include <array>

namespace orv {

[[nodiscard]] float ColorToHueTurns(const QColor& colour); // 0 to 1, as the eye spaces hues; red is near 0

struct HueSegment {
    int bandA = -1, bandB = -1; // the nearer and the other one; -1: none
    double weightA = 0, weightB = 0;
};
[[nodiscard]] HueSegment FindHueSegment(float hueTurns);

// A bell on top of `base`, for the tones 0 to 255.
[[nodiscard]] std::array<double, 256> MakeGaussianTable(double centre, double base, double amplitude, double sigma);

} // namespace orv
