// The codes by which decoders and encoders say what their rows hold; orv_plugin.h describes them.
#pragma once

#include <cstdint>

namespace orv::PixelCode {

inline constexpr uint32_t BGR24 = 40, BGRA32 = 296, RGBA64 = 48, Gray8 = 72, Gray16 = 80, Palette1 = 129,
                          Palette4 = 132, Palette8 = 136;

} // namespace orv::PixelCode
