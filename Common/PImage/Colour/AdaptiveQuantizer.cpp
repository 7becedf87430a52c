#include "Common/PImage/Colour/AdaptiveQuantizer.h"

#include <algorithm>
#include <array>

namespace orv {

namespace {

// Blue, green and red, as buffers hold them. Green counts finer: the eye does too.
constexpr std::array<int, 3> Bits{5, 6, 5};
constexpr std::array<int, 3> Cells{32, 64, 32};
constexpr std::array<int, 3> Weights{8, 12, 16};
constexpr int CellCount = 32 * 64 * 32;

int CellOf(int blue, int green, int red)
{
    return (blue >> 3) << 11 | (green >> 2) << 5 | red >> 3;
}

using Histogram = std::vector<AdaptiveQuantizer::Cell>;

struct Box {
    std::array<int, 3> low{0, 0, 0}, high{31, 63, 31};
    int colours = 0; // occupied cells

    [[nodiscard]] int Length(int axis) const
    {
        return (high[size_t(axis)] - low[size_t(axis)]) << (8 - Bits[size_t(axis)]);
    }
    [[nodiscard]] int64_t Volume() const
    {
        int64_t sum = 0;
        for (int axis = 0; axis < 3; ++axis)
            sum += int64_t(Length(axis)) * Length(axis) * Weights[size_t(axis)] * Weights[size_t(axis)];
        return sum;
    }

    template<typename Visit>
    void ForEach(const Histogram& histogram, const Visit& visit) const
    {
        for (int blue = low[0]; blue <= high[0]; ++blue)
            for (int green = low[1]; green <= high[1]; ++green)
                for (int red = low[2]; red <= high[2]; ++red)
                    if (const auto& cell = histogram[size_t(blue << 11 | green << 5 | red)]; cell.count > 0)
                        visit(std::array{blue, green, red}, cell);
    }

    void Shrink(const Histogram& histogram)
    {
        Box tight{{Cells[0], Cells[1], Cells[2]}, {-1, -1, -1}};
        ForEach(histogram, [&](const std::array<int, 3>& cell, const AdaptiveQuantizer::Cell&) {
            ++tight.colours;
            for (size_t axis = 0; axis < 3; ++axis) {
                tight.low[axis] = std::min(tight.low[axis], cell[axis]);
                tight.high[axis] = std::max(tight.high[axis], cell[axis]);
            }
        });
        *this = tight;
    }

    [[nodiscard]] ColorQuad Mean(const Histogram& histogram) const
    {
        AdaptiveQuantizer::Cell all;
        ForEach(histogram, [&](const std::array<int, 3>&, const AdaptiveQuantizer::Cell& cell) {
            all.count += cell.count;
            for (size_t channel = 0; channel < 3; ++channel)
                all.sums[channel] += cell.sums[channel];
        });
        const auto mean = [&](size_t channel) { return uint8_t((all.sums[channel] + all.count / 2) / all.count); };
        return all.count ? ColorQuad{mean(0), mean(1), mean(2)} : ColorQuad{};
    }
};

std::vector<ColorQuad> ChooseColours(const Histogram& histogram, int count)
{
    std::vector<Box> boxes(1);
    boxes[0].Shrink(histogram);
    while (int(boxes.size()) < count) {
        // First where many colours are, then where they differ most.
        const bool byCount = int(boxes.size()) * 2 <= count;
        const auto rank = [&](const Box& box) { return box.Volume() == 0 ? 0 : byCount ? box.colours : box.Volume(); };
        const auto largest = std::ranges::max_element(boxes, {}, rank);
        if (rank(*largest) == 0)
            break;
        int axis = 1;
        for (const int other : {2, 0})
            if (largest->Length(other) * Weights[size_t(other)] > largest->Length(axis) * Weights[size_t(axis)])
                axis = other;
        Box upper = *largest;
        const int middle = (largest->low[size_t(axis)] + largest->high[size_t(axis)]) / 2;
        largest->high[size_t(axis)] = middle;
        upper.low[size_t(axis)] = middle + 1;
        largest->Shrink(histogram);
        upper.Shrink(histogram);
        boxes.push_back(upper);
    }
    std::vector<ColorQuad> colours;
    for (const Box& box : boxes)
        colours.push_back(box.Mean(histogram));
    return colours;
}

} // namespace

AdaptiveQuantizer::AdaptiveQuantizer(int width)
    : m_width(width)
    , m_histogram(CellCount)
    , m_diffuser(width)
{
}

void AdaptiveQuantizer::CountColours(const uint8_t* row)
{
    for (int x = 0; x < m_width; ++x, row += 3)
        m_histogram[size_t(CellOf(row[0], row[1], row[2]))].Add(row);
}

void AdaptiveQuantizer::SelectColours(int count)
{
    SetPalette(ChooseColours(m_histogram, count));
}

void AdaptiveQuantizer::SetPalette(std::span<const ColorQuad> colours)
{
    m_palette.assign(colours.begin(), colours.end());
    m_nearest.assign(CellCount, -1);
}

int AdaptiveQuantizer::FindNearest(int blue, int green, int red)
{
    int16_t& cell = m_nearest[size_t(CellOf(blue, green, red))];
    if (cell < 0)
        cell = int16_t(std::ranges::min_element(m_palette, {}, [&](const ColorQuad& colour) {
            const int b = (colour.blue - blue) * Weights[0], g = (colour.green - green) * Weights[1],
                      r = (colour.red - red) * Weights[2];
            return b * b + g * g + r * r;
        }) - m_palette.begin());
    return cell;
}

void AdaptiveQuantizer::MapRow(const uint8_t* from, uint8_t* to, const uint8_t* keep)
{
    m_diffuser.MapRow(
        from, to, keep, [this](int blue, int green, int red) { return FindNearest(blue, green, red); },
        [this](int number) { return m_palette[size_t(number)]; });
}

} // namespace orv
