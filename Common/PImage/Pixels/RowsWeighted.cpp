#undef HWY_TARGET_INCLUDE
#define HWY_TARGET_INCLUDE "Common/PImage/Pixels/RowsWeighted.cpp"
#include "Common/PImage/Pixels/RowsWeighted.h"

#include <hwy/foreach_target.h> // compiles this file once for each kind of processor
#include <hwy/highway.h>

#include <algorithm>

HWY_BEFORE_NAMESPACE();
namespace orv::HWY_NAMESPACE {

namespace hn = hwy::HWY_NAMESPACE;

template<typename Sample>
void SumOfRows(const Sample* const* rows, const float* weights, int taps, float* to, size_t count)
{
    const hn::ScalableTag<float> floats;
    const hn::Rebind<int32_t, decltype(floats)> integers;
    const hn::Rebind<Sample, decltype(floats)> samples;
    const size_t lanes = hn::Lanes(floats);
    size_t i = 0;
    for (; i + 2 * lanes <= count; i += 2 * lanes) {
        auto low = hn::Zero(floats), high = low;
        for (int k = 0; k < taps; ++k) {
            const auto weight = hn::Set(floats, weights[k]);
            const auto number = [&](size_t at) {
                return hn::ConvertTo(floats, hn::PromoteTo(integers, hn::LoadU(samples, rows[k] + at)));
            };
            low = hn::Add(low, hn::Mul(number(i), weight));
            high = hn::Add(high, hn::Mul(number(i + lanes), weight));
        }
        hn::StoreU(low, floats, to + i);
        hn::StoreU(high, floats, to + i + lanes);
    }
    for (; i < count; ++i) {
        float sum = 0;
        for (int k = 0; k < taps; ++k)
            sum += float(rows[k][i]) * weights[k];
        to[i] = sum;
    }
}

void SumOfRows8(const uint8_t* const* rows, const float* weights, int taps, float* to, size_t count)
{
    SumOfRows(rows, weights, taps, to, count);
}

void SumOfRows16(const uint16_t* const* rows, const float* weights, int taps, float* to, size_t count)
{
    SumOfRows(rows, weights, taps, to, count);
}

// A pixel is one vector; of three channels the fourth number is the next pixel's and is written over.
void SumOfColours(const float* row, const LineWeights& weights, int channels, float* to)
{
    const hn::FixedTag<float, 4> pixel;
    const float* weight = weights.weights.data();
    const size_t count = weights.first.size();
    const int taps = weights.taps;
    size_t x = 0;
    // Four at a time: each sum alone would wait for its last addition.
    for (; x + 4 <= count; x += 4, weight += 4 * taps, to += 4 * channels) {
        const float* from[4];
        hn::Vec<decltype(pixel)> sums[4];
        for (size_t i = 0; i < 4; ++i) {
            from[i] = row + ptrdiff_t(weights.first[x + i]) * channels;
            sums[i] = hn::Zero(pixel);
        }
        for (ptrdiff_t k = 0; k < taps; ++k)
            for (ptrdiff_t i = 0; i < 4; ++i)
                sums[i] = hn::Add(
                    sums[i], hn::Mul(hn::LoadU(pixel, from[i] + k * channels), hn::Set(pixel, weight[i * taps + k])));
        for (int i = 0; i < 4; ++i)
            hn::StoreU(sums[i], pixel, to + i * channels);
    }
    for (; x < count; ++x, to += channels) {
        const float* from = row + ptrdiff_t(weights.first[x]) * channels;
        auto sum = hn::Zero(pixel);
        for (int k = 0; k < taps; ++k, from += channels)
            sum = hn::Add(sum, hn::Mul(hn::LoadU(pixel, from), hn::Set(pixel, *weight++)));
        hn::StoreU(sum, pixel, to);
    }
}

template<typename Sample>
void ToSamples(const float* from, Sample* to, size_t count)
{
    constexpr auto most = float(Sample(~0));
    for (size_t i = 0; i < count; ++i)
        to[i] = Sample(int(std::min(std::max(from[i] + 0.5F, 0.0F), most)));
}

void ToSamples8(const float* from, uint8_t* to, size_t count)
{
    ToSamples(from, to, count);
}

void ToSamples16(const float* from, uint16_t* to, size_t count)
{
    ToSamples(from, to, count);
}

} // namespace orv::HWY_NAMESPACE
HWY_AFTER_NAMESPACE();

#if HWY_ONCE
namespace orv {

HWY_EXPORT(SumOfRows8);
HWY_EXPORT(SumOfRows16);
HWY_EXPORT(SumOfColours);
HWY_EXPORT(ToSamples8);
HWY_EXPORT(ToSamples16);

void SumOfRows(const uint8_t* const* rows, const float* weights, int taps, float* to, size_t count)
{
    HWY_DYNAMIC_DISPATCH(SumOfRows8)(rows, weights, taps, to, count);
}

void SumOfRows(const uint16_t* const* rows, const float* weights, int taps, float* to, size_t count)
{
    HWY_DYNAMIC_DISPATCH(SumOfRows16)(rows, weights, taps, to, count);
}

void SumOfPixels(const float* row, const LineWeights& weights, int channels, float* to)
{
    if (channels > 1) {
        HWY_DYNAMIC_DISPATCH(SumOfColours)(row, weights, channels, to);
        return;
    }
    const float* weight = weights.weights.data();
    for (size_t x = 0; x < weights.first.size(); ++x, weight += weights.taps) {
        float sum = 0;
        for (int k = 0; k < weights.taps; ++k)
            sum += row[weights.first[x] + k] * weight[k];
        to[x] = sum;
    }
}

void ToSamples(const float* from, uint8_t* to, size_t count)
{
    HWY_DYNAMIC_DISPATCH(ToSamples8)(from, to, count);
}

void ToSamples(const float* from, uint16_t* to, size_t count)
{
    HWY_DYNAMIC_DISPATCH(ToSamples16)(from, to, count);
}

} // namespace orv
#endif
