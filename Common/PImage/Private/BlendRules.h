// The arithmetic of the blend modes on whole numbers. Recorded actions repeat their results by it, to the last bit.
// `d` is a channel of the destination, `s` of the source.
#pragma once

#include "Common/PImage/Blend/BlendMode.h"
#include "Common/PImage/Colour/Hsl.h"

#include <array>
#include <optional>
#include <random>

namespace orv {

// What Dissolve draws from. A blend of pictures seeds it for each row, so that it repeats its pattern.
inline thread_local std::minstd_rand t_dissolveDice;

template<typename Sample>
struct BlendRules {
    using Wide = int64_t;
    static constexpr bool IsDeep = sizeof(Sample) == 2;
    static constexpr Wide Most = Sample(~0), Steps = Most + 1, Half = Steps / 2;

    static Wide Screen(Wide d, Wide s) { return s + d - s * d / Most; }
    static Wide Overlay(Wide d, Wide s) { return d >= Half ? 2 * Screen(d, s) - Most : 2 * (s * d / Steps); }

    static Wide Burn(Wide d, Wide s, double mean)
    {
        if constexpr (IsDeep)
            return Wide(double(d) - double(Most - s) * (1 - mean / Most));
        else
            return d - (Most - s) * (Most - Wide(mean)) / Steps;
    }

    static Wide SoftLight(Wide d, Wide s, double mean)
    {
        const double share = double(s) / Most;
        const Wide darker
            = IsDeep ? Wide(double(d) - (Most - mean) * (1 - share) / 4) : d - (Most - Wide(mean)) * (Most - s) / 1024;
        const Wide lighter = IsDeep ? Wide(mean * share + double(d) / 2) : (d + Wide(mean) * s / Half) / 2;
        return Wide((1 - share) * double(std::max<Wide>(darker, 0)) + share * double(std::min(lighter, Most)));
    }

    static Wide VividLight(Wide d, Wide s)
    {
        if (d == 0 || d == Most)
            return d;
        return d >= Half ? Steps * s / (2 * Most + 1 - 2 * d) : Most + (s - Most) * Steps / (2 * d);
    }

    static Wide Divide(Wide d, Wide s)
    {
        if (d == 0 || d >= s)
            return Most;
        return IsDeep ? d * 65791 / (s + 255) : Steps * d / (s + 1);
    }

    // One channel, or a grey pixel; `mean` is that of the destination's colours. Not yet limited to a sample.
    static Wide Channel(BlendMode mode, Wide d, Wide s, double mean, std::optional<int> mix)
    {
        switch (mode) {
        case BlendMode::Normal:
        case BlendMode::Luminosity:
        case BlendMode::Dissolve:
            return s;
        case BlendMode::Screen:
            return Screen(d, s);
        case BlendMode::Multiply:
            return s * d / Steps;
        case BlendMode::Dodge:
            return d + s * Wide(mean) / Half;
        case BlendMode::Burn:
            return Burn(d, s, mean);
        case BlendMode::Overlay:
            return Overlay(d, s);
        case BlendMode::Difference:
            return std::abs(d - s);
        case BlendMode::Darken:
        case BlendMode::DarkerColor:
            return std::min(d, s);
        case BlendMode::Lighten:
        case BlendMode::LighterColor:
            return std::max(d, s);
        case BlendMode::HardLight:
            return Overlay(s, d);
        case BlendMode::SoftLight:
            return SoftLight(d, s, mean);
        case BlendMode::Exclusion:
            return s + d - 2 * (s * d / Steps);
        case BlendMode::VividLight:
            return VividLight(d, s);
        case BlendMode::PinLight:
            return std::min(std::max(d, 2 * s - Most), 2 * s);
        case BlendMode::LinearLight:
            return d + 2 * s - (s <= Half ? Most : Steps);
        case BlendMode::HardMix:
            return s >= Most - d ? Most : 0;
        case BlendMode::Subtract:
            return d - s;
        case BlendMode::Divide:
            return Divide(d, s);
        case BlendMode::LinearBurn:
            return s + d - Most;
        case BlendMode::Add:
            return s + d;
        case BlendMode::ScreenOverlay: {
            if (!mix)
                return s;
            const Wide screen = Screen(d, s), overlay = Overlay(d, s);
            return *mix >= 255 ? screen : overlay + ((*mix * (screen - overlay)) >> 8);
        }
        default:
            return d;
        }
    }

    static Sample Limited(Wide value) { return Sample(std::clamp<Wide>(value, 0, Most)); }

    static Sample Weighted(int d, int result, int weight)
    {
        if (weight >= Most)
            return Sample(result);
        if constexpr (IsDeep)
            return Sample(d + ((Wide(weight) * (result - d)) >> 16));
        else
            return Sample(d + int(std::nearbyint(float(weight * (result - d)) * 0.003921569F)));
    }

    // False for the modes that go channel by channel.
    static bool WholeColour(BlendMode mode, const Sample* d, const Sample* s, Sample* result)
    {
        const Rgb below = LoadRgb(d), above = LoadRgb(s);
        if (mode == BlendMode::DarkerColor || mode == BlendMode::LighterColor) {
            const auto luma = [](Rgb c) { return (306 * c.red + 601 * c.green + 117 * c.blue + 512) / 1024; };
            const bool isTaken = mode == BlendMode::DarkerColor ? luma(above) < luma(below) : luma(above) > luma(below);
            StoreRgb(isTaken ? above : below, result);
        } else if (mode == BlendMode::Luminosity) {
            const auto luma = [](Rgb c) { return 0.3 * c.red + 0.59 * c.green + 0.11 * c.blue; };
            const double change = IsDeep ? std::trunc(luma(above) - luma(below)) : luma(above) - luma(below);
            for (int i = 0; i < 3; ++i)
                result[i] = Limited(Wide(d[i] + change));
        } else if (mode == BlendMode::Hue || mode == BlendMode::Saturation || mode == BlendMode::Color) {
            Hsl tone = RGBToHSL(below, Most);
            const Hsl other = RGBToHSL(above, Most);
            tone.hue = mode == BlendMode::Saturation ? tone.hue : other.hue;
            tone.saturation = mode == BlendMode::Hue ? tone.saturation : other.saturation;
            StoreRgb(HSLToRGB(tone, Most), result);
        } else
            return false;
        return true;
    }

    // The first 1, 3 or 4 channels, all alike.
    static void Channels(Sample* d, const Sample* s, int weight, BlendMode mode, int count, std::optional<int> mix)
    {
        if (mode == BlendMode::Dissolve) {
            if (Wide(t_dissolveDice() % 100) < Wide(weight) * 100 / Most)
                std::copy_n(s, count, d);
            return;
        }
        std::array<Sample, 4> result{};
        std::copy_n(d, count, result.begin());
        if (count == 1 || !WholeColour(mode, d, s, result.data())) {
            const double mean = count == 1 ? d[0] : (d[0] + d[1] + d[2]) / 3.0;
            for (int i = 0; i < count; ++i)
                result[size_t(i)] = Limited(Channel(mode, d[i], s[i], mean, mix));
        }
        for (int i = 0; i < count; ++i)
            d[i] = Weighted(d[i], result[size_t(i)], weight);
    }

    static void NormalOver(Sample* d, const Sample* s, int weight)
    {
        const float cover = float(s[3]) / Most * float(std::min<Wide>(weight, Most)) / Most;
        const float shown = float(d[3]) / Most * (1 - cover), alpha = cover + shown;
        d[3] = Limited(Wide(alpha * Most + 0.01F)); // rounding errors must not wear an opaque picture down
        for (int i = 0; i < 3; ++i)
            d[i] = d[3] == 0 ? 0 : Limited(Wide((float(s[i]) * cover + float(d[i]) * shown) / alpha + 0.5F));
    }

    static void ModeOver(Sample* d, const Sample* s, int weight, BlendMode mode, std::optional<int> mix)
    {
        const double above = double(s[3]) / Most, below = double(d[3]) / Most, share = double(weight) / Most;
        std::array<Sample, 4> over{}, mixed{d[0], d[1], d[2]};
        for (size_t i = 0; i < 4; ++i)
            over[i] = Limited(Wide(d[i] * (1 - above) + 1e-6) + s[i]);
        Channels(mixed.data(), over.data(), weight, mode, 3, mix);
        for (size_t i = 0; i < 3; ++i)
            d[i] = Limited(Wide(mixed[i] * above * below + over[i] * above * (1 - below) + d[i] * below * (1 - above)));
        d[3] = Limited(Wide(d[3] + (over[3] - d[3]) * share));
    }

    static void NormalPixel(Sample* d, const Sample* s, int weight, int channels, AlphaChannelBlend alpha)
    {
        const bool hasAlpha = channels == 4;
        if (hasAlpha && alpha == AlphaChannelBlend::Over && (d[3] != Most || s[3] != Most))
            return NormalOver(d, s, weight);
        const int first = hasAlpha && alpha == AlphaChannelBlend::AlphaOnly ? 3 : 0;
        const int end = hasAlpha && alpha == AlphaChannelBlend::KeepAlpha ? 3 : channels;
        for (int i = first; i < end; ++i)
            d[i] = Weighted(d[i], s[i], weight);
    }

    static void ModePixel(Sample* d, const Sample* s, int weight, BlendMode mode, int channels, AlphaChannelBlend alpha,
        std::optional<int> mix = {})
    {
        if (channels == 4 && alpha == AlphaChannelBlend::Over)
            return ModeOver(d, s, weight, mode, mix);
        Channels(d, s, weight, mode, channels == 4 && alpha != AlphaChannelBlend::AllChannels ? 3 : channels, mix);
    }
};

} // namespace orv
