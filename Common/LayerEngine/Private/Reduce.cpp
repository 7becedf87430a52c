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

template<typename Sample>
ORV_INLINE Four LoadPixel(const Sample* pixel, int channels)
{
    if (channels == 1)
        return {float(pixel[0]), 0, 0, 0};
    return {float(pixel[0]), float(pixel[1]), float(pixel[2]), channels == 4 ? float(pixel[3]) : 0};
}

template<typename Sample>
ORV_INLINE Four Premultiplied(Four pixel)
{
    const float alpha = pixel.w / Sample(~0);
    return pixel * Four{alpha, alpha, alpha, 1};
}

template<typename Sample, int Channels>
ORV_INLINE void StorePixel(Four sum, Sample* to)
{
    constexpr float most = Sample(~0);
    if (Channels == 4 && sum.w < most - 0.25F) {
        const float gain = most / std::max(sum.w, 1e-6F);
        sum *= Four{gain, gain, gain, 1};
    }
    const FourInts rounded = __builtin_convertvector(__builtin_elementwise_min(sum + 0.5F, Four(most)), FourInts);
    for (int i = 0; i < Channels; ++i)
        to[i] = Sample(rounded[i]);
}

template<typename Sample, int Channels>
ORV_INLINE void AddRow(const Sample* __restrict from, float* __restrict sums, int pixels, float weight)
{
    using Whole = std::conditional_t<sizeof(Sample) == 1, uint32_t, uint64_t>;
    Whole common = ~Whole(0);
    for (int x = 0; Channels == 4 && x < pixels; ++x) {
        Whole pixel = 0;
        std::memcpy(&pixel, from + x * 4, sizeof pixel);
        common &= pixel;
    }
    if (common >> (24 * sizeof(Sample)) == Sample(~0)) { // opaque, as nearly every row of a photograph
        for (int i = 0; i < pixels * Channels; ++i)
            sums[i] += float(from[i]) * weight;
        return;
    }
    for (int x = 0; x < pixels; ++x) {
        const float share = float(from[x * 4 + 3]) * (weight / Sample(~0));
        for (int i = 0; i < 4; ++i)
            sums[x * 4 + i] += float(from[x * 4 + i]) * (i == 3 ? weight : share);
    }
}

struct Job {
    const CDIB& source;
    QSize size;
    QRect part;
    bool isDraft;
    uint8_t* to;
    size_t stride;
};

template<typename Sample, int Channels>
ORV_INLINE void ReduceRows(const Job& job)
{
    std::vector<Span> columns;
    for (int x = job.part.left(); x <= job.part.right(); ++x)
        columns.push_back(SpanOf(x, job.source.GetWidth(), job.size.width()));
    const int left = columns.front().first, pixels = columns.back().last + 1 - left;
    const auto rowOf = [&](int y) { return reinterpret_cast<const Sample*>(job.source.GetScanLine(y)); };
    std::vector<float> sums(size_t(pixels) * Channels + 4);
    const auto sumAt = [&](int x) {
        Four sum = 0;
        std::memcpy(&sum, sums.data() + (x - left) * Channels, Channels == 1 ? sizeof(float) : sizeof sum);
        return sum;
    };

    for (int y = job.part.top(); y <= job.part.bottom(); ++y) {
        const Span rows = SpanOf(y, job.source.GetHeight(), job.size.height());
        auto* to = reinterpret_cast<Sample*>(job.to + size_t(y - job.part.top()) * job.stride);
        if (job.isDraft) {
            const int inset = (rows.last - rows.first + 2) / 4;
            const Sample *one = rowOf(rows.first + inset), *other = rowOf(rows.last - inset);
            for (const Span& span : columns) {
                const int aside = (span.last - span.first + 2) / 4;
                const int first = (span.first + aside) * Channels, second = (span.last - aside) * Channels;
                Four sum = 0;
                for (const Sample* pixel : {one + first, one + second, other + first, other + second})
                    sum += Channels == 4 ? Premultiplied<Sample>(LoadPixel(pixel, 4)) : LoadPixel(pixel, Channels);
                StorePixel<Sample, Channels>(sum / 4, std::exchange(to, to + Channels));
            }
            continue;
        }

        std::fill(sums.begin(), sums.end(), 0.0F);
        for (int row = rows.first; row <= rows.last; ++row)
            AddRow<Sample, Channels>(rowOf(row) + left * Channels, sums.data(), pixels,
                row == rows.first      ? rows.firstWeight
                    : row == rows.last ? rows.lastWeight
                                       : rows.each);
        for (const Span& span : columns) {
            Four inner = 0;
#pragma nounroll
            for (int x = span.first + 1; x < span.last; ++x)
                inner += sumAt(x);
            StorePixel<Sample, Channels>(
                inner * span.each + sumAt(span.first) * span.firstWeight + sumAt(span.last) * span.lastWeight,
                std::exchange(to, to + Channels));
        }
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
