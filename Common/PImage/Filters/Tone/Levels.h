// Levels and exposure: black and white point, contrast, brightness, stops, gamma and fill light in one table.
//
// Black and white points are levels of 255 at every depth. Results have the source's format, those of a palette 24
// bits. They are empty when stopped, without memory, and unless black lies below white.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"

#include <array>

namespace orv {

struct LevelsExposureSettings {
    double m_black = 0, m_white = 255;
    int m_contrast = 0;    // 50 is a sine curve
    int m_brightness = 0;  // percent of white, added
    double m_exposure = 0; // stops
    double m_gamma = 1;
    double m_fill = 0; // -1 to 1: darker or lighter shadows, and more colour with both

    bool operator==(const LevelsExposureSettings&) const = default;
};

struct ChannelLevels {
    double m_black = 0, m_white = 255, m_gamma = 1;

    bool operator==(const ChannelLevels&) const = default;
};
using RgbLevels = std::array<ChannelLevels, 3>; // red, green, blue

// Brightens a value of 0 to 1 as so many times the light would.
[[nodiscard]] double ExposureCurve(double value, double factor);

// `showClipping`: red where colours burn out, green where they drown.
[[nodiscard]] CDIBPtr IP_ApplyLevels(const CDIBPtr& source, const LevelsExposureSettings& settings,
    const Progress& progress = {}, bool showClipping = false);
[[nodiscard]] CDIBPtr IP_ApplyLevelsRGB(
    const CDIBPtr& source, const RgbLevels& levels, const Progress& progress = {}, bool showClipping = false);

} // namespace orv
