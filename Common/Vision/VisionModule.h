// The module with OpenCV, loaded when it is first asked for. It stays until the program ends.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/Vision/IVision.h"

namespace orv {

[[nodiscard]] Result<const IVision*> GetVision();

// The same memory, so the bottom row comes first.
[[nodiscard]] VisionImage ToVisionImage(const CDIBPtr& pixels);

} // namespace orv
