// How dark and how bright it is around each pixel: smooth over areas, and sharp at their edges.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"

namespace orv {

// Numbers as stored settings hold them.
enum class LocalLevelsMode { Luma = 0, MinAndMax = 1, Max = 2 }; // what of a colour is looked at
enum class LocalLevelsMethod { BoxMedian = 0, Sigma = 1, InverseGradient = 2, Gaussian = 3 };

// Both 8-bit grey of the picture's size, and one buffer when they are the same. Empty when stopped and without memory.
struct LocalLevels {
    CDIBPtr black, white;
};

// For greys from 8 bits on and colours from 24.
[[nodiscard]] LocalLevels IP_LocalMinMax(const CDIBPtr& picture, int blackRadius, int whiteRadius, LocalLevelsMode mode,
    LocalLevelsMethod method, const Progress& progress = {});

} // namespace orv
