#include "Common/LayerEngine/Private/Reduce.h"

#include "Common/LayerEngine/Private/Vectors.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/Threads/Parallel.h"

#include <cstring>

namespace orv {

namespace {

using Four = float __attribute__((ext_vector_type(4)));
using FourInts = int __attribute__((ext_vector_type(4)));

// The pixels of the source under one of the result: the first and the last count in part, all by `each`.
struct Span {
    int first, last;
    float firstWeight, lastWeight, each;

    [[nodiscard]] float WeightOf(int index) const
    {
        return index == first ? firstWeight : index == last ? lastWeight : index < last ? each : 0;
    }
    [[nodiscard]] int Inset() const { return (last - first + 2) / 4; } // of the two that a draft takes
};

ORV_INLINE Span SpanOf(int index, int from, int to)
{
    const int64_t begin = int64_t(index) * from, end = begin + from; // in steps of 1 / `to`
    const auto first = int(begin / to), last = int((end - 1) / to);
    if (first == last)
        return {first, last, 1, 0, 0};
    return {first, last, float(int64_t(first + 1) * to - begin) / float(from),
        float(end - int64_t(last) * to) / float(from), float(to) / float(from)};
}

template<typename Sample, int Channels>
ORV_INLINE Four LoadPremultiplied(const Sample* pixel)
{
    using Samples = Sample __attribute__((ext_vector_type(4)));
    Samples samples = 0;
    std::memcpy(&samples, pixel, Channels * sizeof(Sample));
    const Four values = __builtin_convertvector(__builtin_convertvector(samples, FourInts), Four);
    if constexpr (Channels < 4)
        return values;
    Four alpha = values.wwww * (1.0F / Sample(~0));
    alpha.w = 1;
    return values * alpha;
}

template<typename Sample, int Channels>
ORV_INLINE void StoreRow(float* __restrict sums, Sample* __restrict to, int pixels, bool isOpaque)
{
    constexpr float most = Sample(~0);
    for (int x = 0; Channels == 4 && !isOpaque && x < pixels; ++x) {
        const float alpha = sums[x * 4 + 3], gain = most / (alpha > 1e-6F ? alpha : 1e-6F);
        for (int i = 0; i < 3; ++i)
            sums[x * 4 + i] *= gain;
    }
    for (int i = 0; i < pixels * Channels; ++i)
        to[i] = Sample(std::min(int(sums[i] + 0.5F), int(most)));
}

// True when the row is opaque, as nearly every row of a photograph.
template<typename Sample, int Channels>
ORV_INLINE bool AddRow(const Sample* __restrict from, float* __restrict sums, int pixels, float weight)
{
    using Whole = std::conditional_t<sizeof(Sample) == 1, uint32_t, uint64_t>;
    Whole common = ~Whole(0);
    for (int x = 0; Channels == 4 && x < pixels; ++x) {
        Whole pixel = 0;
        std::memcpy(&pixel, from + x * 4, sizeof pixel);
        common &= pixel;
    }
    if (common >> (24 * sizeof(Sample)) == Sample(~0)) {
        for (int i = 0; i < pixels * Channels; ++i)
            sums[i] += float(from[i]) * weight;
        return true;
    }
    for (int x = 0; x < pixels; ++x) {
        const float share = float(from[x * 4 + 3]) * (weight / Sample(~0));
        for (int i = 0; i < 4; ++i)
            sums[x * 4 + i] += float(from[x * 4 + i]) * (i == 3 ? weight : share);
    }
    return false;
}

struct Job {
    const CDIB& source;
    QSize size;
    QRect part;
    bool isDraft;
    uint8_t* to;
    size_t stride;
};

// Each pixel of the result takes the same number of columns, so that the loop has no surprises.
struct Columns {
    Columns(const QRect& part, int from, int to)
        : taps((from + to - 1) / to + (from % to != 0))
    {
        for (int x = part.left(); x <= part.right(); ++x) {
            const Span span = SpanOf(x, from, to);
            spans.push_back(span);
            for (int column = span.first; column < span.first + taps; ++column)
                weights.push_back(span.WeightOf(column));
        }
    }

    int taps;
    std::vector<Span> spans;
    std::vector<float> weights;
};

template<int Channels, int Taps>
ORV_INLINE void AddColumns(const float* __restrict sums, const Columns& columns, float* __restrict to)
{
    using Pixel = std::conditional_t<Channels == 1, float, Four>;
    const int taps = Taps ? Taps : columns.taps, left = columns.spans.front().first;
    const float* weights = columns.weights.data();
    for (const Span& span : columns.spans) {
        const float* from = sums + (span.first - left) * Channels;
        Pixel sum = 0, pixel = 0;
        for (int tap = 0; tap < taps; ++tap) {
            std::memcpy(&pixel, from + tap * Channels, sizeof pixel);
            sum += pixel * *weights++;
        }
        std::memcpy(std::exchange(to, to + Channels), &sum, sizeof sum);
    }
}

template<typename Sample, int Channels>
ORV_INLINE void SampleRow(const Sample* one, const Sample* other, const Columns& columns, float* __restrict to)
{
    for (const Span& span : columns.spans) {
        const int first = (span.first + span.Inset()) * Channels, second = (span.last - span.Inset()) * Channels;
        const Four mean
            = (LoadPremultiplied<Sample, Channels>(one + first) + LoadPremultiplied<Sample, Channels>(one + second)
                  + LoadPremultiplied<Sample, Channels>(other + first)
                  + LoadPremultiplied<Sample, Channels>(other + second))
            * 0.25F;
        std::memcpy(std::exchange(to, to + Channels), &mean, sizeof mean);
    }
}

template<typename Sample, int Channels>
ORV_INLINE void ReduceRows(const Job& job)
{
    const Columns columns(job.part, job.source.GetWidth(), job.size.width());
    const int left = columns.spans.front().first, pixels = columns.spans.back().last + 1 - left;
    const auto rowOf = [&](int y) { return reinterpret_cast<const Sample*>(job.source.GetScanLine(y)); };
    // Both have room for whole vectors at their ends.
    std::vector<float> sums(size_t(pixels + columns.taps) * Channels + 4),
        result(size_t(job.part.width()) * Channels + 4);

    for (int y = job.part.top(); y <= job.part.bottom(); ++y) {
        const Span rows = SpanOf(y, job.source.GetHeight(), job.size.height());
        bool isOpaque = !job.isDraft;
        if (job.isDraft)
            SampleRow<Sample, Channels>(
                rowOf(rows.first + rows.Inset()), rowOf(rows.last - rows.Inset()), columns, result.data());
        else {
            std::fill(sums.begin(), sums.end(), 0.0F);
            for (int row = rows.first; row <= rows.last; ++row)
                isOpaque
                    &= AddRow<Sample, Channels>(rowOf(row) + left * Channels, sums.data(), pixels, rows.WeightOf(row));
            switch (columns.taps) { // those of the usual views are unrolled
            case 2:
                AddColumns<Channels, 2>(sums.data(), columns, result.data());
                break;
            case 3:
                AddColumns<Channels, 3>(sums.data(), columns, result.data());
                break;
            case 4:
                AddColumns<Channels, 4>(sums.data(), columns, result.data());
                break;
            case 5:
                AddColumns<Channels, 5>(sums.data(), columns, result.data());
                break;
            default:
                AddColumns<Channels, 0>(sums.data(), columns, result.data());
            }
        }
        StoreRow<Sample, Channels>(result.data(),
            reinterpret_cast<Sample*>(job.to + size_t(y - job.part.top()) * job.stride), job.part.width(), isOpaque);
    }
}

ORV_INLINE void RunReduction(const Job& job)
{
    switch (job.source.GetBitCount()) {
    case 8:
        return ReduceRows<uint8_t, 1>(job);
    case 16:
        return ReduceRows<uint16_t, 1>(job);
    case 24:
        return ReduceRows<uint8_t, 3>(job);
    case 32:
        return ReduceRows<uint8_t, 4>(job);
    default:
        return ReduceRows<uint16_t, 4>(job);
    }
}

} // namespace

bool CanReduce(const CDIB& source)
{
    return source.GetBitCount() >= 24 || source.GetPixelFormat() == FormatGray8
        || source.GetPixelFormat() == FormatGray16;
}

void ReducePart(const CDIB& source, QSize size, const QRect& part, bool isDraft, uint8_t* to, size_t stride)
{
    RunWide<RunReduction>(Job{source, size, part, isDraft, to, stride});
}

CDIBPtr ReduceOnAllCores(const CDIB& source, QSize size)
{
    CDIBPtr result = CDIBFactory::GetInstance()->GetSimilarDIB(source, size.width(), size.height());
    const auto rows = [&](int first, int end) {
        ReducePart(source, size, {0, first, size.width(), end - first}, false, result->GetScanLine(first),
            result->GetStride());
    };
    return result && ParallelRows(size.height(), 4, rows) ? result : CDIBPtr();
}

} // namespace orv
