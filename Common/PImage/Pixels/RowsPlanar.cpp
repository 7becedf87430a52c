#undef HWY_TARGET_INCLUDE
#define HWY_TARGET_INCLUDE "Common/PImage/Pixels/RowsPlanar.cpp"
#include "Common/PImage/Pixels/RowsPlanar.h"

#include <hwy/foreach_target.h> // compiles this file once for each kind of processor
#include <hwy/highway.h>

#include <algorithm>

HWY_BEFORE_NAMESPACE();
namespace orv::HWY_NAMESPACE {

namespace hn = hwy::HWY_NAMESPACE;

template<int Channels, typename Sample>
void ReadPixels(const Sample* from, float* const* planes, size_t count)
{
    constexpr float scale = 1.0F / float(Sample(~0));
    const hn::ScalableTag<float> floats;
    const hn::Rebind<int32_t, decltype(floats)> integers;
    const hn::Rebind<Sample, decltype(floats)> samples;
    const size_t lanes = hn::Lanes(floats);
    const auto factor = hn::Set(floats, scale);
    const auto number
        = [&](auto value) { return hn::Mul(hn::ConvertTo(floats, hn::PromoteTo(integers, value)), factor); };
    size_t x = 0;
    for (; x + lanes <= count; x += lanes) {
        auto first = hn::Zero(samples), second = first, third = first, alpha = first;
        auto opacity = hn::Set(floats, 1.0F);
        if constexpr (Channels == 4) {
            hn::LoadInterleaved4(samples, from + x * 4, first, second, third, alpha);
            opacity = number(alpha);
        } else
            hn::LoadInterleaved3(samples, from + x * 3, first, second, third);
        hn::StoreU(hn::Mul(number(first), opacity), floats, planes[0] + x);
        hn::StoreU(hn::Mul(number(second), opacity), floats, planes[1] + x);
        hn::StoreU(hn::Mul(number(third), opacity), floats, planes[2] + x);
        hn::StoreU(opacity, floats, planes[3] + x);
    }
    for (; x < count; ++x) {
        const Sample* pixel = from + x * Channels;
        planes[3][x] = Channels == 4 ? float(pixel[Channels - 1]) * scale : 1;
        for (int channel = 0; channel < 3; ++channel)
            planes[channel][x] = float(pixel[channel]) * scale * planes[3][x];
    }
}

template<int Channels, typename Sample>
void WritePixels(const float* const* planes, Sample* to, size_t count)
{
    constexpr auto most = float(Sample(~0));
    const hn::ScalableTag<float> floats;
    const hn::Rebind<int32_t, decltype(floats)> integers;
    const hn::Rebind<Sample, decltype(floats)> samples;
    const size_t lanes = hn::Lanes(floats);
    // Rounded by hand: cutting off is the same on all processors.
    const auto sample = [&](auto value) {
        const auto scaled = hn::Add(hn::Mul(value, hn::Set(floats, most)), hn::Set(floats, 0.5F));
        const auto limited = hn::Min(hn::Max(scaled, hn::Zero(floats)), hn::Set(floats, most));
        return hn::DemoteTo(samples, hn::ConvertTo(integers, limited));
    };
    const auto straight
        = [](float colour, float alpha) { return Channels == 3 ? colour : colour / std::max(alpha, 1e-6F); };
    size_t x = 0;
    for (; x + lanes <= count; x += lanes) {
        auto first = hn::LoadU(floats, planes[0] + x), second = hn::LoadU(floats, planes[1] + x),
             third = hn::LoadU(floats, planes[2] + x);
        if constexpr (Channels == 4) {
            const auto opacity = hn::LoadU(floats, planes[3] + x), alpha = hn::Max(opacity, hn::Set(floats, 1e-6F));
            hn::StoreInterleaved4(sample(hn::Div(first, alpha)), sample(hn::Div(second, alpha)),
                sample(hn::Div(third, alpha)), sample(opacity), samples, to + x * 4);
        } else
            hn::StoreInterleaved3(sample(first), sample(second), sample(third), samples, to + x * 3);
    }
    for (; x < count; ++x)
        for (int channel = 0; channel < Channels; ++channel) {
            const float value = channel == 3 ? planes[3][x] : straight(planes[channel][x], planes[3][x]);
            to[x * Channels + size_t(channel)] = Sample(int(std::min(std::max(value * most + 0.5F, 0.0F), most)));
        }
}

void Read8(const uint8_t* from, int channels, float* const* planes, size_t count)
{
    channels == 4 ? ReadPixels<4>(from, planes, count) : ReadPixels<3>(from, planes, count);
}

void Read16(const uint16_t* from, int channels, float* const* planes, size_t count)
{
    channels == 4 ? ReadPixels<4>(from, planes, count) : ReadPixels<3>(from, planes, count);
}

void Write8(const float* const* planes, uint8_t* to, int channels, size_t count)
{
    channels == 4 ? WritePixels<4>(planes, to, count) : WritePixels<3>(planes, to, count);
}

void Write16(const float* const* planes, uint16_t* to, int channels, size_t count)
{
    channels == 4 ? WritePixels<4>(planes, to, count) : WritePixels<3>(planes, to, count);
}

} // namespace orv::HWY_NAMESPACE
HWY_AFTER_NAMESPACE();

#if HWY_ONCE
namespace orv {

HWY_EXPORT(Read8);
HWY_EXPORT(Read16);
HWY_EXPORT(Write8);
HWY_EXPORT(Write16);

void ToPlanes(const uint8_t* from, int channels, const std::array<float*, 4>& planes, size_t count)
{
    HWY_DYNAMIC_DISPATCH(Read8)(from, channels, planes.data(), count);
}

void ToPlanes(const uint16_t* from, int channels, const std::array<float*, 4>& planes, size_t count)
{
    HWY_DYNAMIC_DISPATCH(Read16)(from, channels, planes.data(), count);
}

void FromPlanes(const std::array<const float*, 4>& planes, uint8_t* to, int channels, size_t count)
{
    HWY_DYNAMIC_DISPATCH(Write8)(planes.data(), to, channels, count);
}

void FromPlanes(const std::array<const float*, 4>& planes, uint16_t* to, int channels, size_t count)
{
    HWY_DYNAMIC_DISPATCH(Write16)(planes.data(), to, channels, count);
}

} // namespace orv
#endif
