// PixelTargetingMaskParams: limits an adjustment to the pixels of chosen tones, colours or skin.
#pragma once

#include "Common/PImage/Colour/CAdvancedColorProcessorParams.h"

#include <algorithm>
#include <cstdint>

namespace orv {

using ColorWheelRange = ColorWheelSelection; // only its ranges and smoothness count here

struct LumaRange {
    bool UseLumaRange = false;
    int Luma0 = 0, Luma1 = 64, Luma2 = 192, Luma3 = 255; // the weight rises from the first, and has fallen at the last

    // Weights by luma, made from the four values and Invert by whoever sets those.
    std::array<uint8_t, 256> BrightnessLUT{}, BrightnessSensitivityLUT{};

    int LumaRadius = 30;     // pixels
    int LumaSensitivity = 0; // above 0: the range's border is feathered along edges
    bool Invert = false;

    bool operator==(const LumaRange&) const = default;
};

struct PixelTargetingMaskParams : LumaRange {
    // 255 keeps such pixels fully, 0 leaves them out.
    std::array<int, 5> Tones{255, 255, 255, 255, 255};                 // black, shadow, midtone, highlight, white
    std::array<int, 8> Colors{255, 255, 255, 255, 255, 255, 255, 255}; // red ... magenta
    int Skin = 0;                                                      // above 0 spares skin, below 0 aims at it

    bool UseColorWheel = false;
    std::vector<ColorWheelRange> ColorWheels;

    [[nodiscard]] bool LimitsTones() const { return std::ranges::count(Tones, 255) != 5; }
    [[nodiscard]] bool LimitsColors() const { return std::ranges::count(Colors, 255) != 8; }
    [[nodiscard]] bool IsActive() const
    {
        return UseLumaRange || UseColorWheel || Skin != 0 || LimitsTones() || LimitsColors();
    }
    bool operator==(const PixelTargetingMaskParams&) const = default;
};

} // namespace orv
