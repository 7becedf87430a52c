#include "Common/PImage/Filters/Blur/CGaussianBlur.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Private/Premultiplied.h"
#include "Common/PImage/Private/SampleRows.h"

#include <cmath>
#include <cstring>

namespace orv {

namespace {

// A tent: the weight falls evenly from the centre to 0. Two passes of it, down and across, look like a bell.
struct Tent {
    Tent(float radius, bool isWhole)
    {
        const double height = isWhole ? int(radius * 0.75F + 0.5F) + 1 : std::sqrt(0.5625 * radius * radius + 1);
        reach = int(height);
        rest = float(height - reach);
    }

    // The weight at distance k is reach - k + rest.
    int reach;
    float rest;

    // What to divide the sum around each of `count` pixels by. Without `inside`, pixels beyond the ends count too.
    [[nodiscard]] std::vector<float> Divisors(int count, bool inside) const
    {
        std::vector<float> divisors(size_t(count), float((2 * reach + 1) * double(rest) + double(reach) * reach));
        const auto beyond
            = [&](int64_t taps) { return taps > 0 ? double(taps * (taps - 1)) / 2 + double(taps) * rest : 0; };
        for (int t = 0; inside && t < count; ++t)
            divisors[size_t(t)] -= float(beyond(reach - t) + beyond(reach - (count - 1 - t)));
        return divisors;
    }
};

// Blurs `Lanes` lines side by side: the channels of a row, or neighbouring columns. `step` and `toStep` lead from one
// pixel of a line to the next. The sums are whole numbers, so nothing adds up along a line.
template<typename Sample, int Lanes>
void BlurLines(const Sample* from, ptrdiff_t step, Sample* to, ptrdiff_t toStep, int count, const Tent& tent,
    bool inside, const float* divisors)
{
    using Sum = std::conditional_t<sizeof(Sample) == 1, int32_t, int64_t>;
    static constexpr Sample s_nothing[Lanes]{};
    const auto at = [&](int t) {
        return t >= 0 && t < count ? from + t * step : inside ? s_nothing : from + (t < 0 ? 0 : count - 1) * step;
    };
    const int reach = tent.reach;
    Sum sum[Lanes]{}, before[Lanes]{},
        after[Lanes]{}; // before: the pixel and reach - 1 before it; after: reach behind it
    for (int k = -reach; k <= reach; ++k)
        for (int lane = 0; lane < Lanes; ++lane) {
            const Sum value = at(k)[lane];
            sum[lane] += value * (reach - std::abs(k));
            before[lane] += k > -reach && k <= 0 ? value : 0;
            after[lane] += k > 0 ? value : 0;
        }
    for (int t = 0; t < count; ++t, to += toStep) {
        const Sample *oldest = at(t - reach), *leaving = at(t + 1 - reach), *next = at(t + 1),
                     *newest = at(t + 1 + reach);
        const float factor = 1 / divisors[t];
        for (int lane = 0; lane < Lanes; ++lane) {
            const Sum all = before[lane] + after[lane] + oldest[lane];
            to[lane] = Sample((float(sum[lane]) + tent.rest * float(all)) * factor + 0.5F);
            sum[lane] += after[lane] - before[lane];
            before[lane] += Sum(next[lane]) - leaving[lane];
            after[lane] += Sum(newest[lane]) - next[lane];
        }
    }
}

template<typename Sample>
class CBlurPasses {
public:
    CBlurPasses(const CDIB& from, CDIB& to, const CGaussianBlurParams& params)
        : m_from(from)
        , m_to(to)
        , m_inside(params.m_stopBlurringAtBorders)
        , m_tent(params.m_radius * params.m_pixelScale, params.m_integerRadius)
        , m_step(ptrdiff_t(from.GetStride() / sizeof(Sample)))
    {
    }

    [[nodiscard]] bool Run(const Progress& progress) const
    {
        const int columns = m_from.GetWidth() * m_from.GetChannelCount(), blocks = (columns + Block - 1) / Block;
        const int height = m_from.GetHeight();
        const auto half = [&](bool second) -> Progress {
            if (!progress)
                return {};
            return
                [&progress, second](int done, int total) { return progress(done + (second ? total : 0), 2 * total); };
        };
        const auto down = m_tent.Divisors(height, m_inside), across = m_tent.Divisors(m_from.GetWidth(), m_inside);
        return ParallelRows(
                   blocks, 4,
                   [&](int first, int end) {
                       for (int block = first; block < end; ++block)
                           BlurDown(block * Block, std::min((block + 1) * Block, columns), down.data());
                   },
                   half(false))
            && ParallelRows(
                height, 16, [&](int first, int end) { BlurAcross(first, end, across.data()); }, half(true));
    }

private:
    static constexpr int Block = 32; // columns that share their cache lines

    void BlurDown(int column, int end, const float* divisors) const
    {
        const Sample* from = RowOf<Sample>(m_from, 0);
        Sample* to = RowOf<Sample>(m_to, 0);
        if (end - column == Block)
            return BlurLines<Sample, Block>(
                from + column, m_step, to + column, m_step, m_from.GetHeight(), m_tent, m_inside, divisors);
        for (; column < end; ++column)
            BlurLines<Sample, 1>(
                from + column, m_step, to + column, m_step, m_from.GetHeight(), m_tent, m_inside, divisors);
    }

    void BlurAcross(int first, int end, const float* divisors) const
    {
        const int width = m_from.GetWidth(), channels = m_from.GetChannelCount();
        std::vector<Sample> copy(size_t(width) * size_t(channels));
        const auto blur = channels == 1 ? BlurLines<Sample, 1>
            : channels == 3             ? BlurLines<Sample, 3>
                                        : BlurLines<Sample, 4>;
        for (int y = first; y < end; ++y) {
            Sample* row = RowOf<Sample>(m_to, y);
            std::memcpy(copy.data(), row, copy.size() * sizeof(Sample));
            blur(copy.data(), channels, row, channels, width, m_tent, m_inside, divisors);
        }
    }

    const CDIB& m_from;
    CDIB& m_to;
    bool m_inside;
    Tent m_tent;
    ptrdiff_t m_step;
};

} // namespace

CGaussianBlur::CGaussianBlur()
    : CImageFilter({FormatGray8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CGaussianBlur::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CGaussianBlurParams&>(params);
    if (!(wanted.m_radius >= 0 && wanted.m_radius * wanted.m_pixelScale <= 3000)) // the sums would overflow
        return {};
    return RunPremultiplied(source, [&](const CDIBPtr& picture) -> CDIBPtr {
        const CDIBPtr result
            = CDIBFactory::GetInstance()->GetSimilarDIB(*picture, picture->GetWidth(), picture->GetHeight());
        if (result.IsEmpty())
            return {};
        const bool done = WithSamples(*picture, [&]<typename Sample>(Sample) {
            return CBlurPasses<Sample>(*picture, *result, wanted).Run(params.ProgressFunction());
        });
        return done ? result : CDIBPtr();
    });
}

} // namespace orv
