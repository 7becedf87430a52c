#include "Common/PImage/Filters/Noise/CDenoiseDN.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Colour/CCurveTable.h"
#include "Common/PImage/Colour/Rgb.h"
#include "Common/PImage/Filters/Noise/PatchDenoiser.h"
#include "Common/PImage/Private/SampleRows.h"

namespace orv {

namespace {

// One of brightness, blue less brightness and red less brightness: how it is made of red, green and blue, and what a
// change of it does to them.
struct Channel {
    std::array<float, 3> from, to;
};
constexpr Channel s_grey{{1, 0, 0}, {1, 0, 0}};
constexpr std::array<Channel, 3> s_colour{
    {{{0.2126F, 0.7152F, 0.0722F}, {1, 1, 1}}, {{-0.114572F, -0.385428F, 0.5F}, {0, -0.187324F, 1.8556F}},
        {{0.5F, -0.454153F, -0.045847F}, {1.5748F, -0.468124F, 0}}}};

// Calls `body` with the pixels of each row, the row of the plane, the pixels' number of samples, and the channel in
// their order. Planes count their rows from the top here.
template<typename Body>
void WithRows(CDIB& picture, const CPlane& plane, Channel channel, const Body& body)
{
    if (picture.GetBitCount() == 24 || picture.GetBitCount() == 32) {
        std::swap(channel.from[0], channel.from[2]);
        std::swap(channel.to[0], channel.to[2]);
    }
    WithSamples(picture, [&]<typename Sample>(Sample) {
        ForEachRow(picture, [&](int y) {
            Sample* pixels = RowOf<Sample>(picture, y);
            float* values = plane.Row(picture.GetHeight() - 1 - y);
            switch (picture.GetChannelCount()) {
            case 1:
                return body(pixels, values, std::integral_constant<int, 1>(), channel);
            case 3:
                return body(pixels, values, std::integral_constant<int, 3>(), channel);
            default:
                return body(pixels, values, std::integral_constant<int, 4>(), channel);
            }
        });
    });
}

template<int Samples, typename Sample>
float ValueOf(const Sample* pixel, const Channel& channel)
{
    float value = 0;
    for (int c = 0; c < std::min(Samples, 3); ++c)
        value += float(pixel[c]) * channel.from[size_t(c)];
    return value * (1.0F / Sample(~0));
}

CPlane ReadPlane(CDIB& picture, const Channel& wanted)
{
    const CPlane plane(picture.GetRect());
    WithRows(picture, plane, wanted,
        [width = plane.Width()](const auto* pixels, float* values, auto samples, Channel channel) {
            for (int x = 0; x < width; ++x)
                values[x] = ValueOf<samples>(pixels + x * samples, channel);
        });
    return plane;
}

// The other channels stay as they are.
void WritePlane(const CPlane& plane, CDIB& picture, const Channel& wanted)
{
    WithRows(picture, plane, wanted,
        [width = plane.Width()]<typename Sample>(Sample* pixels, const float* values, auto samples, Channel channel) {
            constexpr float most = Sample(~0);
            for (int x = 0; x < width; ++x, pixels += samples) {
                const float change = (values[x] - ValueOf<samples>(pixels, channel)) * most;
                for (int c = 0; c < std::min<int>(samples, 3); ++c)
                    pixels[c]
                        = Sample(std::clamp(float(pixels[c]) + change * channel.to[size_t(c)] + 0.5F, 0.0F, most));
            }
        });
}

// Empty when stopped.
CPlane DenoiseScales(
    CPlane plane, const CPlane& mask, PatchNoise noise, float perLevel, int levels, const Progress& progress)
{
    if (std::min(plane.Width(), plane.Area().height()) < 13)
        return plane;
    plane = DenoisePlane(plane, mask, noise, PartOf(progress, 0, 0.75));
    if (plane.Area().isEmpty() || levels == 1)
        return plane;
    const CPlane coarse = ReducePlane(plane);
    noise.sigma *= perLevel;
    const CPlane clean = DenoiseScales(coarse, mask.Area().isEmpty() ? mask : ReducePlane(mask), noise, perLevel,
        levels - 1, PartOf(progress, 0.75, 1));
    if (clean.Area().isEmpty())
        return {};
    AddExpanded(Combined(clean.Area(), std::minus(), clean, coarse), plane);
    return plane;
}

// The finest detail, so many times as strong, on a level ground.
CPlane ShowDetail(const CPlane& plane, float times, float ground)
{
    const CPlane coarse = ReducePlane(plane);
    AddExpanded(Combined(coarse.Area(), std::negate(), coarse), plane);
    return Combined(
        plane.Area(), [=](float detail) { return ground + detail * times; }, plane);
}

} // namespace

CDenoiseDN::CDenoiseDN()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64, FormatGray8, FormatGray16})
{
}

CDIBPtr CDenoiseDN::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CDenoiseDNParams>(params);
    for (const CDIBPtr& mask : {wanted.m_pLumaMask, wanted.m_pColorMask})
        if (mask && (mask->GetPixelFormat() != FormatGray8 || !mask->IsSameSize(source)))
            return {};
    const CDIBPtr result = wanted.m_inPlace ? source : CDIBFactory::GetInstance()->Clone(source);
    if (!result)
        return {};

    // A reduced picture has lost the finer levels.
    const float perLevel = 0.5F * wanted.m_noiseScale + 0.25F;
    const float left = std::pow(perLevel, std::log2(1 / std::clamp(wanted.m_pixelScale, 0.001F, 1.0F)));
    const PatchNoise luma{
        wanted.m_lumaAmount * wanted.m_lumaAmount * 0.03F * left, wanted.m_lumaStrength, wanted.m_lumaRange + 0.25F};
    const PatchNoise colour{wanted.m_colorAmount * wanted.m_colorAmount * 0.06F * left, wanted.m_colorStrength, 0.25F};
    const std::span<const Channel> channels = source->GetChannelCount() == 1 ? std::span(&s_grey, 1) : s_colour;
    const auto count = double(channels.size());
    for (size_t i = 0; i < channels.size(); ++i) {
        const PatchNoise& noise = i == 0 ? luma : colour;
        const CDIBPtr& mask = i == 0 ? wanted.m_pLumaMask : wanted.m_pColorMask;
        if (noise.sigma > 0 && noise.strength > 0) {
            const CPlane clean
                = DenoiseScales(ReadPlane(*result, channels[i]), mask ? ReadPlane(*mask, s_grey) : CPlane(), noise,
                    perLevel, 5, PartOf(wanted.ProgressFunction(), double(i) / count, double(i + 1) / count));
            if (clean.Area().isEmpty())
                return {};
            WritePlane(clean, *result, channels[i]);
        }
    }
    if (wanted.m_previewLuma || (wanted.m_previewColor && channels.size() > 1)) {
        Planes shown;
        for (size_t i = 0; i < channels.size(); ++i)
            shown.push_back(ShowDetail(ReadPlane(*result, channels[i]),
                (i ? wanted.m_previewColor : wanted.m_previewLuma) ? 5 : 0, i ? 0 : 0.5F));
        for (size_t i = 0; i < 2 * channels.size();
             ++i) // twice: a strong colour stands in the way of the new brightness
            WritePlane(shown[i % channels.size()], *result, channels[i % channels.size()]);
    }
    return result;
}

} // namespace orv
