#include "Common/PImage/Filters/Artistic/COilPaint.h"

#include "Common/PImage/Private/FilterTools.h"

#include <array>
#include <bit>

namespace orv {

namespace {

// The pixels under the brush, by their tone. Moving the brush costs a column, not its whole square.
class CToneCount {
public:
    explicit CToneCount(int tones)
        : m_shift(tones > 255 ? 5 : 8 - int(std::bit_width(unsigned(std::max(tones, 2) - 1))))
    {
    }

    void Count(Rgb colour, int times)
    {
        const auto tone = size_t((2 * colour.red + 5 * colour.green + colour.blue) >> (3 + m_shift));
        m_counts[tone] += times;
        m_sums[tone][0] += colour.red * times;
        m_sums[tone][1] += colour.green * times;
        m_sums[tone][2] += colour.blue * times;
    }

    // Of equally common tones the darkest.
    [[nodiscard]] Rgb CommonestColour() const
    {
        const auto most = std::max_element(m_counts.begin(), m_counts.begin() + (256 >> m_shift));
        const auto& sums = m_sums[size_t(most - m_counts.begin())];
        return {int(sums[0] / *most), int(sums[1] / *most), int(sums[2] / *most)};
    }

private:
    int m_shift; // from a brightness to its tone
    std::array<int, 256> m_counts{};
    std::array<std::array<int64_t, 3>, 256> m_sums{};
};

Rgb Enliven(Rgb colour, int vibrance)
{
    // The more room the channel has in that direction, the further it goes.
    const auto push = [vibrance](int& value, int far, int near) {
        const int room = vibrance > 0 ? 240 - value : value;
        value = std::clamp(value + vibrance * (room > 100 ? far : room > 60 ? near : 0), 0, 255);
    };
    if (colour.blue > colour.red && colour.blue > colour.green)
        push(colour.blue, 10, 5);
    else if (colour.red > colour.green)
        push(colour.red, 6, 3);
    else
        push(colour.green, 3, 1);
    return colour;
}

} // namespace

COilPaint::COilPaint()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr COilPaint::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const COilPaintParams&>(params);
    if (source->GetPixelFormat() != FormatBGR24)
        return {};
    const int width = source->GetWidth(), height = source->GetHeight();
    const int reach = std::clamp(wanted.m_brushWidth * LineWidth(*source), 0, std::max(width, height));
    return MakeRows(*source, params, [&](int y, uint8_t* to) {
        CToneCount brush(wanted.m_intensity);
        const int first = std::max(y - reach, 0), last = std::min(y + reach, height - 1);
        const auto countColumn = [&, stride = source->GetStride()](int x, int times) {
            if (x < 0 || x >= width)
                return;
            const uint8_t* pixel = source->GetScanLine(first) + 3 * x;
            for (int row = first; row <= last; ++row, pixel += stride)
                brush.Count(LoadRgb(pixel), times);
        };
        for (int x = 0; x < reach; ++x)
            countColumn(x, 1);
        for (int x = 0; x < width; ++x) {
            countColumn(x + reach, 1);
            countColumn(x - reach - 1, -1);
            StoreRgb(Enliven(brush.CommonestColour(), wanted.m_vibrance), to + 3 * x);
        }
    });
}

} // namespace orv
