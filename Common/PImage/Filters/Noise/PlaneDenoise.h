// Noise out of one plane of 16-bit grey. Each function makes a new plane, or gives the source when nothing is to be
// done; it is empty when stopped and without memory.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"

namespace orv {

// Single specks go, thin lines stay: a median of the medians along four lines. `amount` is from 0 to 1.
[[nodiscard]] CDIBPtr DirectionalMedianBlend(const CDIBPtr& plane, double amount, const Progress& progress = {});

enum class PlaneKind { Luma, Chroma }; // the second is neutral at middle grey

// Each pixel goes `blend` of the way to the mean of those within the radius whose surroundings look like its own.
[[nodiscard]] CDIBPtr NLMDenoisePlane(const CDIBPtr& plane, PlaneKind kind, float strength, float blend,
    float searchRadius, const Progress& progress = {});

struct PlaneDenoising {
    float strength = 0, blend = 0, median = 0;
};
// The two above, the second at up to four scales.
[[nodiscard]] CDIBPtr PyramidDenoisePlane(
    const CDIBPtr& plane, PlaneKind kind, const PlaneDenoising& how, const Progress& progress = {});

// Middle grey, and so many times the finest detail.
[[nodiscard]] CDIBPtr NoiseViewPlane(const CDIBPtr& plane, int factor, const Progress& progress = {});

// What a smaller copy of `fine` has changed by is changed in `fine` too; in place. False when stopped.
[[nodiscard]] bool CarryChangeDown(
    const CDIBPtr& before, const CDIBPtr& after, const CDIBPtr& fine, const Progress& progress = {});

} // namespace orv
