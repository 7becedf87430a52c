// Pictures in words, for status bars, lists and print layouts.
#pragma once

#include <QString>

#include <cstdint>

namespace orv {

// "JPG"; empty for a format that no decoder reads.
[[nodiscard]] QString FormatIdToText(uint32_t formatId);

struct ImageDescriptionParts {
    QString path; // empty: no name
    bool withFolder = false;
    uint32_t formatId = 0;
    int width = 0, height = 0;
    int colours = 0; // 1 to 8: two to 256 colours; 12 to 64: that many bits
    int pages = 1;
    bool parentheses = false;
    bool withFormat = false;
};

// "beach (3@640x480x24b joint photographic experts group)"
[[nodiscard]] QString BuildImageDescription(const ImageDescriptionParts& parts);

} // namespace orv
