#include "Common/PImage/Filters/Noise/CAddNoise.h"

#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

// `level` is a 255th of a full channel.
Rgb WithNoise(Rgb colour, const CAddNoiseParams& wanted, int level, CDice& dice)
{
    if (wanted.m_noiseImage) {
        const int grey = dice.Throw(256) * level;
        return {grey, grey, grey};
    }
    const Rgb aim = ToRgb(wanted.m_noiseSource, 255 * level);
    const int distance
        = (std::abs(aim.red - colour.red) + std::abs(aim.green - colour.green) + std::abs(aim.blue - colour.blue))
        / level;
    if (dice.Throw(1024) + (wanted.m_adjustArea ? 3 * distance : 0) > std::clamp(wanted.m_intensity, 1, 1000))
        return colour;

    const int reach = std::clamp(wanted.m_colorProximity, 1, 255);
    const auto moved = [&](int value, int lean) {
        value += (dice.Throw(2 * reach + 1) - reach) * level;
        return std::clamp(value + dice.Throw(lean) * level, 0, 255 * level);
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
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CAddNoise::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CAddNoiseParams&>(params);
    return MapPixels(*source, params, [&, level = MostOf(*source) / 255](int y) {
        return [&, level, dice = CDice(std::clamp(wanted.m_randomSeed, 1, 999), y)](
                   int, Rgb colour) mutable { return WithNoise(colour, wanted, level, dice); };
    });
}

} // namespace orv
