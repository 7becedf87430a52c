// CLevelClipping: how far one curve of the tone equalizer can go before it burns out, or drowns, too many pixels.
#pragma once

#include "Common/PImage/Filters/Tone/LevelStatistics.h"

#include <span>
#include <vector>

namespace orv {

// A factor of at least 1 for each level of the surroundings.
using LightCurve = std::array<double, 256>;

enum class LightSide { Brightening, Darkening };

// Its distance from 1, so many times; never below 1, and not above a limit that is 1 or more.
[[nodiscard]] LightCurve ScaleCurve(LightCurve curve, double scale, double limit = 0);

class CLevelClipping {
public:
    CLevelClipping(const LevelStatistics::Table& table, LightSide side);

    [[nodiscard]] uint64_t GetPixelCount() const { return m_pixels; }
    [[nodiscard]] const LevelCounts& GetRowTotals() const { return m_totals; }

    // Pixels times the levels by which they go too far. `isPerceptual` as the filter's m_perceptualGain.
    [[nodiscard]] uint64_t Count(const LightCurve& curve, double scale, bool isPerceptual) const;
    // The scale at which that is this fraction of all pixels.
    [[nodiscard]] double FindScale(const LightCurve& curve, double fraction, bool isPerceptual) const;
    // For each level the factor that clips a thousandth of its pixels; 0 where there are none.
    [[nodiscard]] LightCurve AutomaticCurve(bool isPerceptual) const;

private:
    LightSide m_side;
    uint64_t m_pixels = 0;
    LevelCounts m_totals{};
    std::vector<std::array<uint64_t, 257>> m_volumes; // by level, when so many values at the end are clipped
};

} // namespace orv
