// What a DNG file prescribes for the demosaiced picture.
#pragma once

#include "Common/MetadataBlocks/MetadataBlocks.h"

#include <array>
#include <optional>

namespace orv {

struct WarpRectilinear {
    std::vector<std::array<double, 6>> planes; // one to three; four radial and two tangential terms
    std::array<double, 2> centre{};

    bool operator==(const WarpRectilinear&) const = default;
};

constexpr uint16_t OpcodeList3Tag = 51022;

[[nodiscard]] std::optional<WarpRectilinear> ReadDngWarp(const ByteSource& file);
[[nodiscard]] std::vector<uint8_t> MakeOpcodeList(const WarpRectilinear& warp);

} // namespace orv
