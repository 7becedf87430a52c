// ImageHistogram: how often each tone occurs in a picture, by channel.
#pragma once

#include "Common/PImage/CDIBPtr.h"

#include <array>
#include <cstdint>

namespace orv {

class ImageHistogram {
public:
    enum Channel { Red, Green, Blue, Luminance, ChannelCount };
    using Counts = std::array<uint32_t, 256>;

    ImageHistogram() = default;
    explicit ImageHistogram(const CDIBPtr& picture); // without data when there is none

    [[nodiscard]] bool HasData() const { return m_total > 0; }
    [[nodiscard]] const Counts& Get(Channel channel) const { return m_counts[channel]; }
    [[nodiscard]] uint32_t GetMaxCount(Channel channel) const;
    [[nodiscard]] uint64_t GetTotal() const { return m_total; } // pixels
    [[nodiscard]] bool IsGray() const { return m_isGray; }

private:
    std::array<Counts, ChannelCount> m_counts{};
    uint64_t m_total = 0;
    bool m_isGray = false;
};

} // namespace orv
