// Three ways of taking noise from one plane. Each answers `area`, and reads up to 6 pixels around it.
#pragma once

#include "Common/PImage/Effects/CPlane.h"

namespace orv {

// Sliding blocks of 8 by 8 lose their faint frequencies (Yu, Sapiro). They begin at every even place, and the edges of
// `area` are even too. The deviation of the noise is `sigma` in black and `sigmaInWhite` where `luma` is 1.
[[nodiscard]] CPlane DenoiseByDct(
    const CPlane& noisy, const CPlane& luma, float sigma, float sigmaInWhite, const QRect& area);

// Non-local means (Buades): a neighbour within 5 by 5 counts e^(-strictness * d), d being the mean squared difference
// of the 3 by 3 patches around the two.
[[nodiscard]] CPlane DenoiseByPatches(const CPlane& noisy, float strictness, const QRect& area);

// Lee's filter: of a pixel's difference to the mean of 9 by 9 stays the part that noise doesn't explain.
[[nodiscard]] CPlane DenoiseByStatistics(const CPlane& noisy, float noiseVariance, const QRect& area);

} // namespace orv
