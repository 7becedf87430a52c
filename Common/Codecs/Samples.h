// Samples: the pixels of a picture as its file stores them, of any depth and meaning. They are turned, never converted.
#pragma once

#include "Common/Codecs/orv_plugin.h"

#include <vector>

namespace orv {

// The codes of `transform`.
enum class Turning { None, Mirror, Flip, Transpose, Transverse, Right, Around, Left };
[[nodiscard]] constexpr bool SwapsSides(Turning turning)
{
    return turning >= Turning::Transpose && turning != Turning::Around;
}

struct Samples {
    // Rows from the top, each filled up to a whole byte; the first pixel has the highest bits. Throws bad_alloc.
    Samples(uint32_t width, uint32_t height, uint32_t bitsPerPixel);

    [[nodiscard]] uint8_t* Row(uint32_t y) { return &bytes[y * stride]; }
    [[nodiscard]] const uint8_t* Row(uint32_t y) const { return &bytes[y * stride]; }
    [[nodiscard]] Samples Turned(Turning turning) const;

    uint32_t width, height, bitsPerPixel;
    size_t stride;
    std::vector<uint8_t> bytes;
};

// False: stop.
inline bool GoesOn(const orv_progress& progress, uint32_t done, uint32_t total)
{
    return !progress.step || progress.step(progress.ctx, done, total);
}

} // namespace orv
