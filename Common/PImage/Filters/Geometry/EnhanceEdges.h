// Gives enlarged pictures crisp edges without steps or halos.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/Threads/Parallel.h"

namespace orv {

// `enlarged` holds the source, enlarged softly; both in 24 or 64 bits. Where the source has an edge, its pixels are
// smoothed along it and sharpened across. `sharpness`: 0 to 1.5. With `protectSkin` less is done to the colours of
// skin. False when stopped.
[[nodiscard]] bool EnhanceEdges(
    const CDIB& source, CDIB& enlarged, float sharpness, bool protectSkin, const Progress& progress);

} // namespace orv
