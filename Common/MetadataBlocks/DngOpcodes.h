// What a DNG file prescribes for the demosaiced picture.
#pragma once

#include "Common/MetadataBlocks/MetadataBlocks.h"

#include <array>
#include <optional>
#include <vector>

namespace orv {

struct WarpRectilinear {
    std::vector<std::array<double, 6>> planes; // one to three; four radial and two tangential terms
    std::array<double, 2> centre{};

    bool operator==(const WarpRectilinear&) const = default;
};

constexpr uint16_t OpcodeList2Tag = 51009, OpcodeList3Tag = 51022;

// Phones take the shading of their lenses out of the sensor's values so, mostly with a map for each of its four
// colours.
struct GainMap {
    uint32_t top = 0, left = 0, bottom = 0, right = 0;                       // the pixels that it is for
    uint32_t rowPitch = 1, columnPitch = 1;                                  // of them every so many
    uint32_t rows = 1, columns = 1;                                          // of gains
    double rowSpacing = 1, columnSpacing = 1, firstRow = 0, firstColumn = 0; // in parts of the picture
    std::vector<float> gains;

    // Along one of the picture's rows; false for a row that it isn't for. `into` has the picture's width.
    [[nodiscard]] bool MultiplyRow(uint32_t row, uint32_t width, uint32_t height, std::vector<float>& into) const;
};
[[nodiscard]] std::vector<GainMap> ReadDngGainMaps(const ByteSource& file);

[[nodiscard]] std::optional<WarpRectilinear> ReadDngWarp(const ByteSource& file);
[[nodiscard]] std::vector<uint8_t> MakeOpcodeList(const WarpRectilinear& warp);

} // namespace orv
