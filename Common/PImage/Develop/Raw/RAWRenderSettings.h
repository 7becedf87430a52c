// RAWRenderSettings: what developing must know about a camera file beside its sensor's values.
#pragma once

#include "Common/PImage/CRAWRenderParams.h"
#include "Common/PImage/Develop/Settings/DevelopGroups.h"

#include <optional>

namespace orv {

// Among the flags of a pixel buffer: each pixel has all the sensor's colours. They are linear, without black and
// without white balance, in a buffer of 64 bits; the fourth sample counts only for a sensor of four colours.
constexpr uint32_t DevelopFlagDemosaiced = 32;

// How a picture as it is stored becomes upright: left and right change places first, then it is turned.
struct SensorOrientation {
    int degrees = 0; // clockwise, in quarters
    bool mirror = false;

    bool operator==(const SensorOrientation&) const = default;
};

struct RAWRenderSettings {
    int channelCount = 3; // 1, 3 or 4
    int whiteLevel = 4095;
    int blackLevel = 0, levelScale = 1;                  // only for the white level of old settings
    std::array<double, 4> asShotMultipliers{1, 1, 1, 1}; // the smallest is 1
    SensorOrientation orientation;
    std::array<std::array<uint8_t, 6>, 6> pattern{}; // as that of a Mosaic, for values that aren't demosaiced
    CRAWRenderParams params;
    std::optional<DevelopCurveSet> cameraCurves; // for settings that bring none

    [[nodiscard]] int GetWhiteLevel(bool forLegacyCurve) const
    {
        return std::max(
            forLegacyCurve && params.m_whiteLevel ? (params.m_whiteLevel - blackLevel) * levelScale : whiteLevel, 1);
    }
};

} // namespace orv
