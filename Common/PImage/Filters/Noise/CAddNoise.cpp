#include "Common/PImage/Filters/Noise/CAddNoise.h"

#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Private/FilterRows.h"

namespace orv {

namespace {

Rgb WithNoise(Rgb colour, const CAddNoiseParams& wanted, CDice& dice)
{
    if (wanted.m_noiseImage) {
        const int grey = dice.Throw(256);
        return {grey, grey, grey};
    }
    const ColorQuad aim = wanted.m_noiseSource;
    const int distance
        = std::abs(aim.red - colour.red) + std::abs(aim.green - colour.green) + std::abs(aim.blue - colour.blue);
    if (dice.Throw(1024) + (wanted.m_adjustArea ? 3 * distance : 0) > std::clamp(wanted.m_intensity, 1, 1000))
        return colour;

    const int reach = std::clamp(wanted.m_colorProximity, 1, 255);
    const auto moved = [&](int value, int lean) {
        value += dice.Throw(2 * reach + 1) - reach;
        return std::clamp(value + dice.Throw(lean), 0, 255);
    };
    if (wanted.m_monochrome) {
        const int grey = moved(colour.red, 0);
        return {grey, grey, grey};
    }
    const ColorQuad lean = wanted.m_adjustColor ? wanted.m_noiseColorAdjust : ColorQuad();
    return {moved(colour.red, lean.red), moved(colour.green, lean.green), moved(colour.blue, lean.blue)};
}

} // namespace

CAddNoise::CAddNoise()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CAddNoise::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CAddNoiseParams&>(params);
    if (source->GetPixelFormat() != FormatBGR24)
        return {};
    return MakeRows(*source, params, [&](int y, uint8_t* to) {
        CDice dice(std::clamp(wanted.m_randomSeed, 1, 999), y);
        const uint8_t* from = source->GetScanLine(y);
        for (int x = 0; x < source->GetWidth(); ++x)
            StoreRgb(WithNoise(LoadRgb(from + 3 * x), wanted, dice), to + 3 * x);
    });
}

} // namespace orv
