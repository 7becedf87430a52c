// The work of CDenoiseDN on one plane, which begins at (0, 0).
#pragma once

#include "Common/PImage/Effects/CPlane.h"

namespace orv {

struct PatchNoise {
    float sigma;    // patches that differ by twice as much have nothing in common
    float strength; // 0 to 1
    float range;    // both fade where half a patch's mean nears this
};

// The mask, if there is one, scales sigma by its square. Empty when stopped. For planes of at least 13 by 13.
[[nodiscard]] CPlane DenoisePlane(
    const CPlane& noisy, const CPlane& mask, const PatchNoise& noise, const Progress& progress);

// The two steps of a pyramid with the weights 1, 5, 8, 5, 1.
[[nodiscard]] CPlane ReducePlane(const CPlane& plane);
void AddExpanded(const CPlane& reduced, const CPlane& to);

} // namespace orv
