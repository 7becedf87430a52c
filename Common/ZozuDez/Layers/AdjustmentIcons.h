// The kinds of adjustment layer as the pane shows them.
#pragma once

#include "Common/PImage/Adjustments/CAdjustmentLayerSettings.h"

namespace orv {

struct AdjustmentIcon {
    AdjustmentType type;
    const char* name;
};

// Those that a person can add, in the order of their buttons. The others come with documents and actions.
[[nodiscard]] std::span<const AdjustmentIcon> GetOfferedAdjustments();
[[nodiscard]] QString GetAdjustmentIcon(AdjustmentType type); // of any kind

} // namespace orv
