#include "Common/PImage/Filters/Tone/CLevelClipping.h"

#include <algorithm>
#include <cmath>

namespace orv {

LightCurve ScaleCurve(LightCurve curve, double scale, double limit)
{
    for (double& factor : curve)
        factor = std::clamp((factor - 1) * scale + 1, 1.0, limit >= 1 ? limit : HUGE_VAL);
    return curve;
}

CLevelClipping::CLevelClipping(const LevelStatistics::Table& table, LightSide side)
    : m_side(side)
    , m_volumes(256)
{
    for (size_t level = 0; level < 256; ++level) {
        for (size_t i = 0; i < 256; ++i) {
            m_totals[level] += table[level][side == LightSide::Brightening ? 255 - i : i];
            m_volumes[level][i + 1] = m_volumes[level][i] + m_totals[level];
        }
        m_pixels += m_totals[level];
    }
}

uint64_t CLevelClipping::Count(const LightCurve& curve, double scale, bool isPerceptual) const
{
    uint64_t volume = 0;
    for (size_t level = 0; level < 256; ++level) {
        if (m_totals[level] == 0)
            continue;
        const double factor = std::max(1.0, (curve[level] - 1) * scale + 1);
        const double clipped = m_side == LightSide::Darkening ? std::trunc(255 - 255.5 / factor) + 1
            : isPerceptual                                    ? 256
                - std::floor(
                    255 * std::cbrt(std::log1p(54.00430622663161 / (factor * factor * factor)) / std::log(50)) + 0.5)
                           : 256 - std::ceil(257.5 / factor);
        volume += m_volumes[level][size_t(std::clamp(clipped, 0.0, 256.0))];
    }
    return volume;
}

double CLevelClipping::FindScale(const LightCurve& curve, double fraction, bool isPerceptual) const
{
    const auto aim = uint64_t(std::max(1.0, double(m_pixels) * fraction + 0.5));
    const double tolerance = 1 / (255 * std::max(std::ranges::max(curve), 1e-9));
    double scale = 1, low = -1, high = -1;
    for (int round = 0; round < 20 && (low < 0 || high < 0 || high - low >= tolerance); ++round) {
        const uint64_t volume = Count(curve, scale, isPerceptual);
        if (volume == aim)
            break;
        (volume < aim ? low : high) = scale;
        scale = high < 0 ? scale * 1.5 : (std::max(low, 0.0) + high) / 2;
    }
    return scale;
}

LightCurve CLevelClipping::AutomaticCurve(bool isPerceptual) const
{
    LightCurve curve{};
    for (size_t level = 0; level < 256; ++level) {
        const auto spare = m_totals[level] - uint64_t(m_totals[level] * 0.999 + 0.5);
        size_t free = 0; // values at the end that hold no more than these
        while (free < 255 && m_volumes[level][free + 1] - m_volumes[level][free] <= spare)
            ++free;
        const double value = 255 - double(free);
        if (m_totals[level] > 0 && m_side == LightSide::Darkening)
            curve[level] = 256 / (value + 0.5);
        else if (m_totals[level] > 0 && value > 0)
            curve[level] = isPerceptual ? std::cbrt(49.13695076095712 / (std::pow(50, std::pow(value / 255, 3)) - 1))
                                        : 255.5 / value;
    }
    return curve;
}

} // namespace orv
