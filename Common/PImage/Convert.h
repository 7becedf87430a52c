// Pixel buffers from one format into another.
//
// An empty result tells that there was no memory or that the progress function stopped the work.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/Threads/Parallel.h"

namespace orv {

// The source itself when nothing is to be done.
[[nodiscard]] CDIBPtr IP_ConvertPixelFormat(const CDIBPtr& source, PixelFormat target, const Progress& progress = {});

// Composed over white; 24 bits, or 64 for a deep source.
[[nodiscard]] CDIBPtr IP_FlattenAlphaOnWhite(const CDIBPtr& source, const Progress& progress = {});

// Replaces a buffer of 16 bits a channel; others stay as they are. False without memory.
bool IP_ReduceTo8BitPerChannel(CDIBPtr& buffer, const Progress& progress = {});

[[nodiscard]] bool IP_IsOpaque(const CDIBPtr& source);           // false for formats without alpha
[[nodiscard]] bool IP_IsFullyTransparent(const CDIBPtr& source); // likewise

} // namespace orv
