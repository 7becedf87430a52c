// Pixel buffers from one format into another.
//
// An empty result tells that there was no memory or that the progress function stopped the work.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/Threads/Parallel.h"

#include <span>

namespace orv {

// The source itself when nothing is to be done. A palette counts for formats that have one; without it the colours
// are chosen to suit the picture.
[[nodiscard]] CDIBPtr IP_ConvertPixelFormat(
    const CDIBPtr& source, PixelFormat target, const Progress& progress = {}, std::span<const ColorQuad> palette = {});

// The same for saving: what shines through in a picture becomes white when the target has no alpha.
[[nodiscard]] CDIBPtr IP_ConvertOverWhite(const CDIBPtr& source, PixelFormat target, const Progress& progress = {});

// To 32 or 64 bits, whichever keeps more.
[[nodiscard]] CDIBPtr IP_ConvertToAlphaFormat(const CDIBPtr& source);

// To 24 or 64 bits, which most filters work on. False without memory.
bool IP_ConvertToWorkingFormat(CDIBPtr& buffer);

// Colours become greys of the same brightness, the alpha stays. False for other formats than 32 and 64 bits.
bool IP_ConvertToGrayInPlace(const CDIBPtr& buffer);

// Composed over white; 24 bits, or 64 for a deep source.
[[nodiscard]] CDIBPtr IP_FlattenAlphaOnWhite(const CDIBPtr& source, const Progress& progress = {});

// Replaces a buffer of 16 bits a channel; others stay as they are. False without memory.
bool IP_ReduceTo8BitPerChannel(CDIBPtr& buffer, const Progress& progress = {});

[[nodiscard]] bool IP_IsOpaque(const CDIBPtr& source);           // false for formats without alpha
[[nodiscard]] bool IP_IsFullyTransparent(const CDIBPtr& source); // likewise

} // namespace orv
