#include "Common/PImage/Colour/YCbCr.h"

#include "Common/PImage/Colour/Rgb.h"

#include <algorithm>

namespace orv {

namespace {

// The factors have so many bits after the point.
constexpr int Shift = 14, Half = 1 << (Shift - 1);

template<typename Sample>
constexpr int Neutral = 1 << (8 * sizeof(Sample) - 1);

} // namespace

template<typename Sample>
void RgbRowToYCbCr(const Sample* pixels, Sample* luma, Sample* cb, Sample* cr, int count, int step)
{
    constexpr int offset = (Neutral<Sample> << Shift) + Half - 1;
    for (int x = 0; x < count; ++x, pixels += step) {
        const auto [red, green, blue] = LoadRgb(pixels);
        luma[x] = Sample((4899 * red + 9617 * green + 1868 * blue + Half) >> Shift);
        cb[x] = Sample((8192 * blue - 5427 * green - 2765 * red + offset) >> Shift);
        cr[x] = Sample((8192 * red - 6860 * green - 1332 * blue + offset) >> Shift);
    }
}

template<typename Sample>
void YCbCrRowToRgb(const Sample* luma, const Sample* cb, const Sample* cr, Sample* pixels, int count, int step)
{
    for (int x = 0; x < count; ++x, pixels += step) {
        const int blue = cb[x] - Neutral<Sample>, red = cr[x] - Neutral<Sample>;
        const auto plus = [&](int difference) {
            return std::clamp(luma[x] + ((difference + Half) >> Shift), 0, 2 * Neutral<Sample> - 1);
        };
        StoreRgb({plus(22970 * red), plus(-5638 * blue - 11700 * red), plus(29032 * blue)}, pixels);
    }
}

template void RgbRowToYCbCr(const uint8_t*, uint8_t*, uint8_t*, uint8_t*, int, int);
template void RgbRowToYCbCr(const uint16_t*, uint16_t*, uint16_t*, uint16_t*, int, int);
template void YCbCrRowToRgb(const uint8_t*, const uint8_t*, const uint8_t*, uint8_t*, int, int);
template void YCbCrRowToRgb(const uint16_t*, const uint16_t*, const uint16_t*, uint16_t*, int, int);

void CmykRowToRgb(const uint8_t* inks, uint8_t* bgr, int count, CmykLayout layout)
{
    for (int x = 0; x < count; ++x, bgr += 3) {
        const auto ink = [&](int number) {
            return inks[layout.isPlanar ? number * count + x : 4 * x + number] ^ (layout.isInverted ? 255 : 0);
        };
        const auto left = [&, paper = 255 - ink(3)](int number) { return paper - paper * ink(number) / 255; };
        StoreRgb({left(0), left(1), left(2)}, bgr);
    }
}

} // namespace orv
