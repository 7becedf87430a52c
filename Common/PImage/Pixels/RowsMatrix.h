// Colours as sums of other colours: grey tones, mixed channels, saturation.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace orv {

// For each channel of the result, in the order of the pixels: the shares of the three channels, and a constant in
// levels.
using ColourMatrix = std::array<std::array<float, 4>, 3>;

// Pixels of 3 or 4 channels; the fourth stays. Rounded, and cut off at the ends of the range.
void MultiplyPixels(const uint8_t* from, uint8_t* to, int channels, const ColourMatrix& matrix, size_t count);
void MultiplyPixels(const uint16_t* from, uint16_t* to, int channels, const ColourMatrix& matrix, size_t count);

} // namespace orv
