// The nine quick effects through which a view can show its picture.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"

namespace orv {

// Numbers as settings hold them.
enum class LensKind {
    Sharpen = 0,
    Negative,
    UnsharpMask,
    Vibrance,
    LocalContrast,
    SoftGlow,
    ToyCamera,
    BlackAndWhite,
    Sepia,
    None,
    AutoLevels // isn't stored
};

// In 24 bits, whatever the picture has. Empty for None, when stopped and without memory.
[[nodiscard]] CDIBPtr ApplyLensEffect(const CDIBPtr& picture, LensKind kind, const Progress& progress = {});

} // namespace orv
