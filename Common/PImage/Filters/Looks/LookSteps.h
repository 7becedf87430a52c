// Steps that several looks share. An empty picture gives an empty one.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Effects/CPixelEffect.h"
#include "Common/Threads/Parallel.h"

#include <optional>

namespace orv {

// The same change for every hue; -100 is grey.
[[nodiscard]] CDIBPtr WithMoreColour(const CDIBPtr& picture, int amount, const Progress& progress);

struct HarshLook {
    float radius, threshold; // of the sharpening
    int tint;                // 0 to 100: red, green, blue
    std::shared_ptr<CPixelEffect> pLastEffect = {};
};
// Sharpened, all colours but blue pale, and a little darker.
[[nodiscard]] CDIBPtr MakeHarsh(const CDIBPtr& picture, const HarshLook& look, const Progress& progress);

// The look darkened by a grey picture of its size and laid on the source; in highlights only `inHighlights` of 255.
[[nodiscard]] CDIBPtr LayLookOn(
    const CDIBPtr& source, const CDIBPtr& look, const CDIBPtr& shade, int inHighlights, const Progress& progress);

} // namespace orv
