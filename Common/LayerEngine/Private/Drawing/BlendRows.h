// The blend modes of layers, on rows of numbers from 0 to 1. They are those of the W3C's "Compositing and Blending",
// but that Dodge and Burn are linear.
#pragma once

#include "Common/PImage/Blend/BlendMode.h"
#include "Common/PImage/PixelFormat.h"

#include <array>

namespace orv {

using RowPlanes = std::array<float*, 4>; // red, green, blue, alpha

// Pixels of a buffer as straight colours, the alpha times the opacity.
void ReadStraightRow(const uint8_t* from, PixelFormat format, const RowPlanes& to, float opacity, int count);
void UnpremultiplyRow(const RowPlanes& from, const RowPlanes& to, float opacity, int count);
void ReadMaskRow(const uint8_t* from, PixelFormat format, float* to, int count);
void MultiplyRow(float* values, const float* factors, int count);
[[nodiscard]] bool IsOpaqueRow(const uint8_t* pixels, PixelFormat format, int count);

enum class Compositing {
    Over,       // the layer shows everywhere
    Atop,       // only where there is something below it, which stays as opaque as it is
    Adjust,     // it is made from what lies below and replaces that, rather than adding its alpha to it
    AdjustAtop, // the same, without reaching beyond it
};

// `below` is premultiplied. `layer` is straight, and is used up; for adjustments `weights` says how much of it shows,
// for the others that is in its alpha already. x and y are the place of the first pixel.
void BlendRow(const RowPlanes& below, const RowPlanes& layer, const float* weights, BlendMode mode, Compositing how,
    int x, int y, int count);

} // namespace orv
