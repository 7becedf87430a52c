// MosaicTile: a piece of a mosaic, small enough for the processor's cache, on its way to full colour.
//
// A step is one loop over a whole plane, row ends and all: what it spoils at the rim stays in the margin.
#pragma once

#include "Common/PImage/Develop/Raw/Demosaic.h"

#include <vector>

namespace orv {

struct MosaicTile {
    static constexpr int s_width = 276, s_height = 144; // with the margins; whole periods
    static constexpr int s_count = s_width * s_height;
    static constexpr int s_bayerMargin = 12, s_xTransMargin = 18;
    static constexpr float s_red = 0, s_green = 1, s_blue = 2;

    struct Plane : std::vector<float> {
        Plane()
            : vector(s_count)
        {
        }
        operator float*() { return data(); }
    };

    // The first place whose neighbours this far away all exist; as many are left out at the end.
    static constexpr int Inside(int reach) { return reach * (s_width + 1); }

    Plane colours, samples;         // given; samples are balanced, 0 to 1
    Plane green, lessRed, lessBlue; // wanted: green, and green less each of the others
    std::vector<Plane> scratch;
};

void InterpolateBayer(MosaicTile& tile, DemosaicQuality quality);
void InterpolateXTrans(MosaicTile& tile);

} // namespace orv
