#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct AVFormatContext;

namespace orv {

// What a film or sound tells about itself, as the program's media values: lines "61441=0:01:30". A sound without a
// cover has no video stream: -1.
[[nodiscard]] std::string DescribeFilm(AVFormatContext& film, int videoStream);

// When, where and with what it was taken, as an EXIF block: so films stand among the pictures of the same day. Empty
// when the file tells nothing.
[[nodiscard]] std::vector<uint8_t> MakeFilmExif(AVFormatContext& film);

} // namespace orv
