#include "Common/LayerEngine/Private/Drawing/BlendRows.h"

#include "Common/LayerEngine/Private/Vectors.h"

#include <cmath>
#include <cstring>

#define FOR_EACH_PIXEL _Pragma("clang loop vectorize(assume_safety)") for (int i = 0; i < count; ++i)

namespace orv {

namespace {

constexpr float Tiny = 1e-7F;

struct Colour {
    float red, green, blue;
};

// By value: references to temporaries keep the compiler from vectorising.
ORV_INLINE float Least(float a, float b)
{
    return a < b ? a : b;
}

ORV_INLINE float Most(float a, float b)
{
    return a > b ? a : b;
}

ORV_INLINE float Limited(float value)
{
    return Least(Most(value, 0), 1);
}

ORV_INLINE float Harden(float below, float above)
{
    return above <= 0.5F ? 2 * below * above : 1 - 2 * (1 - below) * (1 - above);
}

template<BlendMode Mode>
ORV_INLINE float MixChannel(float below, float above)
{
    using enum BlendMode;
    if constexpr (Mode == Screen)
        return below + above - below * above;
    else if constexpr (Mode == Multiply)
        return below * above;
    else if constexpr (Mode == Dodge)
        return Least(below + above, 1);
    else if constexpr (Mode == Burn)
        return Most(below + above - 1, 0);
    else if constexpr (Mode == Overlay)
        return Harden(above, below);
    else if constexpr (Mode == Difference)
        return std::abs(below - above);
    else if constexpr (Mode == Darken)
        return Least(below, above);
    else if constexpr (Mode == Lighten)
        return Most(below, above);
    else if constexpr (Mode == HardLight)
        return Harden(below, above);
    else if constexpr (Mode == SoftLight) {
        const float lighter = below <= 0.25F ? ((16 * below - 12) * below + 4) * below : std::sqrt(below);
        return below + (2 * above - 1) * (above <= 0.5F ? below * (1 - below) : lighter - below);
    } else if constexpr (Mode == Exclusion)
        return below + above - 2 * below * above;
    else if constexpr (Mode == VividLight)
        return Limited(above < 0.5F ? 1 - (1 - below) / Most(2 * above, 1e-4F) : below / Most(2 - 2 * above, 1e-4F));
    else if constexpr (Mode == PinLight)
        return Least(Most(below, 2 * above - 1), 2 * above);
    else if constexpr (Mode == LinearLight)
        return Limited(below + 2 * above - 1);
    else if constexpr (Mode == HardMix)
        return below + above > 0.99999F ? 1 : 0;
    else if constexpr (Mode == Subtract)
        return Most(below - above, 0);
    else
        return Least(below / Most(above, Tiny), 1);
}

ORV_INLINE float Luma(Colour c)
{
    return 0.3F * c.red + 0.59F * c.green + 0.11F * c.blue;
}

ORV_INLINE float Lowest(Colour c)
{
    return Least(Least(c.red, c.green), c.blue);
}

ORV_INLINE float Highest(Colour c)
{
    return Most(Most(c.red, c.green), c.blue);
}

// A colour that leaves the range is drawn towards the grey of that brightness.
ORV_INLINE Colour WithLuma(Colour c, float luma)
{
    const float own = Luma(c);
    const float keep = Least(1, Least(luma / Most(own - Lowest(c), Tiny), (1 - luma) / Most(Highest(c) - own, Tiny)));
    return {luma + (c.red - own) * keep, luma + (c.green - own) * keep, luma + (c.blue - own) * keep};
}

ORV_INLINE Colour WithSaturationOf(Colour c, Colour other)
{
    const float low = Lowest(c), range = Highest(c) - low;
    const float gain = range > 1e-5F ? (Highest(other) - Lowest(other)) / Most(range, Tiny) : 0;
    return {(c.red - low) * gain, (c.green - low) * gain, (c.blue - low) * gain};
}

template<BlendMode Mode>
ORV_INLINE Colour Mix(Colour below, Colour above)
{
    using enum BlendMode;
    if constexpr (Mode == Hue)
        return WithLuma(WithSaturationOf(above, below), Luma(below));
    else if constexpr (Mode == Saturation)
        return WithLuma(WithSaturationOf(below, above), Luma(below));
    else if constexpr (Mode == Color)
        return WithLuma(above, Luma(below));
    else if constexpr (Mode == Luminosity)
        return WithLuma(below, Luma(above));
    else if constexpr (Mode == DarkerColor || Mode == LighterColor) {
        const bool isTaken = Mode == DarkerColor ? Luma(above) < Luma(below) : Luma(above) > Luma(below);
        return {
            isTaken ? above.red : below.red, isTaken ? above.green : below.green, isTaken ? above.blue : below.blue};
    } else
        return {MixChannel<Mode>(below.red, above.red), MixChannel<Mode>(below.green, above.green),
            MixChannel<Mode>(below.blue, above.blue)};
}

// `beyond` is how much of the layer's own colour shows where nothing lies below it.
template<BlendMode Mode>
ORV_INLINE void Composite(const RowPlanes& below, const RowPlanes& layer, const float* beyond, int count)
{
    float *red = below[0], *green = below[1], *blue = below[2], *alpha = below[3];
    const float *ownRed = layer[0], *ownGreen = layer[1], *ownBlue = layer[2], *cover = layer[3];
    FOR_EACH_PIXEL
    {
        const Colour own{ownRed[i], ownGreen[i], ownBlue[i]};
        Colour mixed = own;
        if constexpr (Mode != BlendMode::Normal) {
            const float gain = 1 / Most(alpha[i], Tiny);
            mixed = Mix<Mode>({Limited(red[i] * gain), Limited(green[i] * gain), Limited(blue[i] * gain)}, own);
        }
        const float kept = 1 - cover[i], both = cover[i] * alpha[i], alone = beyond[i];
        red[i] = red[i] * kept + mixed.red * both + own.red * alone;
        green[i] = green[i] * kept + mixed.green * both + own.green * alone;
        blue[i] = blue[i] * kept + mixed.blue * both + own.blue * alone;
        alpha[i] += alone;
    }
}

// Each pixel shows wholly or not at all, by a number that only depends on its place.
ORV_INLINE void Scatter(float* cover, int x, int y, int count)
{
    FOR_EACH_PIXEL
    {
        uint32_t dice = uint32_t(x + i) * 0x9E3779B1U ^ uint32_t(y) * 0x85EBCA77U;
        dice = (dice ^ dice >> 15) * 0x2C1B3C6DU;
        dice = (dice ^ dice >> 12) * 0x297A2D39U;
        cover[i] = float(int(dice >> 16)) / 65536 < cover[i] ? 1 : 0;
    }
}

template<typename Sample, int Channels>
ORV_INLINE void ReadPixels(const uint8_t* bytes, const RowPlanes& to, float opacity, int count)
{
    constexpr float unit = 1.0F / Sample(~0);
    constexpr int red = Channels == 1 || sizeof(Sample) == 2 ? 0 : 2, green = Channels == 1 ? 0 : 1;
    constexpr int blue = Channels == 1 ? 0 : 2 - red;
    float *toRed = to[0], *toGreen = to[1], *toBlue = to[2], *toAlpha = to[3];
    const auto* from = reinterpret_cast<const Sample*>(bytes);
    FOR_EACH_PIXEL
    {
        const auto channel = [&](int which) {
            if constexpr (Channels == 4 && sizeof(Sample) == 1) { // shifts are cheaper than shuffles
                uint32_t pixel = 0;
                std::memcpy(&pixel, from + i * 4, 4);
                return float(int(pixel >> (8 * which) & 255)) * unit;
            } else
                return float(from[i * Channels + which]) * unit;
        };
        toRed[i] = channel(red);
        toGreen[i] = channel(green);
        toBlue[i] = channel(blue);
        toAlpha[i] = Channels == 4 ? channel(Channels - 1) * opacity : opacity;
    }
}

ORV_INLINE void ReadStraight(const uint8_t* from, PixelFormat format, const RowPlanes& to, float opacity, int count)
{
    switch (format) {
    case FormatGray8:
        return ReadPixels<uint8_t, 1>(from, to, opacity, count);
    case FormatGray16:
        return ReadPixels<uint16_t, 1>(from, to, opacity, count);
    case FormatBGR24:
        return ReadPixels<uint8_t, 3>(from, to, opacity, count);
    case FormatBGRA32:
        return ReadPixels<uint8_t, 4>(from, to, opacity, count);
    default:
        return ReadPixels<uint16_t, 4>(from, to, opacity, count);
    }
}

ORV_INLINE void Unpremultiply(const RowPlanes& from, const RowPlanes& to, float opacity, int count)
{
    const float *red = from[0], *green = from[1], *blue = from[2], *alpha = from[3];
    float *toRed = to[0], *toGreen = to[1], *toBlue = to[2], *toAlpha = to[3];
    FOR_EACH_PIXEL
    {
        const float gain = 1 / Most(alpha[i], Tiny);
        toRed[i] = Limited(red[i] * gain);
        toGreen[i] = Limited(green[i] * gain);
        toBlue[i] = Limited(blue[i] * gain);
        toAlpha[i] = Limited(alpha[i]) * opacity;
    }
}

ORV_INLINE void ReadMask(const uint8_t* from, PixelFormat format, float* to, int count)
{
    const auto* words = reinterpret_cast<const uint16_t*>(from);
    const int step = format == FormatBGR24 ? 3 : 4; // the preview of a mask may have colours
    if (format == FormatGray8)
        FOR_EACH_PIXEL to[i] = float(from[i]) * (1.0F / 255);
    else if (format == FormatGray16)
        FOR_EACH_PIXEL to[i] = float(words[i]) * (1.0F / 65535);
    else
        for (int i = 0; i < count; ++i)
            to[i] = format == FormatRGBA64 ? float(words[i * 4]) / 65535 : float(from[i * step]) / 255;
}

ORV_INLINE void Blend(const RowPlanes& below, const RowPlanes& layer, const float* weights, BlendMode mode,
    Compositing how, int x, int y, int count)
{
    thread_local std::vector<float> beyondRow;
    beyondRow.resize(std::max(beyondRow.size(), size_t(count)));
    float *beyond = beyondRow.data(), *cover = layer[3];
    const float* alpha = below[3];
    const float reaches = how == Compositing::Over || how == Compositing::Adjust ? 1 : 0;
    const bool adjusts = how == Compositing::Adjust || how == Compositing::AdjustAtop;
    if (adjusts)
        FOR_EACH_PIXEL
        {
            beyond[i] = Most(cover[i] - alpha[i], 0) * weights[i] * reaches;
            cover[i] = Least(cover[i] / Most(alpha[i], Tiny), 1) * weights[i];
        }
    if (mode == BlendMode::Dissolve)
        Scatter(cover, x, y, count);
    if (!adjusts)
        FOR_EACH_PIXEL beyond[i] = cover[i] * (1 - alpha[i]) * reaches;

    switch (mode) {
#define MODE(name)                                                                                                     \
    case BlendMode::name:                                                                                              \
        return Composite<BlendMode::name>(below, layer, beyond, count);
    case BlendMode::Dissolve:
        MODE(Normal)
    case BlendMode::DiffNoMask:
        MODE(Screen)
        MODE(Multiply)
        MODE(Dodge)
        MODE(Burn)
        MODE(Overlay)
        MODE(Difference)
        MODE(Lighten)
        MODE(HardLight)
        MODE(SoftLight)
        MODE(Hue)
        MODE(Saturation)
        MODE(Color)
        MODE(Luminosity)
        MODE(Exclusion)
        MODE(VividLight)
        MODE(PinLight)
        MODE(LinearLight)
        MODE(HardMix)
        MODE(Subtract)
        MODE(Divide)
        MODE(DarkerColor)
        MODE(LighterColor)
    default:
        MODE(Darken)
#undef MODE
    }
}

} // namespace

void ReadStraightRow(const uint8_t* from, PixelFormat format, const RowPlanes& to, float opacity, int count)
{
    RunWide<ReadStraight>(from, format, to, opacity, count);
}

void UnpremultiplyRow(const RowPlanes& from, const RowPlanes& to, float opacity, int count)
{
    RunWide<Unpremultiply>(from, to, opacity, count);
}

void ReadMaskRow(const uint8_t* from, PixelFormat format, float* to, int count)
{
    RunWide<ReadMask>(from, format, to, count);
}

void MultiplyRow(float* values, const float* factors, int count)
{
    FOR_EACH_PIXEL values[i] *= factors[i];
}

bool IsOpaqueRow(const uint8_t* pixels, PixelFormat format, int count)
{
    const auto allHave = [&]<typename Pixel>(Pixel alpha) {
        Pixel common = alpha;
        for (int i = 0; i < count; ++i) {
            Pixel pixel = 0;
            std::memcpy(&pixel, pixels + size_t(i) * sizeof pixel, sizeof pixel);
            common &= pixel;
        }
        return common == alpha;
    };
    return format == FormatBGRA32 ? allHave(uint32_t(0xFF) << 24)
                                  : format != FormatRGBA64 || allHave(uint64_t(0xFFFF) << 48);
}

void BlendRow(const RowPlanes& below, const RowPlanes& layer, const float* weights, BlendMode mode, Compositing how,
    int x, int y, int count)
{
    RunWide<Blend>(below, layer, weights, mode, how, x, y, count);
}

} // namespace orv
