// JpegMarkers: what the segments before the picture data tell, found without starting the JPEG library.
//
// Opening a photograph for its embedded preview then costs one read of 64 KB.
#pragma once

#include "Common/Codecs/CInput.h"

#include <vector>

namespace orv {

struct JpegMarkers {
    uint32_t width = 0, height = 0, bits = 0, components = 0;
    uint32_t dpiX = 0, dpiY = 0;
    uint32_t blobs = 0;           // bits 1 << orv_blob_kind: metadata in the header
    std::vector<uint8_t> exif;    // the TIFF structure
    uint64_t exifOffset = 0;      // where it lies in the file
    std::vector<uint8_t> profile; // ICC, its pieces joined
};

// False when no picture begins before the end of the file.
[[nodiscard]] bool ReadJpegMarkers(const CInput& input, uint64_t start, JpegMarkers& markers);

} // namespace orv
