#include "Common/PImage/ImageHistogram.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/Private/FilterRows.h"

#include <algorithm>
#include <mutex>

namespace orv {

ImageHistogram::ImageHistogram(const CDIBPtr& picture)
{
    if (!picture)
        return;
    m_isGray = picture->IsGrayscale();
    const CDIBPtr colours = picture->GetBitCount() >= 24 ? picture : IP_ConvertPixelFormat(picture, FormatBGR24);
    if (!colours)
        return;
    std::mutex mutex;
    const int width = colours->GetWidth(), channels = colours->GetChannelCount();
    const auto rows = [&](int first, int end) {
        std::array<Counts, ChannelCount> counts{};
        WithSamples(*colours, [&]<typename Sample>(Sample) {
            const auto level = [](int value) { return size_t(sizeof(Sample) == 1 ? value : (value + 128) / 257); };
            for (int y = first; y < end; ++y)
                for (int x = 0; x < width; ++x) {
                    const Rgb colour = LoadRgb(RowOf<Sample>(*colours, y) + x * channels);
                    const size_t red = level(colour.red), green = level(colour.green), blue = level(colour.blue);
                    ++counts[Red][red];
                    ++counts[Green][green];
                    ++counts[Blue][blue];
                    ++counts[Luminance][(red * 306 + green * 601 + blue * 117) >> 10];
                }
        });
        const std::scoped_lock lock(mutex);
        for (size_t i = 0; i < counts.size(); ++i)
            std::ranges::transform(m_counts[i], counts[i], m_counts[i].begin(), std::plus());
    };
    if (ParallelRows(colours->GetHeight(), 64, rows))
        m_total = uint64_t(width) * uint64_t(colours->GetHeight());
}

uint32_t ImageHistogram::GetMaxCount(Channel channel) const
{
    return std::ranges::max(m_counts[channel]);
}

} // namespace orv
