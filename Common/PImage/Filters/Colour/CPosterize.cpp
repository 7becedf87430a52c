#include "Common/PImage/Filters/Colour/CPosterize.h"

#include "Common/PImage/Filters/Colour/ApplyCurve.h"

#include <array>
#include <cmath>

namespace orv {

namespace {

std::array<uint8_t, 256> PosterizeLevels(int count)
{
    count = std::clamp(count, 2, 255);
    const float step = 256.0F / float(count);
    const float scale = 256.0F / float(count - 1);

    std::array<uint8_t, 256> levels{};
    int steady = 0; // entries since the last new level
    for (size_t i = 1; i < 256; ++i) {
        const bool next = float(++steady) > step;
        levels[i] = next ? uint8_t(std::min(int(float(i) / step * scale), 255)) : levels[i - 1];
        if (next)
            steady = -1;
    }
    return levels;
}

} // namespace

CPosterize::CPosterize()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CPosterize::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto levels = PosterizeLevels(static_cast<const CPosterizeParams&>(params).m_numLevels);
    const auto curve = [&](double value) { return levels[size_t(std::lround(value * 255))] / 255.0; };
    return ApplyCurve(source, curve, params.ProgressFunction());
}

} // namespace orv
