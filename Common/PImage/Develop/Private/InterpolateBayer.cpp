// Green follows the edges; red and blue follow green, as differences from it.
#include "Common/PImage/Develop/Private/MosaicTile.h"
#include "Common/PImage/Effects/CPlane.h"

namespace orv {

namespace {

using Tile = MosaicTile;
using In = const float* __restrict;
using Out = float* __restrict;

constexpr int Down = Tile::s_width, First = Tile::Inside(2), End = Tile::s_count - First;

// The middle of two opposite pairs; across a thin line, that of the pair which agrees more.
[[gnu::always_inline]] inline float Select(float a1, float a2, float b1, float b2)
{
    const float sum = a1 + a2 + b1 + b2, mean = sum / 4;
    const float lowA = std::min(a1, a2), highA = std::max(a1, a2), lowB = std::min(b1, b2), highB = std::max(b1, b2);
    const bool isLine = ((lowA > mean) & (highB < mean)) | ((highA < mean) & (lowB > mean));
    const float pair = highA - lowA < highB - lowB ? a1 + a2 : b1 + b2;
    const float middle = sum - std::min(lowA, lowB) - std::max(highA, highB);
    return (isLine ? pair : middle) / 2;
}

ORV_WIDE_VECTORS void InterpolateGreen(In colours, In s, Out green)
{
    for (int i = First; i < End; ++i) {
        const float own = s[i];
        const float bendAcross = 2 * own - s[i - 2] - s[i + 2], bendDown = 2 * own - s[i - 2 * Down] - s[i + 2 * Down];
        const float edgeAcross = std::abs(s[i - 1] - s[i + 1]) + std::abs(bendAcross);
        const float edgeDown = std::abs(s[i - Down] - s[i + Down]) + std::abs(bendDown);
        const float across = s[i - 1] + s[i + 1], down = s[i - Down] + s[i + Down];
        const float both = (bendAcross + bendDown) / 8 + (across + down) / 4;
        const float along = (edgeAcross < edgeDown ? bendAcross + across : bendDown + down) / 2;
        const float estimate = std::clamp(edgeAcross == edgeDown ? both : along, 0.0F, 1.0F);
        green[i] = colours[i] == Tile::s_green ? own : estimate;
    }
}

// Leaves nothing of use at green pixels.
ORV_WIDE_VECTORS void InterpolateRedAtBlueBlueAtRed(In colours, In s, In green, Out lessRed, Out lessBlue)
{
    for (int i = First; i < End; ++i) {
        const float own = green[i] - s[i];
        const float other = Select(green[i - Down - 1] - s[i - Down - 1], green[i + Down + 1] - s[i + Down + 1],
            green[i - Down + 1] - s[i - Down + 1], green[i + Down - 1] - s[i + Down - 1]);
        lessRed[i] = colours[i] == Tile::s_red ? own : other;
        lessBlue[i] = colours[i] == Tile::s_red ? other : own;
    }
}

ORV_WIDE_VECTORS void InterpolateAtGreen(In colours, In from, Out to)
{
    for (int i = First; i < End; ++i) {
        const float own = from[i], around = Select(from[i - Down], from[i + Down], from[i - 1], from[i + 1]);
        to[i] = colours[i] == Tile::s_green ? around : own;
    }
}

// Each of the four sides has its say, the less the more the picture changes towards it.
ORV_WIDE_VECTORS void EnhanceGreen(In colours, In s, In lessRed, In lessBlue, Out green)
{
    for (int i = First; i < End; ++i) {
        const float own = s[i];
        float sum = 0, weights = 0;
#pragma clang loop unroll(full)
        for (int side = 0; side < 4; ++side) {
            const int step = (side < 2 ? 1 : Down) * (side % 2 ? 1 : -1);
            const float next = s[i + step], beyond = s[i + 2 * step];
            const float red = lessRed[i + step], blue = lessBlue[i + step];
            const float between = next - (colours[i] == Tile::s_red ? red : blue);
            const float weight
                = 1 / (std::abs(beyond - own) + std::abs(between - own) + std::abs(next - s[i - step]) + 1.0F / 65535);
            sum += weight * (next + (own - beyond) / 2);
            weights += weight;
        }
        const float estimate = std::clamp(sum / weights, 0.0F, 1.0F);
        green[i] = colours[i] == Tile::s_green ? own : estimate;
    }
}

[[gnu::always_inline]] inline void Order(float& low, float& high)
{
    const float one = low, other = high;
    low = one < other ? one : other;
    high = one > other ? one : other;
}

// Among more than half of the values the least and the greatest can't be the median: they go, and the next one comes.
template<size_t Begin, size_t Next, size_t Count>
[[gnu::always_inline]] inline float MedianOf(std::array<float, Count>& values)
{
    if constexpr (Next - Begin == 1) {
        return values[Begin];
    } else {
#pragma clang loop unroll(full)
        for (size_t i = Begin + 1; i < Next; ++i)
            Order(values[Begin], values[i]);
#pragma clang loop unroll(full)
        for (size_t i = Begin + 2; i < Next; ++i)
            Order(values[i], values[Begin + 1]);
        return MedianOf<Begin + 2, std::min(Next + 1, Count)>(values);
    }
}

template<int Side>
[[gnu::always_inline]] inline void Medians(In from, Out to)
{
    for (int i = First; i < End; ++i) {
        std::array<float, Side * Side> values;
#pragma clang loop unroll(full)
        for (int k = 0; k < Side * Side; ++k)
            values[size_t(k)] = from[i + (k / Side - Side / 2) * Down + k % Side - Side / 2];
        to[i] = MedianOf<0, Side * Side / 2 + 2>(values);
    }
}

ORV_WIDE_VECTORS void Smooth(In from, Out to, DemosaicQuality quality)
{
    quality == DemosaicQuality::Refined ? Medians<3>(from, to) : Medians<5>(from, to);
}

} // namespace

void InterpolateBayer(MosaicTile& tile, DemosaicQuality quality)
{
    tile.scratch.resize(2);
    Tile::Plane &red = tile.scratch[0], &blue = tile.scratch[1];
    const auto followGreen = [&] {
        InterpolateRedAtBlueBlueAtRed(tile.colours, tile.samples, tile.green, red, blue);
        InterpolateAtGreen(tile.colours, red, tile.lessRed);
        InterpolateAtGreen(tile.colours, blue, tile.lessBlue);
    };
    InterpolateGreen(tile.colours, tile.samples, tile.green);
    followGreen();
    if (quality == DemosaicQuality::Fast)
        return;
    EnhanceGreen(tile.colours, tile.samples, tile.lessRed, tile.lessBlue, tile.green);
    followGreen();
    Smooth(tile.lessRed, red, quality);
    Smooth(tile.lessBlue, blue, quality);
    red.swap(tile.lessRed);
    blue.swap(tile.lessBlue);
}

} // namespace orv
