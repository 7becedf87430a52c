// One pixel blended onto another, for filters and brushes that walk through pixels themselves.
//
// Pixels are laid out as in buffers: 1, 3 or 4 bytes (blue first), or 1, 3 or 4 words (red first). The weight is the
// share of the result that replaces the destination, 0 to 255 or to 65535.
#pragma once

#include "Common/PImage/Blend/BlendMode.h"

#include <optional>

namespace orv {

void BlendPixelNormal8(uint8_t* destination, const uint8_t* source, int weight, int channels, AlphaChannelBlend alpha);
void BlendPixelNormal16(
    uint16_t* destination, const uint16_t* source, int weight, int channels, AlphaChannelBlend alpha);

// Normal mode, of four channels, from a base into another pixel; only the channels that `alpha` names are written.
void BlendPixelNormal8To(
    uint8_t* output, const uint8_t* source, const uint8_t* base, int weight, AlphaChannelBlend alpha);

void BlendPixelMode8(uint8_t* destination, const uint8_t* source, int weight, BlendMode mode, int channels,
    AlphaChannelBlend alpha = AlphaChannelBlend::KeepAlpha, std::optional<int> screenOverlayMix = {});
void BlendPixelMode16(uint16_t* destination, const uint16_t* source, int weight, BlendMode mode, int channels,
    AlphaChannelBlend alpha = AlphaChannelBlend::KeepAlpha);

inline void BlendPixelBGR(uint8_t* destination, const uint8_t* source, int weight, BlendMode mode)
{
    BlendPixelMode8(destination, source, weight, mode, 3);
}

inline void BlendPixel64(
    uint16_t* destination, const uint16_t* source, int weight, BlendMode mode, AlphaChannelBlend alpha)
{
    if (mode == BlendMode::Normal)
        BlendPixelNormal16(destination, source, weight, 4, alpha);
    else
        BlendPixelMode16(destination, source, weight, mode, 4, alpha);
}

// What a mode makes of one grey value on another, at full weight.
[[nodiscard]] uint8_t BlendChannel8(BlendMode mode, uint8_t destination, uint8_t source);
[[nodiscard]] uint16_t BlendChannel16(BlendMode mode, uint16_t destination, uint16_t source);

} // namespace orv
