#include "Common/PImage/Filters/Noise/PatchDenoiser.h"

#include <cmath>
#include <cstring>

namespace orv {

namespace {

// A patch of 5 by 5 is known by its six lowest frequencies; it is compared with those in a disc around it.
constexpr int s_reach = 4, s_border = s_reach + 2, s_frequencies = 6;
constexpr int s_tileWidth = 128, s_tileHeight = 48, s_stride = s_tileWidth + 2 * s_border + 4,
              s_rows = s_tileHeight + 2 * s_border;
constexpr int s_lanes = 8;

// All count from the corner of the border around the tile.
struct Tile {
    float values[s_rows][s_stride];
    float across[3][s_rows][s_stride];
    float patches[s_rows][s_frequencies][s_stride];
};

int Mirrored(int place, int size)
{
    return std::clamp(place < 0 ? -place : place >= size ? 2 * size - 2 - place : place, 0, size - 1);
}

// The first three rows of the cosine transform of five values, `step` apart.
[[gnu::always_inline]] inline std::array<float, 3> Frequencies(const float* at, int step)
{
    const float a = at[-2 * step], b = at[-step], c = at[0], d = at[step], e = at[2 * step];
    return {0.4472136F * (a + b + c + d + e), 0.6015009F * (a - e) + 0.3717480F * (b - d),
        0.5116673F * (a + e) - 0.1954395F * (b + d) - 0.6324555F * c};
}

ORV_WIDE_VECTORS void DescribePatches(Tile& tile, int height)
{
    for (int y = 0; y < height + 2 * s_border; ++y) {
        for (int x = 2; x < s_stride - 2; ++x) {
            const auto row = Frequencies(&tile.values[y][x], 1);
            for (size_t u = 0; u < 3; ++u)
                tile.across[u][y][x] = 0.1F * row[u];
        }
    }
    for (int y = 2; y < height + 2 * s_border - 2; ++y) {
        auto& to = tile.patches[y];
#pragma clang loop vectorize(assume_safety)
        for (int x = 2; x < s_stride - 2; ++x) {
            const auto level = Frequencies(&tile.across[0][y][x], s_stride),
                       slope = Frequencies(&tile.across[1][y][x], s_stride);
            to[0][x] = level[0];
            to[1][x] = level[1];
            to[2][x] = level[2];
            to[3][x] = slope[0];
            to[4][x] = slope[1];
            to[5][x] = Frequencies(&tile.across[2][y][x], s_stride)[0];
        }
    }
}

using Lanes = float __attribute__((ext_vector_type(s_lanes)));
using UnalignedLanes [[gnu::aligned(4)]] = Lanes;
#define LANES(at) (*reinterpret_cast<const UnalignedLanes*>(at))

// exp(-4 * part) for a part from 0 to 1, within a thousandth; 0 beyond.
#define FADING(part, result)                                                                                           \
    result = 1 - part * (0.99557F - part * (0.46589F - part * 0.10257F));                                              \
    result *= result;                                                                                                  \
    result = part <= 1 ? result * result : 0

// Rows of planes are padded, so whole lanes may be read and written.
ORV_WIDE_VECTORS void FilterRow(const Tile& tile, int y, int width, const float* mask, PatchNoise noise, float* to)
{
    const auto& own = tile.patches[y];
    for (int x = s_border; x < s_border + width; x += s_lanes) {
        Lanes patch[s_frequencies], fading;
        for (int i = 0; i < s_frequencies; ++i)
            patch[i] = LANES(&own[i][x]);
        const Lanes light = patch[0] * patch[0] / (8 * noise.range * noise.range);
        FADING(light, fading);
        Lanes sigma = noise.sigma * fading;
        if (mask)
            sigma *= LANES(mask + x - s_border) * LANES(mask + x - s_border);
        const Lanes strictness = 1 / (4 * s_frequencies * sigma * sigma + 1e-20F);

        Lanes sum = 0, weights = 0;
        for (int dy = -s_reach; dy <= s_reach; ++dy) {
            const int across = dy == 0 ? 4 : std::abs(dy) == 4 ? 0 : std::abs(dy) == 3 ? 2 : 3;
            for (int other = x - across; other <= x + across; ++other) {
                Lanes distance = 0, weight;
                for (int i = 0; i < s_frequencies; ++i) {
                    const Lanes apart = patch[i] - LANES(&tile.patches[y + dy][i][other]);
                    distance += apart * apart;
                }
                distance *= strictness;
                FADING(distance, weight);
                weights += weight;
                sum += weight * LANES(&tile.values[y + dy][other]);
            }
        }
        const Lanes value = LANES(&tile.values[y][x]);
        *reinterpret_cast<UnalignedLanes*>(to + x - s_border)
            = sigma > 0 ? value + noise.strength * fading * (sum / weights - value) : value;
    }
}

} // namespace

CPlane DenoisePlane(const CPlane& noisy, const CPlane& mask, const PatchNoise& noise, const Progress& progress)
{
    const int width = noisy.Width(), height = noisy.Area().height();
    const int columns = (width + s_tileWidth - 1) / s_tileWidth, rows = (height + s_tileHeight - 1) / s_tileHeight;
    const CPlane clean(noisy.Area());
    const auto tiles = [&](int first, int end) {
        const auto tile = std::make_unique_for_overwrite<Tile>();
        for (int index = first; index < end; ++index) {
            const QRect area
                = QRect(index % columns * s_tileWidth, index / columns * s_tileHeight, s_tileWidth, s_tileHeight)
                & noisy.Area();
            const int left = area.left() - s_border;
            for (int y = 0; y < area.height() + 2 * s_border; ++y) {
                const float* from = noisy.Row(Mirrored(area.top() - s_border + y, height));
                if (left >= 0 && left + s_stride <= width)
                    std::memcpy(tile->values[y], from + left, sizeof tile->values[y]);
                else
                    for (int x = 0; x < s_stride; ++x)
                        tile->values[y][x] = from[Mirrored(left + x, width)];
            }
            DescribePatches(*tile, area.height());
            for (int y = area.top(); y <= area.bottom(); ++y)
                FilterRow(*tile, y - area.top() + s_border, area.width(),
                    mask.Area().isEmpty() ? nullptr : mask.At(area.left(), y), noise, clean.At(area.left(), y));
        }
    };
    return ParallelRows(columns * rows, 4, tiles, progress) ? clean : CPlane();
}

CPlane ReducePlane(const CPlane& plane)
{
    const int width = plane.Width();
    const CPlane reduced(QRect(0, 0, (width + 1) / 2, (plane.Area().height() + 1) / 2));
    ForEachBand(reduced.Area(), [&](const QRect& band) {
        std::vector<float> padded(size_t(width) + 4);
        float* sums = padded.data() + 2;
        for (int y = band.top(); y <= band.bottom(); ++y) {
            const float *a = plane.NearestRow(2 * y - 2), *b = plane.NearestRow(2 * y - 1), *c = plane.Row(2 * y),
                        *d = plane.NearestRow(2 * y + 1), *e = plane.NearestRow(2 * y + 2);
            for (int x = 0; x < width; ++x)
                sums[x] = a[x] + e[x] + 5 * (b[x] + d[x]) + 8 * c[x];
            sums[-2] = sums[-1] = sums[0];
            sums[width + 1] = sums[width] = sums[width - 1];
            float* to = reduced.Row(y);
            for (int x = 0, count = reduced.Width(); x < count; ++x)
                to[x] = (sums[2 * x - 2] + sums[2 * x + 2] + 5 * (sums[2 * x - 1] + sums[2 * x + 1]) + 8 * sums[2 * x])
                    * (1.0F / 400);
        }
    });
    return reduced;
}

void AddExpanded(const CPlane& reduced, const CPlane& to)
{
    const int width = reduced.Width();
    ForEachBand(to.Area(), [&](const QRect& band) {
        std::vector<float> padded(size_t(width) + 2);
        float* mixed = padded.data() + 1;
        for (int y = band.top(); y <= band.bottom(); ++y) {
            const float *above = reduced.NearestRow(y / 2 - 1), *own = reduced.Row(y / 2),
                        *below = reduced.NearestRow(y / 2 + 1);
            const auto [a, b, c] = y % 2 ? std::array{0.0F, 0.5F, 0.5F} : std::array{0.1F, 0.8F, 0.1F};
            for (int x = 0; x < width; ++x)
                mixed[x] = a * above[x] + b * own[x] + c * below[x];
            mixed[-1] = mixed[0];
            mixed[width] = mixed[width - 1];
            float* row = to.Row(y);
            for (int x = 0; x < width; ++x) { // an odd row ends in its padding
                row[2 * x] += 0.1F * (mixed[x - 1] + mixed[x + 1]) + 0.8F * mixed[x];
                row[2 * x + 1] += 0.5F * (mixed[x] + mixed[x + 1]);
            }
        }
    });
}

} // namespace orv
