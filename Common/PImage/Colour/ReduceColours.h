// Pictures with fewer colours, for formats that can't hold more.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/Threads/Parallel.h"

#include <span>

namespace orv {

struct ReducedPicture {
    CDIBPtr dib;          // format FormatPalette8; empty without memory or when stopped
    int transparent = -1; // the colour number of pixels that were more than half transparent
};

// The colours are chosen to suit the picture, the difference is spread over the neighbours.
[[nodiscard]] ReducedPicture ReduceColours(const CDIBPtr& source, int colours = 256, const Progress& progress = {});

// Numbers as stored settings hold them.
enum class ColourReduction {
    Nearest = 0,  // of a fixed set of colours
    Ordered = 1,  // the same, mixed in a pattern
    Diffused = 2, // the same, the difference spread over the neighbours
    Adapted = 3,  // colours that suit the picture
};

// To 8 bits with up to `colours` (2 to 256) colours, or, with `colours` 0, to 16 bits. A given palette is taken as it
// is. Empty for other numbers.
[[nodiscard]] CDIBPtr IP_ReduceColors(const CDIBPtr& source, ColourReduction method, int bits, int colours = 0,
    std::span<const ColorQuad> palette = {}, const Progress& progress = {});

} // namespace orv
