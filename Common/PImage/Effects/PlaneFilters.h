// Blurring, reducing and enlarging planes. Outside a plane its edges go on.
#pragma once

#include "Common/PImage/Effects/CPlane.h"

namespace orv {

// Of the middle pixel and its neighbours on one side.
[[nodiscard]] std::vector<float> GaussianWeights(float deviation);
[[nodiscard]] inline int ReachOf(const std::vector<float>& weights)
{
    return int(weights.size()) - 1;
}

// Fills `to`, which is other memory than `from`.
void Blur(const CPlane& from, const std::vector<float>& weights, const CPlane& to);
[[nodiscard]] CPlane Blurred(const CPlane& from, const std::vector<float>& weights, const QRect& area);

// The mean of a square that reaches `radius` pixels, or a part of one, beyond each pixel.
[[nodiscard]] CPlane BoxMean(const CPlane& from, float radius, const QRect& area);

[[nodiscard]] CPlane Copied(const CPlane& from, const QRect& area);

// The means of two by two; pixel (0, 0) keeps its place.
[[nodiscard]] CPlane Halved(const CPlane& from);

// Fills `to` from a copy in which one pixel stands for `factor` by `factor`.
void Enlarge(const CPlane& reduced, int factor, const CPlane& to);
[[nodiscard]] CPlane Enlarged(const CPlane& reduced, int factor, const QRect& area);

} // namespace orv
