#include "Common/PImage/Blend/BlendPixel.h"

#include "Common/PImage/Private/BlendRules.h"

namespace orv {

using Rules8 = BlendRules<uint8_t>;
using Rules16 = BlendRules<uint16_t>;

void BlendPixelNormal8(uint8_t* destination, const uint8_t* source, int weight, int channels, AlphaChannelBlend alpha)
{
    Rules8::NormalPixel(destination, source, weight, channels, alpha);
}

void BlendPixelNormal16(
    uint16_t* destination, const uint16_t* source, int weight, int channels, AlphaChannelBlend alpha)
{
    Rules16::NormalPixel(destination, source, weight, channels, alpha);
}

void BlendPixelNormal8To(
    uint8_t* output, const uint8_t* source, const uint8_t* base, int weight, AlphaChannelBlend alpha)
{
    std::array<uint8_t, 4> pixel{base[0], base[1], base[2], base[3]};
    Rules8::NormalPixel(pixel.data(), source, weight, 4, alpha);
    const int first = alpha == AlphaChannelBlend::AlphaOnly ? 3 : 0,
              end = alpha == AlphaChannelBlend::KeepAlpha ? 3 : 4;
    std::copy(pixel.begin() + first, pixel.begin() + end, output + first);
}

void BlendPixelMode8(uint8_t* destination, const uint8_t* source, int weight, BlendMode mode, int channels,
    AlphaChannelBlend alpha, std::optional<int> screenOverlayMix)
{
    Rules8::ModePixel(destination, source, weight, mode, channels, alpha, screenOverlayMix);
}

void BlendPixelMode16(
    uint16_t* destination, const uint16_t* source, int weight, BlendMode mode, int channels, AlphaChannelBlend alpha)
{
    Rules16::ModePixel(destination, source, weight, mode, channels, alpha);
}

uint8_t BlendChannel8(BlendMode mode, uint8_t destination, uint8_t source)
{
    return Rules8::Limited(Rules8::Channel(mode, destination, source, destination, {}));
}

uint16_t BlendChannel16(BlendMode mode, uint16_t destination, uint16_t source)
{
    return Rules16::Limited(Rules16::Channel(mode, destination, source, destination, {}));
}

} // namespace orv
