#include "Common/PImage/Filters/Geometry/EnhanceEdges.h"

#include "Common/PImage/Filters/Geometry/CResample.h"
#include "Common/PImage/Filters/Geometry/ResampleKernels.h"
#include "Common/PImage/Private/SampleRows.h"

#include <cmath>

namespace orv {

namespace {

// Values count from 0 to 255 here, whatever the buffer holds.
constexpr float SmallestEdge = 8;

float Spline(float distance)
{
    const float x = std::abs(distance);
    return x < 0.5F ? 0.75F - x * x : x < 1.5F ? 0.5F * (1.5F - x) * (1.5F - x) : 0;
}

// How one column or row of the result lies in the source.
struct Place {
    Place(int index, int from, int to)
    {
        const float centre = (float(index) + 0.5F) * float(from) / float(to) - 0.5F;
        const int nearest = std::clamp(int(std::lround(centre)), 0, from - 1);
        offset = centre - float(nearest);
        const ResampleKernel& lanczos = KernelOf(IPR_LANCZOS);
        const auto weigh
            = [&](float distance) { return std::abs(distance) < 3 ? float(lanczos.weight(std::abs(distance))) : 0; };
        for (int k = -2; k <= 2; ++k) {
            pixels[size_t(k + 2)] = std::clamp(nearest + k, 0, from - 1);
            crisp[size_t(k + 2)] = weigh(offset - float(k));
        }
        const int sixth = offset < 0 ? -3 : 3; // on the side where the centre lies
        pixels[5] = std::clamp(nearest + sixth, 0, from - 1);
        crisp[5] = weigh(offset - float(sixth));
        for (int k = -1; k <= 1; ++k)
            soft[size_t(k + 1)] = Spline(offset - float(k));
    }

    float offset;               // from the nearest pixel
    std::array<int, 6> pixels;  // the nearest and two on each side, and a sixth
    std::array<float, 6> crisp; // their weights for a value in between
    std::array<float, 3> soft;  // those of the middle three for a slope
};

std::vector<Place> MakePlaces(int from, int to)
{
    std::vector<Place> places;
    for (int i = 0; i < to; ++i)
        places.emplace_back(i, from, to);
    return places;
}

// The source around one pixel of the result, in one colour.
class CNeighbourhood {
public:
    CNeighbourhood(const Place& column, const Place& row)
        : m_column(column)
        , m_row(row)
    {
    }

    template<typename Sample>
    void Read(const std::array<const Sample*, 6>& rows, int channels, int channel)
    {
        constexpr float scale = sizeof(Sample) == 1 ? 1 : 1 / 257.0F;
        for (size_t y = 0; y < 5; ++y)
            for (size_t x = 0; x < 5; ++x)
                m_values[y][x] = float(rows[y][m_column.pixels[x] * channels + channel]) * scale;
        lowest = highest = m_values[2][2];
        for (size_t y = 1; y < 4; ++y)
            for (size_t x = 1; x < 4; ++x) {
                lowest = std::min(lowest, m_values[y][x]);
                highest = std::max(highest, m_values[y][x]);
            }
    }

    // How many values are one of the two extremes: many in drawings and letters, few in grain.
    [[nodiscard]] int CountExtremes() const
    {
        int count = 0;
        for (const auto& row : m_values)
            for (const float value : row)
                count += value == lowest || value == highest;
        return count;
    }

    struct Slope {
        float x = 0, y = 0;
        [[nodiscard]] float Size() const { return std::hypot(x, y); }
    };
    template<typename Measure>
    [[nodiscard]] Slope GetSlope(const Measure& measure) const
    {
        Slope slope;
        for (size_t y = 0; y < 3; ++y)
            for (size_t x = 0; x < 3; ++x) {
                const float weight = m_row.soft[y] * m_column.soft[x];
                slope.x += weight * measure(m_values[y + 1][x + 2] - m_values[y + 1][x]);
                slope.y += weight * measure(m_values[y + 2][x + 1] - m_values[y][x + 1]);
            }
        return slope;
    }

    // At a distance from the result's pixel, in source pixels.
    [[nodiscard]] float At(float x, float y) const
    {
        const float column = 2 + m_column.offset + x, row = 2 + m_row.offset + y;
        const int nearestX = int(std::lround(column)), nearestY = int(std::lround(row));
        float sum = 0;
        for (int i = nearestY - 1; i <= nearestY + 1; ++i)
            for (int k = nearestX - 1; k <= nearestX + 1; ++k)
                sum += Spline(row - float(i)) * Spline(column - float(k))
                    * m_values[size_t(std::clamp(i, 0, 4))][size_t(std::clamp(k, 0, 4))];
        return sum;
    }

    float lowest = 0, highest = 0; // of the nine in the middle

private:
    const Place &m_column, &m_row;
    std::array<std::array<float, 5>, 5> m_values{};
};

// Whether the nine pixels around a place differ enough to be worth a closer look.
template<typename Sample>
bool HasEdge(const std::array<const Sample*, 6>& rows, const Place& column, int channels, int channel)
{
    Sample lowest = rows[2][column.pixels[2] * channels + channel], highest = lowest;
    for (size_t y = 1; y < 4; ++y)
        for (size_t x = 1; x < 4; ++x) {
            const Sample value = rows[y][column.pixels[x] * channels + channel];
            lowest = std::min(lowest, value);
            highest = std::max(highest, value);
        }
    return highest - lowest > int(SmallestEdge) * (sizeof(Sample) == 1 ? 1 : 257);
}

template<typename Sample>
float CrispValue(
    const std::array<const Sample*, 6>& rows, const Place& column, const Place& row, int channels, int channel)
{
    constexpr float scale = sizeof(Sample) == 1 ? 1 : 1 / 257.0F;
    float sum = 0;
    for (size_t y = 0; y < 6; ++y)
        for (size_t x = 0; x < 6; ++x)
            sum += row.crisp[y] * column.crisp[x] * float(rows[y][column.pixels[x] * channels + channel]);
    return sum * scale;
}

// The smallest edge that counts. Grain in skin must not become wrinkles.
float Threshold(uint8_t red, uint8_t green, uint8_t blue)
{
    static const auto lights = [] {
        std::array<float, 256> table{};
        for (size_t i = 0; i < table.size(); ++i)
            table[i] = 106 * std::log10(float(i) + 1);
        return table;
    }();
    const auto light = [](uint8_t value) { return lights[value]; };
    const float a = light(red) - light(green), b = light(blue) - (light(red) + light(green)) / 2;
    const float strength = std::hypot(a, b), angle = std::atan2(a, b) * 57.29578F;
    if (a > 130 || strength < 5 || strength > 130 || angle < 110 || angle > 170)
        return SmallestEdge;
    const bool isSkin = (strength >= 10 && strength <= 60 && angle >= 120 && angle <= 150)
        || (strength >= 20 && strength <= 120 && angle >= 140 && angle <= 160);
    return isSkin ? 24 : 16;
}

// Smoothed along the edge, sharpened across it. `share`: how much of it to take.
float AlongEdge(
    const CNeighbourhood& around, const CNeighbourhood::Slope& slope, float allSlope, float sharpness, float& share)
{
    const float size = slope.Size(), across = slope.x / size, down = slope.y / size;
    // `along` steps along the edge and `aside` steps across.
    const auto at = [&](float along, float aside) {
        return around.At(-along * down + aside * across, along * across + aside * down);
    };
    const float middle = at(0, 0), before = at(-1, 0), after = at(1, 0);
    const float bend = std::min(std::abs(2 * middle - before - after) / 384, 1.0F);
    const float strength = std::min(size / 144 + bend, 1.0F);
    share = std::min(strength * std::pow(size / allSlope, 4.0F), 1.0F);
    const float centre = bend + 1 / 3.0F, sides = (1 - centre) / 2, own = sharpness / 3 + 1 + strength + bend;
    const float line = sides * (before + after) + centre * middle;
    const float beside = sides * (at(-1, -1) + at(1, -1) + at(-1, 1) + at(1, 1)) + centre * (at(0, -1) + at(0, 1));
    return own * line + (1 - own) / 2 * beside;
}

template<typename Sample>
float Enhance(const CNeighbourhood& around, float value, float threshold, float sharpness, const auto& crispValue)
{
    const auto all = around.GetSlope([](float difference) { return std::abs(difference); });
    const float slope = all.Size();
    if (slope <= threshold)
        return value;

    const float extremes = float(around.CountExtremes() - 2) * 1.2F;
    const float full = extremes * extremes + 64 + std::max(0.5F - sharpness, 0.0F) * 128;
    const float part = slope >= full ? 1 : (slope - threshold) / (full - threshold);
    float result = value + part * (crispValue() - value);

    const float edge = std::max(48 - std::max(0.5F - sharpness, 0.0F) * 48, 24.0F);
    auto direction = all;
    if (slope > edge) {
        direction = around.GetSlope([](float difference) { return difference; });
        if (direction.Size() > edge) {
            float share = 0;
            const float smooth = AlongEdge(around, direction, slope, sharpness, share);
            result += share * (smooth - result);
        }
    }
    if (result > around.highest) {
        const float back = std::min(std::hypot(direction.x / (all.x + 1), direction.y / (all.y + 1)), 1.0F);
        result += back * (around.highest - result);
    }
    return result;
}

} // namespace

bool EnhanceEdges(const CDIB& source, CDIB& enlarged, float sharpness, bool protectSkin, const Progress& progress)
{
    const auto columns = MakePlaces(source.GetWidth(), enlarged.GetWidth());
    const auto lines = MakePlaces(source.GetHeight(), enlarged.GetHeight());
    const int channels = source.GetChannelCount();
    return WithSamples(source, [&]<typename Sample>(Sample) {
        constexpr float scale = sizeof(Sample) == 1 ? 1 : 257;
        constexpr int red = sizeof(Sample) == 1 ? 2 : 0;
        const auto rows = [&](int first, int end) {
            for (int y = first; y < end; ++y) {
                const Place& row = lines[size_t(y)];
                std::array<const Sample*, 6> from;
                for (size_t k = 0; k < 6; ++k)
                    from[k] = RowOf<Sample>(source, row.pixels[k]);
                Sample* pixel = RowOf<Sample>(enlarged, y);
                for (int x = 0; x < enlarged.GetWidth(); ++x, pixel += channels) {
                    const Place& column = columns[size_t(x)];
                    std::array<bool, 3> hasEdge{};
                    for (int channel = 0; channel < 3; ++channel)
                        hasEdge[size_t(channel)] = HasEdge(from, column, channels, channel);
                    if (!hasEdge[0] && !hasEdge[1] && !hasEdge[2])
                        continue;
                    const float threshold = protectSkin ? Threshold(ToSample<uint8_t>(pixel[red]),
                                                ToSample<uint8_t>(pixel[1]), ToSample<uint8_t>(pixel[2 - red]))
                                                        : SmallestEdge;
                    CNeighbourhood around(column, row);
                    for (int channel = 0; channel < 3; ++channel) {
                        if (!hasEdge[size_t(channel)])
                            continue;
                        around.Read(from, channels, channel);
                        if (around.highest - around.lowest <= threshold)
                            continue;
                        const float value = Enhance<Sample>(around, float(pixel[channel]) / scale, threshold, sharpness,
                            [&] { return CrispValue(from, column, row, channels, channel); });
                        pixel[channel] = Sample(std::clamp(value * scale + 0.5F, 0.0F, float(Sample(~0))));
                    }
                }
            }
        };
        return ParallelRows(enlarged.GetHeight(), 8, rows, progress);
    });
}

} // namespace orv
