// Other sizes for pixel buffers. Empty results as in Convert.h.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/PImage/Filters/Geometry/CResample.h"
#include "Common/Threads/Parallel.h"

#include <span>

namespace orv {

[[nodiscard]] CDIBPtr IP_Resample(const CDIBPtr& source, QSize size, int method = IPR_LANCZOS);

enum class ResizeKind {
    Average = 0,   // each pixel is the average of what it covers: fast, for thumbnails and previews
    Sharpened = 1, // the same, a little crisper
    Filtered = 2,  // by a method of CResample
    Nearest = 3,   // takes pixels as they are
};

// Pictures with a palette get 24 bits unless their pixels are taken as they are. Enlarged on a side, averages are
// filtered.
[[nodiscard]] CDIBPtr IP_Resize(
    const CDIBPtr& source, QSize size, ResizeKind kind, const Progress& progress = {}, int method = IPR_LANCZOS);

// The source, resampled to `place`, on a canvas of one colour.
[[nodiscard]] CDIBPtr IP_ResampleOntoCanvas(const CDIBPtr& source, QSize canvas, const QRect& place, ColorQuad fill,
    int method = IPR_LANCZOS, const Progress& progress = {});

// Where sizes and points go when a picture turns clockwise by full quarters.
[[nodiscard]] QSize RotatedSize(QSize size, int degrees);
void RotatePoints(QSize size, int degrees, std::span<QPoint> points);

} // namespace orv
