#include "Common/PImage/Filters/Colour/CAutoColor.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Tone/AutoLevels.h"
#include "Common/PImage/Private/FilterTools.h"

#include <numeric>

namespace orv {

namespace {

// Adds up `measure(colour, alpha)`, in levels of 255, row by row: the sum doesn't depend on the threads.
template<typename Measure>
std::array<double, 4> SumOver(const CDIB& picture, const Measure& measure)
{
    std::vector<std::array<double, 4>> rows(size_t(picture.GetHeight()));
    const auto add = [](std::array<double, 4> sum, const std::array<double, 4>& more) {
        std::ranges::transform(sum, more, sum.begin(), std::plus());
        return sum;
    };
    WithSamples(picture, [&]<typename Sample>(Sample) {
        ForEachRow(picture, [&, channels = picture.GetChannelCount(), unit = 255.0 / Sample(~0)](int y) {
            const Sample* pixel = RowOf<Sample>(picture, y);
            std::array<double, 4> sum{};
            for (int x = 0; x < picture.GetWidth(); ++x, pixel += channels) {
                const Rgb colour = LoadRgb(pixel);
                sum = add(sum,
                    measure(colour.red * unit, colour.green * unit, colour.blue * unit,
                        channels == 4 ? pixel[3] * unit : 255));
            }
            rows[size_t(y)] = sum;
        });
    });
    return std::accumulate(rows.begin(), rows.end(), std::array<double, 4>(), add);
}

CDIBPtr InColour(CDIBPtr picture)
{
    return picture && (picture->GetBitCount() >= 24 || IP_ConvertToWorkingFormat(picture)) ? picture : CDIBPtr();
}

} // namespace

CAutoColor::CAutoColor()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CAutoColor::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CAutoColorParams>(params);
    const auto levels = FindClipLevelsRGB(wanted.m_pHistogram ? *wanted.m_pHistogram : ImageHistogram(source),
        wanted.m_lowStrength, wanted.m_highStrength);
    const int most = MostOf(*source);
    const auto table = [&](const ChannelLevels& ends) {
        return MakeChannelTable(most,
            [&](int value) { return (value * 255.0 / most - ends.m_black) / (ends.m_white - ends.m_black) * most; });
    };
    const std::vector<int> red = table(levels[0]), green = table(levels[1]), blue = table(levels[2]);
    return MapColours(*source, params, [&](Rgb colour) {
        const Rgb wide{red[size_t(colour.red)], green[size_t(colour.green)], blue[size_t(colour.blue)]};
        // Some of the change in brightness is taken back.
        const float change = 0.3F * float(wide.red - colour.red) + 0.59F * float(wide.green - colour.green)
            + 0.11F * float(wide.blue - colour.blue);
        const auto held = [&](int value, float share) { return std::clamp(value - int(share * change), 0, most); };
        const Rgb result{held(wide.red, 0.3F), held(wide.green, 0.59F), held(wide.blue, 0.11F)};
        return wanted.m_showClipping ? MarkClipped(colour, result, most) : result;
    });
}

std::optional<ChannelFactors> EstimateWhiteBalance(const CDIBPtr& picture)
{
    const CDIBPtr colours = InColour(picture);
    if (!colours)
        return std::nullopt;
    const ImageHistogram histogram(colours);
    std::array<uint64_t, 256> below{};
    std::inclusive_scan(histogram.Get(ImageHistogram::Luminance).begin(),
        histogram.Get(ImageHistogram::Luminance).end(), below.begin(), std::plus(), uint64_t());
    const auto levelAt = [&](uint64_t count) { return double(std::ranges::lower_bound(below, count) - below.begin()); };
    const double low = levelAt(below[254] * 4 / 5), high = levelAt(below[254]);

    const auto luma = [](double red, double green, double blue) { return 0.299 * red + 0.587 * green + 0.114 * blue; };
    const auto [red, green, blue, weights]
        = SumOver(*colours, [&](double r, double g, double b, double) -> std::array<double, 4> {
              const double y = luma(r, g, b);
              if (y <= low || y >= high || std::min({r, g, b}) <= 0 || std::max({r, g, b}) >= 255)
                  return {};
              const double weight
                  = y * y / (((r - y) * (r - y) + (g - y) * (g - y) + (b - y) * (b - y)) / (255 * 255) + 0.02);
              return {r * weight, g * weight, b * weight, weight};
          });
    const double grey = luma(red, green, blue);
    return weights > 0 ? ChannelFactors{float(red / grey), float(green / grey), float(blue / grey)} : ChannelFactors();
}

std::optional<ChannelFactors> GreyWorldGains(const CDIBPtr& picture, bool withAlpha)
{
    const CDIBPtr colours = InColour(picture);
    if (!colours)
        return std::nullopt;
    const auto [red, green, blue, alpha] = SumOver(*colours, [](double r, double g, double b, double a) {
        return std::array{r, g, b, a};
    });
    const auto gain = [strongest = std::max({red, green, blue, withAlpha ? alpha : 0})](
                          double sum) { return sum > 0 ? float(strongest / sum) : 1; };
    return ChannelFactors{gain(red), gain(green), gain(blue), withAlpha ? gain(alpha) : 1};
}

} // namespace orv
