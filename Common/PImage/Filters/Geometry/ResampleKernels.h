// How resampling weighs the pixels around a point, and the sums themselves.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/PImage/Pixels/RowsWeighted.h"
#include "Common/Threads/Parallel.h"

#include <functional>

namespace orv {

struct ResampleKernel {
    double reach;                                  // in pixels; the weight is 0 beyond
    std::function<double(double distance)> weight; // for distances from 0 on
};

// By the numbers of ResampleAlgorithm.
[[nodiscard]] const ResampleKernel& KernelOf(int method);

// From soft (0) to crisp (1.5).
[[nodiscard]] ResampleKernel CubicKernel(double sharpness);

// For a line of `from` pixels that becomes `to` pixels. The weights of each pixel add up to 1, the picture is mirrored
// at its edges, and made smaller, the curve gets as much wider.
[[nodiscard]] LineWeights MakeLineWeights(const ResampleKernel& kernel, int from, int to);

// Each pixel is the average of what it covers; for smaller lines only.
[[nodiscard]] LineWeights MakeAverageWeights(int from, int to);

// Formats of 8 and 16 bits a channel. See-through pixels don't lend their colour to others.
[[nodiscard]] CDIBPtr ResampleBy(
    const CDIBPtr& source, const LineWeights& down, const LineWeights& across, const Progress& progress);

} // namespace orv
