// Device-independent bitmaps, as they lie in BMP and ICO files.
#pragma once

#include "Common/Codecs/CInput.h"

#include <array>
#include <cstdint>
#include <vector>

namespace orv {

struct Bitmap {
    uint32_t width = 0, height = 0, bits = 0;
    uint32_t dpiX = 0, dpiY = 0; // 0: the file doesn't tell
    bool topDown = false;
    enum Compression : uint32_t { None = 0, Rle8 = 1, Rle4 = 2, Masks = 3, AlphaMasks = 6 } compression = None;
    std::array<uint32_t, 4> masks{};     // blue, green, red, alpha
    std::array<uint32_t, 256> colours{}; // 0x00RRGGBB
    uint64_t pixelsAt = 0;               // right behind header and colours; BMP files tell another place

    [[nodiscard]] uint64_t Stride() const { return (uint64_t(width) * bits + 31) / 32 * 4; }
    [[nodiscard]] bool HasAlpha() const { return masks[3] != 0; }
    [[nodiscard]] bool IsRunLength() const { return compression == Rle8 || compression == Rle4; }

    // One row as it lies in the file; to BGRA with alpha, else to BGR.
    void ConvertRow(const uint8_t* from, uint8_t* to) const;

    // Run-length data: one byte a pixel, the bottom row first. Shorter data leave the rest 0.
    [[nodiscard]] std::vector<uint8_t> Unpack(const std::vector<uint8_t>& data, bool& whole) const;
};

// An orv_result. Sizes aren't checked yet.
int ReadBitmapHeader(const CInput& input, uint64_t at, Bitmap& bitmap);

} // namespace orv
