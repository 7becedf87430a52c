#include "Common/Codecs/Samples.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace orv {

namespace {

constexpr uint64_t MaxBytes = 4ULL << 30; // sizes come from the file
constexpr uint32_t Band = 64;             // columns at a time: their rows stay in the cache

void CopyBits(const uint8_t* from, size_t fromBit, uint8_t* to, size_t toBit, uint32_t count)
{
    for (; count > 0; --count, ++fromBit, ++toBit)
        to[toBit / 8] |= uint8_t((from[fromBit / 8] >> (7 - fromBit % 8) & 1) << (7 - toBit % 8));
}

} // namespace

Samples::Samples(uint32_t width, uint32_t height, uint32_t bitsPerPixel)
    : width(width)
    , height(height)
    , bitsPerPixel(bitsPerPixel)
    , stride((size_t(width) * bitsPerPixel + 7) / 8)
{
    if (height == 0 || stride == 0 || stride > MaxBytes / height)
        throw std::bad_alloc();
    bytes.resize(stride * height);
}

Samples Samples::Turned(Turning turning) const
{
    using enum Turning;
    const bool swaps = SwapsSides(turning);
    const bool fromRight = turning == Mirror || turning == Around || turning == Transverse || turning == Left;
    const bool fromBottom = turning == Flip || turning == Around || turning == Transverse || turning == Right;
    Samples turned(swaps ? height : width, swaps ? width : height, bitsPerPixel);
    const size_t size = bitsPerPixel / 8;
    for (uint32_t left = 0; left < turned.width; left += Band)
        for (uint32_t y = 0; y < turned.height; ++y)
            for (uint32_t x = left; x < std::min(left + Band, turned.width); ++x) {
                const size_t column = fromRight ? width - 1 - (swaps ? y : x) : (swaps ? y : x);
                const uint8_t* row = Row(fromBottom ? height - 1 - (swaps ? x : y) : (swaps ? x : y));
                if (bitsPerPixel % 8 == 0)
                    std::memcpy(turned.Row(y) + x * size, row + column * size, size);
                else
                    CopyBits(row, column * bitsPerPixel, turned.Row(y), size_t(x) * bitsPerPixel, bitsPerPixel);
            }
    return turned;
}

} // namespace orv
