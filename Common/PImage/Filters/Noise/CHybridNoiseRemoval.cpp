#include "Common/PImage/Filters/Noise/CHybridNoiseRemoval.h"

#include "Common/PImage/Colour/YCbCr.h"
#include "Common/PImage/Private/FilterRows.h"
#include "Common/PImage/Private/Medians.h"

#include <array>
#include <ranges>

namespace orv {

namespace {

struct Scale {
    int radius, threshold;
};

// The widest first: it smooths most, and so must differ least from the pixel.
std::array<Scale, 4> MakeScales(int radius, double threshold, int unit)
{
    const int levels = int(std::clamp(threshold * 100 + 0.5, 0.0, 1000.0)) * unit;
    return {{{radius / 2, levels / 3}, {radius / 5, levels / 2}, {radius / 9, levels * 2}, {1, levels * 10}}};
}

template<typename Sample>
Sample MultistageMedian(const Sample* at, ptrdiff_t width, int radius)
{
    const int half = (radius + 1) / 2;
    const auto along = [&](ptrdiff_t step) {
        const Sample a = at[-radius * step], b = at[-half * step], c = at[half * step], d = at[radius * step];
        return Median5(a, b, *at, c, d);
    };
    return Median3(Median3(along(width), *at, along(width + 1)), *at, Median3(along(1), *at, along(width - 1)));
}

// The scales go backwards over the row, so the first that fits has the last word and the loop has no branches.
template<typename Sample>
void SmoothRow(const Sample* plane, QSize size, int y, const std::array<Scale, 4>& scales, Sample* __restrict to)
{
    const int width = size.width();
    const Sample* row = plane + ptrdiff_t(y) * width;
    std::copy_n(row, width, to);
    for (const auto [radius, threshold] : scales | std::views::reverse) {
        if (radius <= 0 || y < radius || y >= size.height() - radius)
            continue;
        for (int x = radius; x < width - radius; ++x) {
            const Sample median = MultistageMedian(row + x, width, radius);
            const int change = std::abs(median - row[x]);
            to[x] = change > 0 && change < threshold ? median : to[x];
        }
    }
}

template<typename Sample>
CDIBPtr RemoveNoise(const CDIB& source, const CHybridNoiseRemovalParams& wanted)
{
    const int width = source.GetWidth(), step = source.GetChannelCount();
    const size_t area = size_t(width) * size_t(source.GetHeight());
    const auto planes = std::make_unique_for_overwrite<Sample[]>(3 * area);
    ForEachRow(source, [&](int y) {
        Sample* luma = planes.get() + ptrdiff_t(y) * width;
        RgbRowToYCbCr(RowOf<Sample>(source, y), luma, luma + area, luma + 2 * area, width, step);
    });

    const int unit = sizeof(Sample) == 1 ? 1 : 256;
    const auto luma = MakeScales(wanted.m_maxRadius, wanted.m_lumaThreshold, unit);
    const auto chroma = MakeScales(wanted.m_maxRadius, wanted.m_chromaThreshold, unit);
    return MakeRows(source, wanted, [&](int y, uint8_t* to) {
        std::vector<Sample> rows(3 * size_t(width));
        const auto row = [&](size_t plane) { return &rows[plane * size_t(width)]; };
        for (size_t plane = 0; plane < 3; ++plane)
            SmoothRow(planes.get() + plane * area, source.GetSize(), y, plane == 0 ? luma : chroma, row(plane));
        YCbCrRowToRgb(row(0), row(1), row(2), reinterpret_cast<Sample*>(to), width, step);
    });
}

} // namespace

CHybridNoiseRemoval::CHybridNoiseRemoval()
    : CImageFilter({FormatBGR24, FormatRGBA64})
{
}

CDIBPtr CHybridNoiseRemoval::Run(const CDIBPtr& source, const CFilterParams& params)
{
    if (source->GetBitCount() < 24)
        return {};
    const auto& wanted = static_cast<const CHybridNoiseRemovalParams&>(params);
    return WithSamples(*source, [&]<typename Sample>(Sample) { return RemoveNoise<Sample>(*source, wanted); });
}

} // namespace orv
