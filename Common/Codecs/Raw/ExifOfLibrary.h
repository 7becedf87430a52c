// For camera files whose metadata only the RAW library can read.
#pragma once

#include "Common/Codecs/CInput.h"
#include "Common/MetadataBlocks/MetadataBlocks.h"

#include <libraw/libraw.h>

namespace orv {

// Camera, lens, time and exposure, as an EXIF block.
[[nodiscard]] MetaBlock ExifOfLibrary(const libraw_data_t& file, const CInput& input, uint32_t orientation);

} // namespace orv
