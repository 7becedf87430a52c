#include "Common/RImage/View/ViewTones.h"

#include <cmath>

namespace orv {

namespace {

constexpr int Green = 1, Red = 2;

void MarkLostDetail(uint8_t* pixel, const ExposureLimits& limits)
{
    const auto count = [pixel](auto isLost) { return isLost(pixel[0]) + isLost(pixel[1]) + isLost(pixel[2]); };
    const int high = limits.warnsOfHighlights ? count([&](int level) { return level >= limits.highlights; }) : 0;
    const int low = limits.warnsOfShadows ? count([&](int level) { return level <= limits.shadows; }) : 0;
    const int lost = high > 0 ? high : low;
    const int marked = high > 0 ? Red : Green;
    for (int channel = 0; channel < 3 && lost > 0; ++channel)
        pixel[channel] = uint8_t((pixel[channel] * (3 - lost) + (channel == marked ? 255 * lost : 0)) / 3);
}

} // namespace

void ViewTones::SetGamma(double gamma)
{
    m_hasGamma = gamma > 0 && gamma != 1;
    for (size_t level = 0; level < m_gamma.size() && m_hasGamma; ++level)
        m_gamma[level] = uint8_t(std::lround(255 * std::pow(double(level) / 255, 1 / gamma)));
}

void ViewTones::Apply(uint8_t* pixels, int count) const
{
    for (int x = 0; x < count && !IsNeutral(); ++x, pixels += 4) {
        if (m_warns)
            MarkLostDetail(pixels, m_limits);
        for (int channel = 0; channel < 3 && m_hasGamma; ++channel)
            pixels[channel] = m_gamma[pixels[channel]];
    }
}

} // namespace orv
