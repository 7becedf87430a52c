// Short words for the files of the kinds.
#pragma once

#include "Common/PImage/Adjustments/CAdjustmentLayerSettings.h"

namespace orv {

using EffectPtr = std::shared_ptr<CPixelEffect>;

inline constexpr QStringView NotInCommands = AdjustmentField::NotInCommands;

[[nodiscard]] constexpr float Percent(int value)
{
    return float(value) / 100;
}

} // namespace orv
