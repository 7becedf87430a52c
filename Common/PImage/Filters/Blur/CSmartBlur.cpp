#include "Common/PImage/Filters/Blur/CSmartBlur.h"

#include "Common/PImage/Geometry.h"
#include "Common/PImage/Private/FilterTools.h"

#include <bit>

namespace orv {

namespace {

using Extremes = uint16_t __attribute__((ext_vector_type(8))); // red, green, blue, and their opposites: the largest
using Triple = double __attribute__((ext_vector_type(4)));

// Smooths one row. How far a pixel's likes reach is found by halving, and their weighted sum from three running sums,
// so the radius costs next to nothing.
class CRowSmoother {
public:
    CRowSmoother(int width, int reach)
        : m_width(width)
        , m_reach(reach)
        , m_levels(int(std::bit_width(unsigned(std::min(reach, width)))))
        , m_extremes(size_t(m_levels) * size_t(width))
        , m_sums(size_t(width) + 1)
    {
    }

    template<typename Sample>
    void Smooth(const Sample* from, Sample* to, int channels, int threshold)
    {
        for (int x = 0; x < m_width; ++x) {
            const Sample* pixel = from + x * channels;
            ExtremesFrom(0, x) = Extremes{
                pixel[0], pixel[1], pixel[2], 0, uint16_t(~pixel[0]), uint16_t(~pixel[1]), uint16_t(~pixel[2]), 0};
            const Triple colour{double(pixel[0]), double(pixel[1]), double(pixel[2]), 1};
            const Sums& before = m_sums.data()[x];
            m_sums.data()[x + 1]
                = {before.plain + colour, before.byPlace + colour * x, before.bySquare + colour * (double(x) * x)};
        }
        for (int level = 1; level < m_levels; ++level)
            for (int x = 0; x + (1 << level) <= m_width; ++x)
                ExtremesFrom(level, x) = __builtin_elementwise_max(
                    ExtremesFrom(level - 1, x), ExtremesFrom(level - 1, x + (1 << (level - 1))));

        for (int x = 0; x < m_width; ++x) {
            const Extremes limit
                = __builtin_elementwise_add_sat(ExtremesFrom(0, x), Extremes(uint16_t(std::min(threshold - 1, 65535))));
            const auto isAlike = [&](int level, int start) {
                return __builtin_reduce_or(__builtin_elementwise_sub_sat(ExtremesFrom(level, start), limit)) == 0;
            };
            const int lowest = std::max(x - m_reach, 0), highest = std::min(x + m_reach + 1, m_width);
            int first = x, end = x + 1;
            for (int level = m_levels - 1; level >= 0; --level) {
                const int run = 1 << level;
                first -= run * (int(first - run >= lowest) & int(isAlike(level, std::max(first - run, 0))));
                end += run * (int(end + run <= highest) & int(isAlike(level, std::min(end, m_width - 1))));
            }
            Triple sum = 0;
            AddWeighted(sum, first, x + 1, x - m_reach - 1);
            AddWeighted(sum, x, end, x + m_reach + 1);
            const Triple mean = sum * (1 / sum.w) + 0.5;
            for (int channel = 0; channel < channels; ++channel)
                to[x * channels + channel] = channel < 3 ? Sample(mean[channel]) : from[x * channels + 3];
        }
    }

private:
    struct Sums {
        Triple plain, byPlace, bySquare;
    };

    Extremes& ExtremesFrom(int level, int x) { return m_extremes.data()[level * m_width + x]; } // of 2 ^ level pixels

    // Each weighs the square of its distance from `zero`.
    void AddWeighted(Triple& sum, int first, int end, double zero) const
    {
        const Sums &a = m_sums.data()[first], &b = m_sums.data()[end];
        sum += (b.bySquare - a.bySquare) - (b.byPlace - a.byPlace) * (2 * zero) + (b.plain - a.plain) * (zero * zero);
    }

    int m_width, m_reach, m_levels;
    std::vector<Extremes> m_extremes;
    std::vector<Sums> m_sums;
};

CDIBPtr SmoothRows(const CDIBPtr& source, int reach, int threshold, const Progress& progress)
{
    const CDIBPtr result = source ? NewLike(source, source->GetSize()) : source;
    const auto rows = [&](int first, int end) {
        CRowSmoother smoother(source->GetWidth(), reach);
        for (int y = first; y < end; ++y)
            WithSamples(*source, [&]<typename Sample>(Sample) {
                smoother.Smooth(
                    RowOf<Sample>(*source, y), RowOf<Sample>(*result, y), source->GetChannelCount(), threshold);
            });
    };
    return result && ParallelRows(source->GetHeight(), 16, rows, progress) ? result : CDIBPtr();
}

} // namespace

CSmartBlur::CSmartBlur()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CSmartBlur::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CSmartBlurParams>(params);
    const int reach = std::max(int(wanted.m_radius * 0.0004 * source->GetDiagonal()), 1),
              threshold = int(wanted.m_threshold * 0.75) * (MostOf(*source) / 255);
    if (threshold == 0 || source->GetBitCount() < 24)
        return CDIBFactory::GetInstance()->Clone(source);
    const CDIBPtr turned = IP_Rotate90(SmoothRows(source, reach, threshold, PartOf(params, 0, 0.5)), 90);
    return IP_Rotate90(SmoothRows(turned, reach, threshold, PartOf(params, 0.5, 1)), 270);
}

} // namespace orv
