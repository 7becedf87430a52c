// Pictures with a palette, for formats that can't hold more.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"

namespace orv {

struct ReducedPicture {
    CDIBPtr dib;          // format FormatPalette8; empty without memory or when stopped
    int transparent = -1; // the colour number of pixels that were more than half transparent
};

// The colours are chosen to suit the picture (median cut), the difference is spread over the neighbours.
[[nodiscard]] ReducedPicture ReduceColours(const CDIBPtr& source, int colours = 256, const Progress& progress = {});

} // namespace orv
