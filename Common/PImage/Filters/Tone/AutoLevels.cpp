#include "Common/PImage/Filters/Tone/AutoLevels.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/Private/FilterTools.h"

#include <ranges>

namespace orv {

namespace {

// How many levels from one end hold more than so many pixels.
template<typename Counts>
int LevelsHolding(Counts&& counts, double pixels)
{
    int levels = 0;
    for (double sum = 0; const auto count : counts) {
        if (sum > pixels)
            break;
        sum += double(count);
        ++levels;
    }
    return levels;
}

double ShareOf(uint64_t total, double percent)
{
    return std::floor(percent * 0.01 * double(total) + 0.5);
}

} // namespace

ChannelLevels FindClipLevels(
    const ImageHistogram& histogram, double darkPercent, double brightPercent, ImageHistogram::Channel channel)
{
    const std::span<const uint32_t> counts = histogram.GetFinest(channel);
    const int most = int(counts.size()) - 1;
    const int black = LevelsHolding(counts, ShareOf(histogram.GetTotal(), darkPercent));
    const int white = most - LevelsHolding(counts | std::views::reverse, ShareOf(histogram.GetTotal(), brightPercent));
    return black < white ? ChannelLevels{black * 255.0 / most, white * 255.0 / most} : ChannelLevels();
}

ChannelLevels ToWholeLevels(ChannelLevels levels)
{
    levels.m_black = std::min(std::floor(levels.m_black), 254.0);
    levels.m_white = std::max(std::floor(levels.m_white), levels.m_black + 1);
    return levels;
}

RgbLevels FindClipLevelsRGB(const ImageHistogram& histogram, double darkPercent, double brightPercent)
{
    const auto of = [&](ImageHistogram::Channel channel) {
        return FindClipLevels(histogram, darkPercent, brightPercent, channel);
    };
    return {of(ImageHistogram::Red), of(ImageHistogram::Green), of(ImageHistogram::Blue)};
}

std::optional<ShadowHighlightColors> FindShadowHighlightColors(
    const CDIBPtr& picture, double darkPercent, double brightPercent)
{
    CDIBPtr colours = picture;
    if (!colours || (colours->GetBitCount() < 24 && !IP_ConvertToWorkingFormat(colours)))
        return std::nullopt;
    struct Sum {
        uint64_t count = 0, red = 0, green = 0, blue = 0;
    };
    std::vector<Sum> sums(size_t(3 * MostOf(*colours) + 1));
    for (int y = 0; y < colours->GetHeight(); ++y)
        for (int x = 0; x < colours->GetWidth(); ++x) {
            const Rgb colour = ColourAt(*colours, x, y);
            Sum& sum = sums[size_t(colour.red + colour.green + colour.blue)];
            sum = {sum.count + 1, sum.red + uint64_t(colour.red), sum.green + uint64_t(colour.green),
                sum.blue + uint64_t(colour.blue)};
        }
    std::erase_if(sums, [](const Sum& sum) { return sum.count == 0; });
    const auto meanBeyond
        = [&, total = uint64_t(colours->GetWidth()) * uint64_t(colours->GetHeight())](double percent) {
              const auto passed
                  = size_t(LevelsHolding(sums | std::views::transform(&Sum::count), ShareOf(total, percent) - 1));
              const Sum& sum = sums[std::min(passed, sums.size() - 1)];
              const auto mean = [&](uint64_t all) { return int((all + sum.count / 2) / sum.count); };
              return Rgb{mean(sum.red), mean(sum.green), mean(sum.blue)};
          };
    const Rgb dark = meanBeyond(darkPercent);
    std::ranges::reverse(sums);
    return ShadowHighlightColors{dark, meanBeyond(brightPercent)};
}

double ExposureClipPercentFromStrength(int centredStrength)
{
    const double share = centredStrength / 100.0;
    return (share >= 0 ? std::pow(25, share) : share + 1) * 0.5 - 0.24;
}

double EstimateAutoExposure(const ImageHistogram& histogram, double brightPercent)
{
    std::vector<uint64_t> fromWhite(histogram.GetFinest(ImageHistogram::Red).size());
    for (const auto channel : {ImageHistogram::Red, ImageHistogram::Green, ImageHistogram::Blue})
        std::transform(
            fromWhite.begin(), fromWhite.end(), histogram.GetFinest(channel).rbegin(), fromWhite.begin(), std::plus());
    const int held = LevelsHolding(fromWhite, 3 * double(histogram.GetTotal()) * brightPercent * 0.01);
    const double end = (double(fromWhite.size()) - 1 - held) / double(fromWhite.size());
    return end > 0 ? -std::log2(end >= 0.04045 ? std::pow((end + 0.055) / 1.055, 2.4) : end / 12.92) : 0;
}

CDIBPtr IP_AutoLevelsGray(const CDIBPtr& source, const AutoLevelsOptions& options, const Progress& progress)
{
    const ChannelLevels ends = FindClipLevels(
        options.pHistogram ? *options.pHistogram : ImageHistogram(source), options.darkPercent, options.brightPercent);
    return IP_ApplyLevels(source, {ends.m_black, ends.m_white}, progress, options.showClipping);
}

CDIBPtr IP_AutoLevels(const CDIBPtr& source, const AutoLevelsOptions& options, const Progress& progress)
{
    if (!source || source->IsGrayscale())
        return IP_AutoLevelsGray(source, options, progress);
    const RgbLevels ends = FindClipLevelsRGB(
        options.pHistogram ? *options.pHistogram : ImageHistogram(source), options.darkPercent, options.brightPercent);
    return IP_ApplyLevelsRGB(source, ends, progress, options.showClipping);
}

} // namespace orv
