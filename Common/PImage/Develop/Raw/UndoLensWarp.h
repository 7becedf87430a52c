// Straightens a demosaiced picture as its DNG file prescribes, each colour by itself.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/CRAWRenderParams.h"
#include "Common/Threads/Parallel.h"

namespace orv {

// The picture itself when the warp moves nothing; empty when stopped and without memory.
[[nodiscard]] CDIBPtr UndoLensWarp(const CDIBPtr& picture, const LensWarp& warp, const Progress& progress = {});

} // namespace orv
