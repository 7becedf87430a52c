#include "Common/PImage/Filters/Colour/CChannelMap.h"

#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Filters/Edges/CSobel.h"
#include "Common/PImage/Private/FilterRows.h"

namespace orv {

namespace {

struct Lab {
    float lightness, a, b;
};

Lab ToLab(Rgb colour)
{
    static const auto s_linear = [] {
        std::array<float, 256> linear{};
        for (size_t i = 0; i < 256; ++i) {
            const float value = float(i) / 255;
            linear[i] = value <= 0.04045F ? value / 12.92F : std::pow((value + 0.055F) / 1.055F, 2.4F);
        }
        return linear;
    }();
    const float red = s_linear[size_t(colour.red)], green = s_linear[size_t(colour.green)],
                blue = s_linear[size_t(colour.blue)];
    const auto felt = [](float part) { return part > 0.008856453F ? std::cbrt(part) : 7.787038F * part + 0.13793103F; };
    const float x = felt((0.4124564F * red + 0.3575761F * green + 0.1804375F * blue) / 0.95047F);
    const float y = felt(0.2126729F * red + 0.7151522F * green + 0.0721750F * blue);
    const float z = felt((0.0193339F * red + 0.1191920F * green + 0.9503041F * blue) / 1.08883F);
    return {116 * y - 16, 500 * (x - y), 200 * (y - z)};
}

int ValueOf(ChannelMode mode, Rgb colour)
{
    const auto [low, high] = std::minmax({colour.red, colour.green, colour.blue});
    switch (mode) {
    case ChannelMode::Red:
        return colour.red;
    case ChannelMode::Green:
        return colour.green;
    case ChannelMode::Blue:
        return colour.blue;
    case ChannelMode::Hue:
        return int(RGBToHSL(colour, 255).hue * 255);
    case ChannelMode::Saturation:
        return int(RGBToHSL(colour, 255).saturation * 255);
    case ChannelMode::Lightness:
        return (low + high) / 2;
    case ChannelMode::Cyan:
        return (high - colour.red) * high / 255;
    case ChannelMode::Magenta:
        return (high - colour.green) * high / 255;
    case ChannelMode::Yellow:
        return (high - colour.blue) * high / 255;
    case ChannelMode::Black:
        return low;
    case ChannelMode::LabLightness:
        return int(ToLab(colour).lightness * 2.55F);
    case ChannelMode::LabA:
        return int(ToLab(colour).a) + 128;
    case ChannelMode::LabB:
        return int(ToLab(colour).b) + 128;
    case ChannelMode::LabAAmount:
        return 2 * std::abs(int(ToLab(colour).a));
    default:
        return 2 * std::abs(int(ToLab(colour).b));
    }
}

} // namespace

CChannelMap::CChannelMap()
    : CImageFilter({FormatBGR24, FormatBGRA32})
{
}

CDIBPtr CChannelMap::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const ChannelMode mode = static_cast<const CChannelMapParams&>(params).m_channel;
    if (mode == ChannelMode::Edges)
        return CSobel().Apply(source, StepOf<CSobelParams>(params));
    if (mode < ChannelMode::Red || mode > ChannelMode::Edges || source->Is16BitPerChannel())
        return {};
    return MapColours(*source, params, [mode](Rgb colour) {
        const int grey = uint8_t(ValueOf(mode, colour));
        return Rgb{grey, grey, grey};
    });
}

} // namespace orv
