#include "Common/PImage/Effects/Detail/CD2DEffectLocalToneMap.h"

#include "Common/PImage/Effects/PlaneFilters.h"
#include "Common/PImage/Effects/TilePixels.h"

#include <cmath>

namespace orv {

namespace {

constexpr float EdgeVariance = 0.0025F;    // what varies more than this within the box is an edge
constexpr int64_t LargestCopy = 1'600'000; // pixels
constexpr float WidestInCopy = 16;

// One channel of the reduced copy on its way through the levels.
struct CD2DTransformHybridSmooth {
    CPlane mean, meanSquare; // of the pixels that one of the copy stands for: their texture isn't lost
    CPlane factor, offset;   // of all levels so far

    void Smooth(float boxRadius, bool isLast)
    {
        const QRect area = mean.Area();
        const auto box = [&](const CPlane& plane) { return BoxMean(plane, boxRadius, area); };
        const CPlane around = box(mean);
        const auto keptPart = [](float middle, float square) {
            const float variance = std::max(square - middle * middle, 0.0F);
            return variance / (variance + EdgeVariance);
        };
        const CPlane kept = Combined(area, keptPart, around, box(meanSquare));
        const CPlane a = box(kept),
                     b = box(Combined(
                         area, [](float k, float m) { return m * (1 - k); }, kept, around));

        const auto mapped = [](float value, float times, float plus) { return value * times + plus; };
        offset = factor.Area().isNull() ? b : Combined(area, mapped, offset, a, b);
        factor = factor.Area().isNull() ? a : Combined(area, std::multiplies(), factor, a);
        if (isLast)
            return;
        const auto mappedSquare = [](float square, float value, float times, float plus) {
            return square * times * times + (2 * value * times + plus) * plus;
        };
        meanSquare = Combined(area, mappedSquare, meanSquare, mean, a, b);
        mean = Combined(area, mapped, mean, a, b);
    }
};

} // namespace

float RadiusOfLevel(float widest, int level, int count)
{
    return widest * std::pow(2.5F, float(level + 1 - count));
}

Planes CD2DEffectLocalToneMap::Channels(const EffectTile& tile, const QRect& area) const
{
    if (m_isOnlyLuma)
        return {LumaOf(tile, area)};
    Planes channels;
    const auto straight = [](float value, float alpha) { return value / std::max(alpha, 1e-6F); };
    for (int plane = 0; plane < 3; ++plane)
        channels.push_back(Combined(area, straight, CPlane(tile, plane), CPlane(tile, 3)));
    return channels;
}

bool CD2DEffectLocalToneMap::Prepare(const Progress& progress)
{
    const int64_t pixels = int64_t(Image().width()) * Image().height();
    m_reduction = 1;
    while (m_reduction < 64
        && (pixels / m_reduction / m_reduction > LargestCopy || m_radius / float(m_reduction) > WidestInCopy))
        m_reduction *= 2;

    const auto moments = [this](const EffectTile& tile) {
        Planes planes;
        for (const CPlane& channel : Channels(tile, tile.area))
            planes.insert(planes.end(), {channel, Combined(tile.area, std::multiplies(), channel, channel)});
        return planes;
    };
    const auto reduce = [&] { return Reduce(m_reduction, m_isOnlyLuma ? 2 : 6, moments, progress); };
    m_factorsAndOffsets = Cached("tone map", {m_radius, float(m_levels), float(m_isOnlyLuma)}, [&] {
        return Cascade(Cached("moments", {float(m_reduction), float(m_isOnlyLuma)}, reduce), progress);
    });
    return !m_factorsAndOffsets.empty();
}

Planes CD2DEffectLocalToneMap::Cascade(const Planes& moments, const Progress& progress) const
{
    Planes result;
    for (size_t i = 0; i < moments.size(); i += 2) {
        CD2DTransformHybridSmooth channel{.mean = moments[i], .meanSquare = moments[i + 1]};
        for (int level = 0; level < m_levels; ++level) {
            if (progress && !progress(0, 1))
                return {};
            // A pixel of the copy is a box of its own already.
            const float side = std::max(RadiusOfLevel(m_radius, level, m_levels), 1.0F) + 1;
            channel.Smooth(std::max(side / float(m_reduction) - 1, 0.0F) / 2, level + 1 == m_levels);
        }
        result.insert(result.end(), {channel.factor, channel.offset});
    }
    return result;
}

void CD2DEffectLocalToneMap::RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const
{
    const QRect& area = output.area;
    const auto enlarged = [&](size_t i) {
        return Enlarged(m_factorsAndOffsets[i], m_reduction, InPicture(area)).Translated(Image().topLeft());
    };
    if (m_isOnlyLuma) {
        const auto grey = [](TileColour colour, TileColour /*same*/, float times, float plus) {
            return TileColour{}.Plus(colour.Brightness() * times + plus);
        };
        return MixTiles(output, inputs[0], inputs[0], grey, enlarged(0), enlarged(1));
    }
    const auto mapped = [](TileColour colour, TileColour /*same*/, float timesRed, float plusRed, float timesGreen,
                            float plusGreen, float timesBlue, float plusBlue) {
        return TileColour{
            colour.red * timesRed + plusRed, colour.green * timesGreen + plusGreen, colour.blue * timesBlue + plusBlue};
    };
    MixTiles(output, inputs[0], inputs[0], mapped, enlarged(0), enlarged(1), enlarged(2), enlarged(3), enlarged(4),
        enlarged(5));
}

} // namespace orv
