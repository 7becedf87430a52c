// From a sensor's mosaic, which has one colour in each pixel, to what developing starts from (DevelopFlagDemosaiced).
// Results are empty when stopped and without memory.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/Threads/Parallel.h"

#include <array>

namespace orv {

struct Mosaic {
    static constexpr int s_period = 6;

    CDIBPtr values;                                                // grey, 16 bits; no side shorter than the period
    std::array<std::array<uint8_t, s_period>, s_period> pattern{}; // from the top left: 0 red, 1 green, 2 blue

    [[nodiscard]] bool IsBayer() const;
    [[nodiscard]] int GetCellSize() const { return IsBayer() ? 2 : 3; } // such a square has all colours
    [[nodiscard]] const uint16_t* Row(int fromTop) const;
};

// Of Bayer patterns. The latter two refine green, and smooth colours by the median of 3 by 3 and 5 by 5 pixels.
enum class DemosaicQuality { Fast, Refined, Smoothed };

// `balance`: the multipliers that make grey things grey; edges are found better with them. The result is without them.
[[nodiscard]] CDIBPtr Demosaic(const Mosaic& mosaic, const std::array<double, 4>& balance,
    DemosaicQuality quality = DemosaicQuality::Refined, const Progress& progress = {});

// Smaller, and much faster: each pixel has the means of a square with this many cells on a side.
[[nodiscard]] CDIBPtr AverageMosaic(const Mosaic& mosaic, int cells);

} // namespace orv
