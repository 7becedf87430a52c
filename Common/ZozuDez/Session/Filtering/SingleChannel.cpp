#include "Common/ZozuDez/Session/Filtering/SingleChannel.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Colour/Hsl.h"

#include <array>

namespace orv {

namespace {

using Triple = std::array<float, 3>;

constexpr float Knee = 6.0F / 29;

float LabF(float t)
{
    return t > Knee * Knee * Knee ? std::cbrt(t) : t / (3 * Knee * Knee) + 4.0F / 29;
}

float InverseLabF(float t)
{
    return t > Knee ? t * t * t : 3 * Knee * Knee * (t - 4.0F / 29);
}

// Lightness, a and b as their grey pictures show them: from 0 to 1, with neutral at 128 of 255.
Triple ToLab(Triple colour)
{
    for (float& value : colour)
        value = value <= 0.04045F ? value / 12.92F : std::pow((value + 0.055F) / 1.055F, 2.4F);
    const auto [red, green, blue] = colour;
    const float x = LabF((0.4124F * red + 0.3576F * green + 0.1805F * blue) / 0.95047F);
    const float y = LabF(0.2126F * red + 0.7152F * green + 0.0722F * blue);
    const float z = LabF((0.0193F * red + 0.1192F * green + 0.9505F * blue) / 1.08883F);
    return {1.16F * y - 0.16F, (500 * (x - y) + 128) / 255, (200 * (y - z) + 128) / 255};
}

Triple FromLab(Triple lab)
{
    const float felt = (lab[0] + 0.16F) / 1.16F;
    const float x = 0.95047F * InverseLabF(felt + (lab[1] * 255 - 128) / 500), y = InverseLabF(felt);
    const float z = 1.08883F * InverseLabF(felt - (lab[2] * 255 - 128) / 200);
    Triple colour{3.2406F * x - 1.5372F * y - 0.4986F * z, -0.9689F * x + 1.8758F * y + 0.0415F * z,
        0.0557F * x - 0.2040F * y + 1.0570F * z};
    for (float& value : colour)
        value = value <= 0.0031308F ? 12.92F * value : 1.055F * std::pow(value, 1 / 2.4F) - 0.055F;
    return colour;
}

// One colour, and one channel of it. All values go from 0 to `most`.
class ChannelOfColour {
public:
    ChannelOfColour(Rgb colour, int most, ChannelMode mode)
        : m_most(most)
        , m_mode(mode)
        , m_parts{float(colour.red) / float(most), float(colour.green) / float(most), float(colour.blue) / float(most)}
        , m_highest(std::ranges::max(m_parts))
    {
        if (IsIn(ChannelMode::Hue)) {
            const Hsl tone = RGBToHSL(colour, most);
            m_parts = {tone.hue, tone.saturation, tone.lightness};
        } else if (IsIn(ChannelMode::LabLightness))
            m_parts = ToLab(m_parts);
    }

    [[nodiscard]] int Get() const
    {
        if (m_mode == ChannelMode::Black)
            return Whole(1 - m_highest);
        return Whole(IsIn(ChannelMode::Cyan) ? (m_highest - m_parts[Index()]) * m_highest : m_parts[Index()]);
    }

    [[nodiscard]] Rgb With(int value) const
    {
        const float part = float(value) / float(m_most);
        Triple parts = m_parts;
        if (m_mode == ChannelMode::Black)
            for (float& own : parts)
                own = m_highest > 0 ? own * (1 - part) / m_highest : 1 - part;
        else if (IsIn(ChannelMode::Cyan))
            parts[Index()] = m_highest > 0 ? m_highest - part / m_highest : 0;
        else
            parts[Index()] = part;

        if (IsIn(ChannelMode::Hue))
            return HSLToRGB({parts[0], parts[1], parts[2]}, m_most);
        if (IsIn(ChannelMode::LabLightness))
            parts = FromLab(parts);
        return {Whole(parts[0]), Whole(parts[1]), Whole(parts[2])};
    }

private:
    // Among the three channels from this one on.
    [[nodiscard]] bool IsIn(ChannelMode first) const { return m_mode >= first && int(m_mode) < int(first) + 3; }
    [[nodiscard]] size_t Index() const { return size_t(int(m_mode) - (m_mode > ChannelMode::Black ? 2 : 1)) % 3; }
    [[nodiscard]] int Whole(float part) const { return int(std::clamp(part, 0.0F, 1.0F) * float(m_most) + 0.5F); }

    int m_most;
    ChannelMode m_mode;
    Triple m_parts;
    float m_highest;
};

// `combine(first, second, most)` gives the colour; alpha is the second's.
template<typename Sample, typename Combine>
void CombineRows(const CDIB& first, const CDIB& second, CDIB& result, const Combine& combine)
{
    const int channels = first.GetChannelCount();
    (void)ParallelRows(first.GetHeight(), 16, [&](int top, int end) {
        for (int y = top; y < end; ++y) {
            const auto* one = reinterpret_cast<const Sample*>(first.GetScanLine(y));
            const auto* other = reinterpret_cast<const Sample*>(second.GetScanLine(y));
            auto* to = reinterpret_cast<Sample*>(result.GetScanLine(y));
            for (int x = 0; x < first.GetWidth() * channels; x += channels) {
                StoreRgb(combine(LoadRgb(one + x), LoadRgb(other + x), std::numeric_limits<Sample>::max()), to + x);
                if (channels == 4)
                    to[x + 3] = other[x + 3];
            }
        }
    });
}

template<typename Combine>
CDIBPtr CombinePixels(const CDIBPtr& first, const CDIBPtr& second, const Combine& combine)
{
    if (!first || first->GetBitCount() < 24 || !first->IsSameSize(second)
        || first->GetPixelFormat() != second->GetPixelFormat())
        return {};
    const CDIBPtr result = CDIBFactory::GetInstance()->GetSimilarDIB(*first, first->GetWidth(), first->GetHeight());
    if (result && first->Is16BitPerChannel())
        CombineRows<uint16_t>(*first, *second, *result, combine);
    else if (result)
        CombineRows<uint8_t>(*first, *second, *result, combine);
    return result;
}

} // namespace

CDIBPtr GetChannelImage(const CDIBPtr& source, ChannelMode mode)
{
    return CombinePixels(source, source, [mode](Rgb colour, Rgb, int most) {
        const int grey = ChannelOfColour(colour, most, mode).Get();
        return Rgb{grey, grey, grey};
    });
}

CDIBPtr RecombineChannel(const CDIBPtr& unfiltered, const CDIBPtr& filtered, ChannelMode mode)
{
    return CombinePixels(unfiltered, filtered, [mode](Rgb colour, Rgb grey, int most) {
        // A filter may have tinted the grey.
        const int value = mode == ChannelMode::Green                      ? grey.green
            : mode >= ChannelMode::Blue && mode <= ChannelMode::Lightness ? grey.blue
                                                                          : grey.red;
        const ChannelOfColour channel(colour, most, mode);
        return value == channel.Get() ? colour : channel.With(value);
    });
}

} // namespace orv
