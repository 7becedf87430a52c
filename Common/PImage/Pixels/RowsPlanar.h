// Rows of pixels as planes of numbers, for effects, and back. Colours in planes are 0 to 1 and premultiplied.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace orv {

// Pixels of 3 or 4 channels; the planes have the order of the channels. The fourth is the alpha, 1 without one.
void ToPlanes(const uint8_t* from, int channels, const std::array<float*, 4>& planes, size_t count);
void ToPlanes(const uint16_t* from, int channels, const std::array<float*, 4>& planes, size_t count);

void FromPlanes(const std::array<const float*, 4>& planes, uint8_t* to, int channels, size_t count);
void FromPlanes(const std::array<const float*, 4>& planes, uint16_t* to, int channels, size_t count);

} // namespace orv
