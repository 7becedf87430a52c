// Rows of pixels from one format into another: the innermost loops of decoding and of buffer conversions.
//
// The functions know pointers and counts only. Nothing overlaps unless a function says so.
#pragma once

#include "Common/PImage/CDIB.h"

#include <array>
#include <cstdint>

namespace orv {

// The colours that the indexes 0 to 255 stand for.
using Palette = std::array<ColorQuad, 256>;

void UnpackIndexes(const uint8_t* from, uint8_t* to, int pixels, int bits); // of 1 or 4 bits to bytes
void PackIndexes(const uint8_t* from, uint8_t* to, int pixels, int bits);   // and back

void IndexesToBgr(const uint8_t* from, uint8_t* to, int pixels, const Palette& palette);
void IndexesToGray(const uint8_t* from, uint8_t* to, int pixels, const Palette& palette);
void Rgb555ToBgr(const uint8_t* from, uint8_t* to, int pixels);
void BgrToGray(const uint8_t* from, uint8_t* to, int pixels); // by brightness
void BgrToGray16(const uint8_t* from, uint16_t* to, int pixels);
void Gray16ToGray(const uint16_t* from, uint8_t* to, int pixels);

void BgraToBgr(const uint8_t* from, uint8_t* to, int pixels); // drops the alpha
void BgraOverWhite(const uint8_t* from, uint8_t* to, int pixels);
void BgrToBgra(const uint8_t* from, uint8_t* to, int pixels); // opaque

void Rgba16ToBgr(const uint16_t* from, uint8_t* to, int pixels); // drops the alpha
void Rgba16ToBgra(const uint16_t* from, uint8_t* to, int pixels);
void Rgba16ToGray16(const uint16_t* from, uint16_t* to, int pixels); // by brightness
void Rgba16OverWhite(const uint16_t* from, uint16_t* to, int pixels);
void BgraToRgba16(const uint8_t* from, uint16_t* to, int pixels);
void BgrToRgba16(const uint8_t* from, uint16_t* to, int pixels);
void Gray16ToRgba16(const uint16_t* from, uint16_t* to, int pixels);

} // namespace orv
