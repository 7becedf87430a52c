#include "Common/PImage/Filters/Noise/CWavelet.h"

#include "Common/Base/LargeMemory.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

class CPlane {
public:
    explicit CPlane(QSize size)
        : m_size(size)
        , m_values(static_cast<float*>(AllocateLarge(size_t(size.width()) * size_t(size.height()) * sizeof(float))))
    {
        if (!m_values)
            throw std::bad_alloc();
    }
    [[nodiscard]] float* Row(int y) const
    {
        return m_values.get() + ptrdiff_t(std::clamp(y, 0, m_size.height() - 1)) * m_size.width();
    }

private:
    QSize m_size;
    struct Free {
        void operator()(float* values) const { std::free(values); }
    };
    std::unique_ptr<float[], Free> m_values;
};

int Mirrored(int place, int count)
{
    return std::clamp(place < 0 ? -place : place >= count ? 2 * (count - 1) - place : place, 0, count - 1);
}

void SmoothRow(const CPlane& from, QSize size, int y, int step, float* to)
{
    const int width = size.width();
    const float *below = from.Row(Mirrored(y - step, size.height())), *own = from.Row(y),
                *above = from.Row(Mirrored(y + step, size.height()));
    const auto column = [&](int x) { return below[x] + 2 * own[x] + above[x]; };
    for (int x = 0; x < width; ++x)
        to[x] = (column(Mirrored(x - step, width)) + 2 * column(x) + column(Mirrored(x + step, width))) / 16;
}

// Adds what is to go of this row's detail. Of the 3 by 3 around a pixel, those before it count as smooth already.
void FindNoise(const CPlane& fine, const CPlane& smooth, int width, int y, float threshold, float* noise)
{
    const float *own = fine.Row(y), *ownSmooth = smooth.Row(y), *next = fine.Row(y + 1),
                *nextSmooth = smooth.Row(y + 1);
    for (int x = 0; x < width; ++x) {
        const int left = std::max(x - 1, 0), right = std::min(x + 1, width - 1);
        const std::array details{own[x] - ownSmooth[x], own[right] - ownSmooth[right], next[left] - nextSmooth[left],
            next[x] - nextSmooth[x], next[right] - nextSmooth[right]};
        float mean = 0, squares = 0;
        for (const float detail : details) {
            mean += detail / 9;
            squares += detail * detail / 9;
        }
        noise[x] += threshold * threshold <= std::max(squares - mean * mean, 0.0F) ? 0 : details[0] - mean;
    }
}

} // namespace

CWavelet::CWavelet()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CWavelet::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CWaveletParams>(params);
    if (source->GetBitCount() < 24)
        return {};
    const QSize size = source->GetSize();
    const int most = MostOf(*source);
    CPlane fine(size), smooth(size), noise(size);
    if (!EachRow(size.height(), PartOf(params, 0, 0), [&](int y) {
            std::fill_n(noise.Row(y), size.width(), 0);
            for (int x = 0; x < size.width(); ++x) {
                const Rgb colour = ColourAt(*source, x, y);
                fine.Row(y)[x] = 0.666F * float(colour.green) + 0.334F * float(colour.red);
            }
        }))
        return {};
    auto threshold = float(wanted.m_threshold / 10 * (most / 255));
    const double share = 1.0 / (wanted.m_levels + 1);
    for (int level = 0; level < wanted.m_levels; ++level, std::swap(fine, smooth)) {
        threshold *= 2 / std::exp(float(level));
        if (!EachRow(size.height(), PartOf(params, level * share, (level + 0.5) * share),
                [&](int y) { SmoothRow(fine, size, y, 1 << level, smooth.Row(y)); })
            || !EachRow(size.height(), PartOf(params, (level + 0.5) * share, (level + 1) * share),
                [&](int y) { FindNoise(fine, smooth, size.width(), y, threshold, noise.Row(y)); }))
            return {};
    }
    return MapPixels(*source, StepOf<ProgressOnly>(params, 1 - share, 1), [&](int y) {
        return [most, row = noise.Row(y)](
                   int x, Rgb colour) { return Lighter(colour, -int(std::nearbyint(row[x])), most); };
    });
}

} // namespace orv
