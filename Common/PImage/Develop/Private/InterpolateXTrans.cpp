// Two estimates, one along the rows and one along the columns, are mixed by how noisy their colours come out: the
// linear estimate of least mean square error, after Zhang and Wu.
#include "Common/PImage/Develop/Private/MosaicTile.h"
#include "Common/PImage/Effects/CPlane.h"

namespace orv {

namespace {

using Tile = MosaicTile;
using In = const float* __restrict;
using Out = float* __restrict;

constexpr int Down = Tile::s_width, First = Tile::Inside(8), End = Tile::s_count - First;

// How the green of one place in the pattern comes from the pixels before and behind it.
struct GreenRule {
    GreenRule(const float* colour, int along, int aside)
    {
        for (const int step : {-along, along}) {
            if (colour[2 * step] == *colour)
                alike.push_back(2 * step);
            else
                for (const int offset : {2 * step - aside, 2 * step + aside})
                    if (colour[offset] == *colour)
                        alike.push_back(offset);

            if (colour[step] == Tile::s_green)
                greens.insert(greens.end(), 2, step); // counts twice
            else if (colour[2 * step] == Tile::s_green)
                greens.push_back(2 * step);
            else
                for (const int offset : {step - aside, step + aside})
                    if (colour[offset] == Tile::s_green)
                        greens.push_back(offset);
        }
    }

    [[nodiscard]] float At(const float* sample) const
    {
        float sum = 0, low = 1, high = 0, bend = 0;
        for (const int offset : greens) {
            sum += sample[offset];
            low = std::min(low, sample[offset]);
            high = std::max(high, sample[offset]);
        }
        for (const int offset : alike)
            bend += *sample - sample[offset];
        return std::clamp(sum / float(greens.size()) + bend / float(4 * std::max<size_t>(alike.size(), 1)), low, high);
    }

    std::vector<int> greens, alike; // offsets
};

void EstimateGreen(Tile& tile, int along, int aside, float* green)
{
    constexpr int period = Mosaic::s_period;
    const float* samples = tile.samples;
    std::copy_n(samples, Tile::s_count, green);
    for (int top = 2; top < 2 + period; ++top)
        for (int left = 2; left < 2 + period; ++left) {
            const float* colour = tile.colours.data() + top * Down + left;
            const GreenRule rule(colour, along, aside);
            for (int y = top; y < Tile::s_height - 2 && *colour != Tile::s_green && !rule.greens.empty(); y += period)
                for (int x = left; x < Tile::s_width - 2; x += period)
                    green[y * Down + x] = rule.At(samples + y * Down + x);
        }
}

// Green less one colour: as it is at that colour's pixels, elsewhere the mean of those around.
ORV_WIDE_VECTORS void Spread(In colours, float colour, In green, In other, Out less)
{
    for (int i = Tile::Inside(1); i < Tile::s_count - Tile::Inside(1); ++i) {
        float sum = 0, count = 1e-9F;
#pragma clang loop unroll(full)
        for (int k = 0; k < 9; ++k) {
            const int at = i + (k / 3 - 1) * Down + k % 3 - 1;
            const float weight = colours[at] == colour ? 1 : 0;
            sum += weight * (green[at] - other[at]);
            count += weight;
        }
        const float own = green[i] - other[i], mean = sum / count;
        less[i] = colours[i] == colour ? own : mean;
    }
}

// One difference from green, seen in one direction.
struct Difference {
    float *raw, *smooth, *signal, *noise; // the latter two are variances
};

ORV_WIDE_VECTORS void Measure(In raw, int step, Out smooth, Out signal, Out noise)
{
    constexpr std::array gauss{0.10315262F, 0.099978946F, 0.091031864F, 0.07786368F, 0.06256522F, 0.04722671F,
        0.03348875F, 0.022308318F, 0.013960188F};
    for (int i = First; i < End; ++i) {
        float sum = gauss[0] * raw[i];
#pragma clang loop unroll(full)
        for (int k = 1; k <= 8; ++k)
            sum += gauss[size_t(k)] * (raw[i - k * step] + raw[i + k * step]);
        smooth[i] = sum;
    }
    for (int i = First; i < End; ++i) {
        float sum = 0, squares = 0, errors = 0;
#pragma clang loop unroll(full)
        for (int k = -4; k <= 4; ++k) {
            const float value = smooth[i + k * step], change = value - smooth[i], error = raw[i + k * step] - value;
            sum += change;
            squares += change * change;
            errors += error * error;
        }
        signal[i] = std::max(squares - sum * sum / 9, 0.0F) + 1e-7F;
        noise[i] = errors + 1e-7F;
    }
}

} // namespace

void InterpolateXTrans(MosaicTile& tile)
{
    enum { Across, Upright };
    tile.scratch.resize(19);
    auto unused = tile.scratch.begin();
    float* const greens[]{*unused++, *unused++};
    float* const own = *unused++; // red at red pixels, blue at blue ones
    Difference differences[2][2]; // of red and of blue, in each direction
    for (const int direction : {Across, Upright}) {
        const int step = direction == Across ? 1 : Down;
        EstimateGreen(tile, step, 1 + Down - step, greens[direction]);
        for (const int colour : {0, 1}) {
            const Difference& one = differences[colour][direction] = {*unused++, *unused++, *unused++, *unused++};
            Spread(tile.colours, colour ? Tile::s_blue : Tile::s_red, greens[direction], tile.samples, one.raw);
            Measure(one.raw, step, one.smooth, one.signal, one.noise);
        }
    }

    const float *colours = tile.colours, *samples = tile.samples;
    float* const green = tile.green;
    const auto noiseOf = [&](int colour, int i) {
        return differences[colour][Across].noise[i] + differences[colour][Upright].noise[i];
    };
    for (int i = First; i < End; ++i) {
        green[i] = samples[i];
        if (colours[i] == Tile::s_green)
            continue;
        const Difference* judge = differences[noiseOf(0, i) > noiseOf(1, i) ? 0 : 1]; // where edges show more
        const Difference* mine = differences[colours[i] == Tile::s_red ? 0 : 1];
        float estimates[2], doubts[2];
        for (const int d : {Across, Upright}) {
            const float signal = judge[d].signal[i], noise = judge[d].noise[i];
            estimates[d] = std::lerp(mine[d].smooth[i], mine[d].raw[i], signal / (signal + noise));
            doubts[d] = signal * noise / (signal + noise);
        }
        const float upright = judge[Across].noise[i] / (judge[Across].noise[i] + judge[Upright].noise[i]);
        green[i] = greens[Across][i] + (greens[Upright][i] - greens[Across][i]) * upright;
        own[i] = green[i]
            - (doubts[Upright] * estimates[Across] + doubts[Across] * estimates[Upright])
                / (doubts[Across] + doubts[Upright]);
    }
    Spread(colours, Tile::s_red, green, own, tile.lessRed);
    Spread(colours, Tile::s_blue, green, own, tile.lessBlue);
}

} // namespace orv
