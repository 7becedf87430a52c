// What an encoder gets of a page: pixels in a format that it takes, and metadata that tells the truth about them.
#pragma once

#include "Common/RImage/ImageSaver.h"

namespace orv {

struct PageForEncoder {
    PageForEncoder(const PageToSave& page, const std::vector<int>& takenFormats);

    CDIBPtr pixels; // empty: out of memory
    orv_page record{};
};

// Blocks for a file of this format. What has no place of its own there goes into one that it has.
[[nodiscard]] std::vector<MetaBlock> BlocksForEncoder(
    const PageToSave& page, const PlugInFormat& format, const std::vector<int>& takenFormats);

} // namespace orv
