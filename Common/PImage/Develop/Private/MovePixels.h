// Resampling for the engine, of pictures in 64 bits and masks in 8. No sample counts as alpha: a sensor may have four
// colours. All throw std::bad_alloc without memory.
#pragma once

#include "Common/PImage/Develop/Geometry/CDevelopGeometryMapper.h"

namespace orv {

[[nodiscard]] CDIBPtr NewPicture(QSize size, int bitCount = 64);

// The means of what each pixel covers. The picture itself when it has that size.
[[nodiscard]] CDIBPtr Reduced(const CDIBPtr& picture, QSize size);
[[nodiscard]] QSize ReducedSize(QSize size, int longestSide);

// Pixels that can't be seen get the colours around them. Else those that lie hidden there would show at the edges,
// since most steps look at a pixel's surroundings.
[[nodiscard]] CDIBPtr WithColoursSpread(const CDIBPtr& picture);

struct PixelMove {
    QSize whole; // the size that all of the mapper's output gets
    QRect area;  // what is wanted of that
    Interpolation quality = Interpolation::Bicubic;

    bool operator==(const PixelMove&) const = default;
};
// The picture, of any size, stands for the mapper's source; beyond it its edges go on. Itself when nothing moves;
// empty when stopped.
[[nodiscard]] CDIBPtr MovePixels(
    const CDIBPtr& picture, const CDevelopGeometryMapper& mapper, const PixelMove& move, const Progress& progress = {});

} // namespace orv
