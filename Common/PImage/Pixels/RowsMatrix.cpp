#undef HWY_TARGET_INCLUDE
#define HWY_TARGET_INCLUDE "Common/PImage/Pixels/RowsMatrix.cpp"
#include "Common/PImage/Pixels/RowsMatrix.h"

#include <hwy/foreach_target.h> // compiles this file once for each kind of processor
#include <hwy/highway.h>

#include <algorithm>

HWY_BEFORE_NAMESPACE();
namespace orv::HWY_NAMESPACE {

namespace hn = hwy::HWY_NAMESPACE;

template<int Channels, typename Sample>
void Multiply(const Sample* from, Sample* to, const ColourMatrix& matrix, size_t count)
{
    constexpr auto most = float(Sample(~0));
    const hn::ScalableTag<float> floats;
    const hn::Rebind<int32_t, decltype(floats)> integers;
    const hn::Rebind<Sample, decltype(floats)> samples;
    const size_t lanes = hn::Lanes(floats);
    const auto number = [&](auto value) { return hn::ConvertTo(floats, hn::PromoteTo(integers, value)); };
    size_t x = 0;
    for (; x + lanes <= count; x += lanes, from += lanes * Channels, to += lanes * Channels) {
        auto first = hn::Zero(samples), second = first, third = first, alpha = first;
        if constexpr (Channels == 4)
            hn::LoadInterleaved4(samples, from, first, second, third, alpha);
        else
            hn::LoadInterleaved3(samples, from, first, second, third);
        const auto a = number(first), b = number(second), c = number(third);
        const auto mixed = [&](const std::array<float, 4>& row) {
            auto sum = hn::Add(hn::Mul(a, hn::Set(floats, row[0])), hn::Mul(b, hn::Set(floats, row[1])));
            sum = hn::Add(hn::Add(sum, hn::Mul(c, hn::Set(floats, row[2]))), hn::Set(floats, row[3] + 0.5F));
            const auto limited = hn::Min(hn::Max(sum, hn::Zero(floats)), hn::Set(floats, most));
            return hn::DemoteTo(samples, hn::ConvertTo(integers, limited));
        };
        if constexpr (Channels == 4)
            hn::StoreInterleaved4(mixed(matrix[0]), mixed(matrix[1]), mixed(matrix[2]), alpha, samples, to);
        else
            hn::StoreInterleaved3(mixed(matrix[0]), mixed(matrix[1]), mixed(matrix[2]), samples, to);
    }
    for (; x < count; ++x, from += Channels, to += Channels) {
        const std::array<float, 3> pixel{float(from[0]), float(from[1]), float(from[2])};
        for (size_t channel = 0; channel < 3; ++channel) {
            const auto& row = matrix[channel];
            const float sum = pixel[0] * row[0] + pixel[1] * row[1] + pixel[2] * row[2] + (row[3] + 0.5F);
            to[channel] = Sample(int(std::min(std::max(sum, 0.0F), most)));
        }
        if constexpr (Channels == 4)
            to[3] = from[3];
    }
}

void Multiply8(const uint8_t* from, uint8_t* to, int channels, const ColourMatrix& matrix, size_t count)
{
    channels == 4 ? Multiply<4>(from, to, matrix, count) : Multiply<3>(from, to, matrix, count);
}

void Multiply16(const uint16_t* from, uint16_t* to, int channels, const ColourMatrix& matrix, size_t count)
{
    channels == 4 ? Multiply<4>(from, to, matrix, count) : Multiply<3>(from, to, matrix, count);
}

} // namespace orv::HWY_NAMESPACE
HWY_AFTER_NAMESPACE();

#if HWY_ONCE
namespace orv {

HWY_EXPORT(Multiply8);
HWY_EXPORT(Multiply16);

void MultiplyPixels(const uint8_t* from, uint8_t* to, int channels, const ColourMatrix& matrix, size_t count)
{
    HWY_DYNAMIC_DISPATCH(Multiply8)(from, to, channels, matrix, count);
}

void MultiplyPixels(const uint16_t* from, uint16_t* to, int channels, const ColourMatrix& matrix, size_t count)
{
    HWY_DYNAMIC_DISPATCH(Multiply16)(from, to, channels, matrix, count);
}

} // namespace orv
#endif
