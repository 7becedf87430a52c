#include "Common/PImage/Pixels/RowFormats.h"

#include <cstring>

namespace orv {

namespace {

// Widening multiplies by 257, so that white stays white; the high byte then is the old value.
constexpr uint8_t To8(uint16_t value)
{
    return uint8_t(value >> 8);
}

constexpr uint8_t DividedBy255(uint32_t value)
{
    return uint8_t((value + 128 + ((value + 128) >> 8)) >> 8);
}

} // namespace

void UnpackIndexes(const uint8_t* from, uint8_t* to, int pixels, int bits)
{
    if (bits == 1)
        for (int x = 0; x < pixels; ++x)
            to[x] = from[x / 8] >> (7 - x % 8) & 1;
    else
        for (int x = 0; x < pixels; ++x)
            to[x] = x % 2 ? from[x / 2] & 15 : from[x / 2] >> 4;
}

void PackIndexes(const uint8_t* from, uint8_t* to, int pixels, int bits)
{
    const int perByte = 8 / bits;
    for (int x = 0; x < pixels; x += perByte) {
        int packed = 0;
        for (int i = 0; i < perByte; ++i)
            packed = packed << bits | (x + i < pixels ? from[x + i] : 0);
        to[x / perByte] = uint8_t(packed);
    }
}

void IndexesToBgr(const uint8_t* from, uint8_t* to, int pixels, const Palette& palette)
{
    for (int x = 0; x < pixels; ++x, to += 3)
        std::memcpy(to, &palette[from[x]], 3);
}

void IndexesToGray(const uint8_t* from, uint8_t* to, int pixels, const Palette& palette)
{
    for (int x = 0; x < pixels; ++x)
        to[x] = palette[from[x]].green;
}

void Rgb555ToBgr(const uint8_t* from, uint8_t* to, int pixels)
{
    for (int x = 0; x < pixels; ++x, to += 3) {
        const uint32_t value = uint32_t(from[2 * x] | from[2 * x + 1] << 8);
        const auto widen = [](uint32_t five) { return uint8_t((five & 31) << 3 | (five & 31) >> 2); };
        to[0] = widen(value);
        to[1] = widen(value >> 5);
        to[2] = widen(value >> 10);
    }
}

void BgrToGray(const uint8_t* from, uint8_t* to, int pixels)
{
    for (int x = 0; x < pixels; ++x)
        to[x] = uint8_t((from[3 * x] * 117 + from[3 * x + 1] * 601 + from[3 * x + 2] * 306) >> 10);
}

void BgrToGray16(const uint8_t* from, uint16_t* to, int pixels)
{
    // 0.11, 0.59 and 0.3 times 257
    for (int x = 0; x < pixels; ++x)
        to[x] = uint16_t(from[3 * x] * 28.27F + from[3 * x + 1] * 151.63F + from[3 * x + 2] * 77.1F + 0.01F);
}

void Rgba16ToGray16(const uint16_t* from, uint16_t* to, int pixels)
{
    for (int x = 0; x < pixels; ++x)
        to[x] = uint16_t(from[4 * x + 1] * 0.59F + from[4 * x] * 0.3F + from[4 * x + 2] * 0.11F + 0.01F);
}

void Rgba16OverWhite(const uint16_t* from, uint16_t* to, int pixels)
{
    for (int x = 0; x < pixels; ++x) {
        const uint64_t alpha = from[4 * x + 3];
        for (int channel = 0; channel < 3; ++channel)
            to[4 * x + channel] = uint16_t((from[4 * x + channel] * alpha + 65535 * (65535 - alpha) + 32767) / 65535);
        to[4 * x + 3] = 0xFFFF;
    }
}

void Gray16ToGray(const uint16_t* from, uint8_t* to, int pixels)
{
    for (int x = 0; x < pixels; ++x)
        to[x] = To8(from[x]);
}

void BgraToBgr(const uint8_t* from, uint8_t* to, int pixels)
{
    for (int x = 0; x < pixels; ++x)
        for (int channel = 0; channel < 3; ++channel)
            to[3 * x + channel] = from[4 * x + channel];
}

void BgraOverWhite(const uint8_t* from, uint8_t* to, int pixels)
{
    for (int x = 0; x < pixels; ++x) {
        const uint32_t alpha = from[4 * x + 3];
        for (int channel = 0; channel < 3; ++channel)
            to[3 * x + channel] = DividedBy255(from[4 * x + channel] * alpha + 255 * (255 - alpha));
    }
}

void BgrToBgra(const uint8_t* from, uint8_t* to, int pixels)
{
    for (int x = 0; x < pixels; ++x) {
        for (int channel = 0; channel < 3; ++channel)
            to[4 * x + channel] = from[3 * x + channel];
        to[4 * x + 3] = 255;
    }
}

void Rgba16ToBgr(const uint16_t* from, uint8_t* to, int pixels)
{
    for (int x = 0; x < pixels; ++x)
        for (int channel = 0; channel < 3; ++channel)
            to[3 * x + channel] = To8(from[4 * x + 2 - channel]);
}

void Rgba16ToBgra(const uint16_t* from, uint8_t* to, int pixels)
{
    for (int x = 0; x < pixels; ++x) {
        for (int channel = 0; channel < 3; ++channel)
            to[4 * x + channel] = To8(from[4 * x + 2 - channel]);
        to[4 * x + 3] = To8(from[4 * x + 3]);
    }
}

void BgraToRgba16(const uint8_t* from, uint16_t* to, int pixels)
{
    for (int x = 0; x < pixels; ++x) {
        for (int channel = 0; channel < 3; ++channel)
            to[4 * x + 2 - channel] = uint16_t(from[4 * x + channel] * 257);
        to[4 * x + 3] = uint16_t(from[4 * x + 3] * 257);
    }
}

void BgrToRgba16(const uint8_t* from, uint16_t* to, int pixels)
{
    for (int x = 0; x < pixels; ++x) {
        for (int channel = 0; channel < 3; ++channel)
            to[4 * x + 2 - channel] = uint16_t(from[3 * x + channel] * 257);
        to[4 * x + 3] = 0xFFFF;
    }
}

void Gray16ToRgba16(const uint16_t* from, uint16_t* to, int pixels)
{
    for (int x = 0; x < pixels; ++x) {
        to[4 * x] = to[4 * x + 1] = to[4 * x + 2] = from[x];
        to[4 * x + 3] = 0xFFFF;
    }
}

} // namespace orv
