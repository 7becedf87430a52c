// Makes large JPEG files on all cores.
//
// A picture is cut into stripes that threads encode side by side. Restart marks between them, which every program
// knows, join them to one ordinary file with the same pixels as if it had been written in one go.
#pragma once

#include "Common/Codecs/Jpeg/CJpegWriter.h"

namespace orv {

struct JpegSettings {
    int quality, sampling; // sampling: 0 4:4:4, 1 4:2:2, 2 4:2:0
    bool smaller;          // codes that suit the picture instead of the usual ones
};

// Prepares the library for `height` rows of the page.
void ApplySettings(jpeg_compress_struct& info, const orv_page& page, uint32_t height, const JpegSettings& settings);

// Up to `count` rows of the page, from `first` on, as far as the library still takes some.
void WriteRows(jpeg_compress_struct& info, const orv_page& page, uint32_t first, uint32_t count);

[[nodiscard]] bool IsWorthStripes(const orv_page& page);
int WriteInStripes(
    const orv_page& page, const JpegSettings& settings, const orv_output& output, const orv_progress& progress);

} // namespace orv
