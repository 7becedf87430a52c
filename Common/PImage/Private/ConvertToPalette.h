// Buffers of up to 8 bits a pixel, for IP_ConvertPixelFormat.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/Threads/Parallel.h"

#include <span>

namespace orv {

// `target`: a grey or palette format. Without a given palette, colour formats get one that suits the picture, and the
// source's own when it has no more colours than fit.
[[nodiscard]] CDIBPtr ConvertToPalette(
    const CDIBPtr& source, PixelFormat target, std::span<const ColorQuad> palette, const Progress& progress);

} // namespace orv
