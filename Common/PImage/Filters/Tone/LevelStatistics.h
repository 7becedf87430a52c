// LevelStatistics: which values the pixels have, by how bright and how dark it gets around them.
#pragma once

#include <array>
#include <cstdint>

namespace orv {

using LevelCounts = std::array<uint32_t, 256>;

struct LevelStatistics {
    using Table = std::array<LevelCounts, 256>; // [level of the surroundings][value of the pixel]

    Table white{}, black{};
    LevelCounts luminance{};

    bool operator==(const LevelStatistics&) const = default;
};

} // namespace orv
