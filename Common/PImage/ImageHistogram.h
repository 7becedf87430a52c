// ImageHistogram: how often each tone occurs in a picture, by channel.
#pragma once

#include "Common/PImage/CDIBPtr.h"

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace orv {

class ImageHistogram {
public:
    enum Channel { Red, Green, Blue, Luminance, ChannelCount };
    using Counts = std::array<uint32_t, 256>;

    ImageHistogram() = default;
    explicit ImageHistogram(const CDIBPtr& picture); // without data when there is none

    [[nodiscard]] bool HasData() const { return m_total > 0; }
    [[nodiscard]] const Counts& Get(Channel channel) const { return m_counts[channel]; }
    // As fine as the picture: 65536 counts of one with 16 bits a channel. A dark one may have all of its tones in three
    // of the 256.
    [[nodiscard]] std::span<const uint32_t> GetFinest(Channel channel) const;
    [[nodiscard]] uint32_t GetMaxCount(Channel channel) const;
    [[nodiscard]] uint64_t GetTotal() const { return m_total; } // pixels
    [[nodiscard]] bool IsGray() const { return m_isGray; }

private:
    using FineCounts = std::array<std::vector<uint32_t>, ChannelCount>;

    std::array<Counts, ChannelCount> m_counts{};
    std::shared_ptr<const FineCounts> m_fine;
    uint64_t m_total = 0;
    bool m_isGray = false;
};

} // namespace orv
