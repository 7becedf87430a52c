#include "Common/PImage/Pixels/CSampler.h"

#include "Common/PImage/Fill.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace orv {

namespace {

// Of the four pixels around a place, which lies `part` beyond the second (cubic convolution with a = -1).
std::array<float, 4> CubicWeights(float part)
{
    const auto near = [](float distance) { return (distance - 2) * distance * distance + 1; };
    const auto far = [](float distance) { return ((5 - distance) * distance - 8) * distance + 4; };
    return {far(1 + part), near(part), near(1 - part), far(2 - part)};
}

// Also false for what is no number.
bool IsWithin(double place, int length, int margin = 0)
{
    return place >= -margin && place < length + margin;
}

} // namespace

bool CSampler::Takes(const CDIB& source)
{
    return source.GetBitCount() >= 24 || source.GetPixelFormat() == FormatGray8
        || source.GetPixelFormat() == FormatGray16;
}

CSampler::CSampler(const CDIB& source, const Sampling& how)
    : m_source(source)
    , m_how(how)
{
    if (how.quality != Interpolation::Nearest && how.quality != Interpolation::Bilinear)
        m_how.quality = Interpolation::Bicubic;
    m_how.fadesIntoFill = how.fadesIntoFill && !how.keepsOriginal && m_how.quality == Interpolation::Bicubic;

    const auto grey = uint8_t((how.fill.red + how.fill.green + how.fill.blue) / 3),
               alpha = uint8_t(how.isFillTransparent ? 0 : 255);
    m_fill = {how.fill.blue, how.fill.green, how.fill.red, alpha};
    switch (source.GetBitCount()) {
    case 8:
        m_fill = {grey};
        m_interpolate = &CSampler::Interpolate<uint8_t, 1>;
        break;
    case 16:
        m_fill = {grey, grey};
        m_interpolate = &CSampler::Interpolate<uint16_t, 1>;
        break;
    case 24:
        m_interpolate = &CSampler::Interpolate<uint8_t, 3>;
        break;
    case 32:
        m_interpolate = &CSampler::Interpolate<uint8_t, 4>;
        break;
    default:
        m_fill = std::bit_cast<decltype(m_fill)>(IP_PackPixel64(how.fill, uint16_t(alpha * 257)));
        m_interpolate = &CSampler::Interpolate<uint16_t, 4>;
    }
}

QPointF CSampler::Settle(QPointF from, QPointF own) const
{
    // A place that was meant to hit a pixel must not fall to the one before, or out of the picture, by rounding.
    from += {1e-6, 1e-6};
    if (m_how.keepsOriginal && !IsWithin(from.x(), m_source.GetWidth()))
        from.setX(std::min(own.x(), m_source.GetWidth() - 1.0));
    if (m_how.keepsOriginal && !IsWithin(from.y(), m_source.GetHeight()))
        from.setY(std::min(own.y(), m_source.GetHeight() - 1.0));
    return from;
}

QPoint CSampler::NearestPixel(QPointF from, QPointF own) const
{
    const QPointF at = Settle(from, own);
    return {IsWithin(at.x(), m_source.GetWidth()) ? int(at.x()) : 0,
        IsWithin(at.y(), m_source.GetHeight()) ? int(at.y()) : 0};
}

bool CSampler::Sample(QPointF from, QPointF own, uint8_t* to) const
{
    const QPointF at = Settle(from, own);
    const auto isWithin = [&](int margin) {
        return IsWithin(at.x(), m_source.GetWidth(), margin) && IsWithin(at.y(), m_source.GetHeight(), margin);
    };
    if (isWithin(m_how.fadesIntoFill ? 2 : 0))
        (this->*m_interpolate)(at, to);
    else
        std::memcpy(to, m_fill.data(), size_t(m_source.GetBytesPerPixel()));
    return isWithin(0);
}

bool CSampler::Sample(const ChannelPlaces& from, QPointF own, uint8_t* to) const
{
    decltype(m_fill) red alignas(uint16_t), blue alignas(uint16_t);
    const int inside = int(Sample(from.green, own, to)) + int(Sample(from.red, own, red.data()))
        + int(Sample(from.blue, own, blue.data()));
    if (inside < 3 && !m_how.fadesIntoFill) { // one colour alone would draw a line along the border
        std::memcpy(to, m_fill.data(), size_t(m_source.GetBytesPerPixel()));
    } else if (m_source.GetPixelFormat() == FormatRGBA64) {
        std::memcpy(to, &red[0], 2);
        std::memcpy(to + 4, &blue[4], 2);
    } else if (!m_source.IsGrayscale()) {
        to[0] = blue[0];
        to[2] = red[2];
    }
    return inside == 3;
}

template<typename Value, int Channels>
void CSampler::Interpolate(QPointF at, uint8_t* to) const
{
    const int width = m_source.GetWidth(), height = m_source.GetHeight();
    const int column = int(std::floor(at.x())), row = int(std::floor(at.y()));
    const auto pixel = [&, bits = m_source.GetBits(), stride = m_source.GetStride()](int x, int y) {
        const int nearX = std::clamp(x, 0, width - 1), nearY = std::clamp(y, 0, height - 1);
        if (m_how.fadesIntoFill && (nearX != x || nearY != y))
            return reinterpret_cast<const Value*>(m_fill.data());
        return reinterpret_cast<const Value*>(bits + size_t(nearY) * stride) + nearX * Channels;
    };
    const auto takeNearest = [&] { std::memcpy(to, pixel(column, row), sizeof(Value) * Channels); };
    const auto mix = [&]<size_t Taps>(const std::array<float, Taps>& across, const std::array<float, Taps>& up) {
        constexpr int before = Taps / 2 - 1;
        std::array<float, Channels> sums{};
        float cover = 0;
        for (size_t y = 0; y < Taps; ++y)
            for (size_t x = 0; x < Taps; ++x) {
                const Value* values = pixel(column - before + int(x), row - before + int(y));
                if (Channels == 4 && Taps == 4 && m_how.avoidsTransparent && values[Channels - 1] == 0)
                    return takeNearest();
                // Colours count as far as they are opaque, so that nothing hidden bleeds in.
                const float share = across[x] * up[y] * (Channels == 4 ? float(values[Channels - 1]) : 1);
                for (size_t channel = 0; channel < Channels; ++channel)
                    sums[channel] += float(values[channel]) * share;
                cover += share;
            }
        if (Channels == 4) {
            if (cover < 0.5F) {
                takeNearest();
                reinterpret_cast<Value*>(to)[Channels - 1] = 0;
                return;
            }
            for (float& sum : sums)
                sum /= cover;
            sums[Channels - 1] = cover;
        }
        for (size_t channel = 0; channel < Channels; ++channel)
            reinterpret_cast<Value*>(to)[channel] = Value(std::clamp(sums[channel] + 0.5F, 0.0F, float(Value(~0))));
    };

    const auto right = float(at.x() - column), above = float(at.y() - row);
    if (m_how.quality == Interpolation::Nearest)
        takeNearest();
    else if (m_how.quality == Interpolation::Bilinear)
        mix(std::array{1 - right, right}, std::array{1 - above, above});
    else
        mix(CubicWeights(right), CubicWeights(above));
}

} // namespace orv
