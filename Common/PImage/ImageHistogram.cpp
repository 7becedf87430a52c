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
    const size_t levels = colours->Is16BitPerChannel() ? 65536 : 256;
    FineCounts all;
    all.fill(std::vector<uint32_t>(levels));
    const auto rows = [&](int first, int end) {
        FineCounts counts;
        counts.fill(std::vector<uint32_t>(levels));
        WithSamples(*colours, [&]<typename Sample>(Sample) {
            for (int y = first; y < end; ++y)
                for (int x = 0; x < width; ++x) {
                    const Rgb colour = LoadRgb(RowOf<Sample>(*colours, y) + x * channels);
                    ++counts[Red][size_t(colour.red)];
                    ++counts[Green][size_t(colour.green)];
                    ++counts[Blue][size_t(colour.blue)];
                    ++counts[Luminance][size_t((colour.red * 306 + colour.green * 601 + colour.blue * 117) >> 10)];
                }
        });
        const std::scoped_lock lock(mutex);
        for (size_t i = 0; i < counts.size(); ++i)
            std::ranges::transform(all[i], counts[i], all[i].begin(), std::plus());
    };
    if (!ParallelRows(colours->GetHeight(), levels > 256 ? 256 : 64, rows))
        return;
    m_total = uint64_t(width) * uint64_t(colours->GetHeight());
    for (size_t i = 0; i < all.size(); ++i)
        for (size_t level = 0; level < levels; ++level)
            m_counts[i][levels > 256 ? (level + 128) / 257 : level] += all[i][level];
    if (levels > 256)
        m_fine = std::make_shared<const FineCounts>(std::move(all));
}

std::span<const uint32_t> ImageHistogram::GetFinest(Channel channel) const
{
    if (m_fine)
        return (*m_fine)[channel];
    return m_counts[channel];
}

uint32_t ImageHistogram::GetMaxCount(Channel channel) const
{
    return std::ranges::max(m_counts[channel]);
}

} // namespace orv
