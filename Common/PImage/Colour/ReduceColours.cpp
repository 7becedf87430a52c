#include "Common/PImage/Colour/ReduceColours.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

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

using Histogram = std::vector<uint32_t>;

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
                    if (const uint32_t count = histogram[size_t(blue << 11 | green << 5 | red)])
                        visit(std::array{blue, green, red}, count);
    }

    void Shrink(const Histogram& histogram)
    {
        Box tight{{Cells[0], Cells[1], Cells[2]}, {-1, -1, -1}};
        ForEach(histogram, [&](const std::array<int, 3>& cell, uint32_t) {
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
        std::array<uint64_t, 3> sums{};
        uint64_t all = 0;
        ForEach(histogram, [&](const std::array<int, 3>& cell, uint32_t count) {
            for (size_t axis = 0; axis < 3; ++axis)
                sums[axis] += uint64_t((cell[axis] << (8 - Bits[axis])) + (1 << (8 - Bits[axis])) / 2) * count;
            all += count;
        });
        return all ? ColorQuad{uint8_t(sums[0] / all), uint8_t(sums[1] / all), uint8_t(sums[2] / all)} : ColorQuad{};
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

// The nearest colour of each cell, found when it is first asked for.
class CNearest {
public:
    explicit CNearest(const std::vector<ColorQuad>& colours)
        : m_colours(colours)
        , m_cells(CellCount, -1)
    {
    }

    int operator()(int blue, int green, int red)
    {
        int16_t& cell = m_cells[size_t(CellOf(blue, green, red))];
        if (cell < 0)
            cell = int16_t(std::ranges::min_element(m_colours, {}, [&](const ColorQuad& colour) {
                const int b = (colour.blue - blue) * Weights[0], g = (colour.green - green) * Weights[1],
                          r = (colour.red - red) * Weights[2];
                return b * b + g * g + r * r;
            }) - m_colours.begin());
        return cell;
    }

private:
    const std::vector<ColorQuad>& m_colours;
    std::vector<int16_t> m_cells;
};

} // namespace

ReducedPicture ReduceColours(const CDIBPtr& source, int colourCount, const Progress& progress)
{
    const bool hasAlpha = source && source->HasAlpha() && !IP_IsOpaque(source);
    const CDIBPtr alpha = hasAlpha ? IP_ConvertPixelFormat(source, FormatBGRA32) : CDIBPtr();
    const CDIBPtr pixels = IP_ConvertPixelFormat(hasAlpha ? IP_FlattenAlphaOnWhite(source) : source, FormatBGR24);
    if (pixels.IsEmpty())
        return {};
    const int width = pixels->GetWidth(), height = pixels->GetHeight();

    Histogram histogram(CellCount);
    for (int y = 0; y < height; ++y) {
        const uint8_t* row = pixels->GetScanLine(y);
        for (int x = 0; x < width; ++x, row += 3)
            ++histogram[size_t(CellOf(row[0], row[1], row[2]))];
    }
    std::vector<ColorQuad> colours = ChooseColours(histogram, colourCount - hasAlpha);
    const auto used = colours.size();
    ReducedPicture result;
    if (hasAlpha)
        result.transparent = int(used);
    colours.resize(256);
    result.dib = CDIBFactory::GetInstance()->GetDIB(width, height, 8, 256, colours.data());
    if (result.dib.IsEmpty())
        return {};

    const std::vector<ColorQuad> chosen(colours.begin(), colours.begin() + ptrdiff_t(used));
    CNearest nearest(chosen);
    // Errors for the next row, in 16ths, with a pixel more on each side. Rows run to and fro.
    std::vector<int> now(size_t(width + 2) * 3), next(now.size());
    for (int line = 0; line < height; ++line) {
        const int y = height - 1 - line, step = line % 2 ? -1 : 1;
        const uint8_t* row = pixels->GetScanLine(y);
        const uint8_t* opacity = hasAlpha ? alpha->GetScanLine(y) : nullptr;
        uint8_t* to = result.dib->GetScanLine(y);
        std::array<int, 3> carried{};
        for (int i = 0, x = step > 0 ? 0 : width - 1; i < width; ++i, x += step) {
            if (opacity && opacity[4 * x + 3] < 128) {
                to[x] = uint8_t(result.transparent);
                continue;
            }
            std::array<int, 3> wanted{};
            for (int channel = 0; channel < 3; ++channel)
                wanted[size_t(channel)] = std::clamp(
                    row[3 * x + channel] + (carried[size_t(channel)] + now[size_t((x + 1) * 3 + channel)]) / 16, 0,
                    255);
            const int index = nearest(wanted[0], wanted[1], wanted[2]);
            to[x] = uint8_t(index);
            const ColorQuad& colour = chosen[size_t(index)];
            const std::array<int, 3> got{colour.blue, colour.green, colour.red};
            for (int channel = 0; channel < 3; ++channel) {
                const int error = wanted[size_t(channel)] - got[size_t(channel)];
                carried[size_t(channel)] = error * 7;
                next[size_t((x + 1 - step) * 3 + channel)] += error * 3;
                next[size_t((x + 1) * 3 + channel)] += error * 5;
                next[size_t((x + 1 + step) * 3 + channel)] += error;
            }
        }
        std::swap(now, next);
        std::ranges::fill(next, 0);
        if (progress && line % 64 == 0 && !progress(line, height))
            return {};
    }
    return result;
}

} // namespace orv
