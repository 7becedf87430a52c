#include "Common/PImage/Effects/Detail/PlaneDenoisers.h"

#include "Common/PImage/Effects/Luma.h"
#include "Common/PImage/Effects/PlaneFilters.h"

#include <cstring>

namespace orv {

namespace {

// Eight transforms run side by side, one in each lane. Always passed by reference: how a vector is passed by value
// depends on the processor.
using Lanes [[gnu::may_alias]] = float __attribute__((vector_size(32)));
using LaneMask = int32_t __attribute__((vector_size(32)));
using Block = Lanes[8];

constexpr int BlockSize = 8, BlockStep = 2, BlockReach = BlockSize - BlockStep;

// The transform of Arai, Agui and Nakajima leaves each frequency larger by its factor, and there and back by 8.
alignas(Lanes) constexpr float FrequencyScale[]
    = {1, 1.387039845F, 1.306562965F, 1.175875602F, 1, 0.785694958F, 0.5411961F, 0.275899379F};

[[gnu::always_inline]] inline void ToFrequencies(Block& v)
{
    const Lanes sum0 = v[0] + v[7], sum1 = v[1] + v[6], sum2 = v[2] + v[5], sum3 = v[3] + v[4];
    const Lanes diff0 = v[0] - v[7], diff1 = v[1] - v[6], diff2 = v[2] - v[5], diff3 = v[3] - v[4];

    const Lanes outer = sum0 + sum3, inner = sum1 + sum2, slope = sum0 - sum3;
    const Lanes turned = (sum1 - sum2 + slope) * 0.707106781F;
    v[0] = outer + inner;
    v[4] = outer - inner;
    v[2] = slope + turned;
    v[6] = slope - turned;

    const Lanes low = diff3 + diff2, high = diff1 + diff0, shared = (low - high) * 0.382683433F;
    const Lanes first = low * 0.5411961F + shared, second = high * 1.306562965F + shared;
    const Lanes middle = (diff2 + diff1) * 0.707106781F, plus = diff0 + middle, minus = diff0 - middle;
    v[5] = minus + first;
    v[3] = minus - first;
    v[1] = plus + second;
    v[7] = plus - second;
}

[[gnu::always_inline]] inline void FromFrequencies(Block& v)
{
    const Lanes outer = v[0] + v[4], inner = v[0] - v[4], slope = v[2] + v[6];
    const Lanes turned = (v[2] - v[6]) * 1.414213562F - slope;
    const Lanes even0 = outer + slope, even3 = outer - slope, even1 = inner + turned, even2 = inner - turned;

    const Lanes sum53 = v[5] + v[3], diff53 = v[5] - v[3], sum17 = v[1] + v[7], diff17 = v[1] - v[7];
    const Lanes shared = (diff53 + diff17) * 1.847759065F, odd0 = sum17 + sum53;
    const Lanes odd1 = shared - diff53 * 2.61312593F - odd0, odd2 = (sum17 - sum53) * 1.414213562F - odd1;
    const Lanes odd3 = shared - diff17 * 1.0823922F - odd2;
    v[0] = even0 + odd0;
    v[7] = even0 - odd0;
    v[1] = even1 + odd1;
    v[6] = even1 - odd1;
    v[2] = even2 + odd2;
    v[5] = even2 - odd2;
    v[3] = even3 + odd3;
    v[4] = even3 - odd3;
}

[[gnu::always_inline]] inline void Transpose(Block& v)
{
    for (int round = 0; round < 3; ++round) { // interleaving the halves three times is a transposition
        Block mixed;
        for (int i = 0; i < 4; ++i) {
            mixed[2 * i] = __builtin_shufflevector(v[i], v[i + 4], 0, 8, 1, 9, 2, 10, 3, 11);
            mixed[2 * i + 1] = __builtin_shufflevector(v[i], v[i + 4], 4, 12, 5, 13, 6, 14, 7, 15);
        }
        std::memcpy(v, mixed, sizeof mixed);
    }
}

// One row of blocks, in rows of planes, which are aligned for vectors. The vertical transform of a column is shared by
// all blocks that have it, there and back.
struct BlockRow {
    const float* noisy; // eight rows
    float* sums;        // eight rows, added to
    ptrdiff_t stride;
    int width;          // a multiple of eight
    const float* limit; // for each block: fainter frequencies are noise
    float* weight;      // of each block: the fewer frequencies it needs, the more it is trusted
    float* scratch;     // 16 for each column
};

ORV_WIDE_VECTORS void DenoiseBlockRow(const BlockRow& row)
{
    auto* columns = reinterpret_cast<Lanes*>(row.scratch);
    Lanes* results = columns + row.width;
    Block v;
    for (int x = 0; x < row.width; x += BlockSize) {
        for (int i = 0; i < BlockSize; ++i)
            v[i] = *reinterpret_cast<const Lanes*>(row.noisy + i * row.stride + x);
        ToFrequencies(v);
        Transpose(v);
        for (int i = 0; i < BlockSize; ++i) {
            columns[x + i] = v[i];
            results[x + i] = Lanes{};
        }
    }

    const Lanes scale = *reinterpret_cast<const Lanes*>(FrequencyScale) * 8;
    for (int x = 0; x + BlockSize <= row.width; x += BlockStep) {
        for (int i = 0; i < BlockSize; ++i)
            v[i] = columns[x + i];
        ToFrequencies(v);
        const Lanes limit = scale * row.limit[x / BlockStep];
        LaneMask count{};
        for (int i = 0; i < BlockSize; ++i) {
            LaneMask stays = __builtin_elementwise_abs(v[i]) > limit * FrequencyScale[i];
            if (i == 0)
                stays[0] = -1; // the block's mean
            count -= stays;
            v[i] = __builtin_bit_cast(Lanes, __builtin_bit_cast(LaneMask, v[i]) & stays);
        }
        const float weight = row.weight[x / BlockStep] = 1 / float(__builtin_reduce_add(count));
        FromFrequencies(v);
        for (int i = 0; i < BlockSize; ++i)
            results[x + i] += v[i] * weight;
    }

    for (int x = 0; x < row.width; x += BlockSize) {
        for (int i = 0; i < BlockSize; ++i)
            v[i] = results[x + i];
        Transpose(v);
        FromFrequencies(v);
        for (int i = 0; i < BlockSize; ++i)
            *reinterpret_cast<Lanes*>(row.sums + i * row.stride + x) += v[i];
    }
}

void DenoiseBand(
    const CPlane& noisy, const CPlane& luma, float sigma, float sigmaInWhite, const QRect& band, const CPlane& to)
{
    QRect work = Grown(band, BlockReach);
    work.setWidth((work.width() + BlockSize - 1) / BlockSize * BlockSize);
    const CPlane source = Copied(noisy, work), sums(work, 0);
    const int blocks = (work.width() - BlockReach) / BlockStep, blockRows = (work.height() - BlockReach) / BlockStep;
    const CPlane weights(QRect(0, 0, blocks, blockRows));
    const CPlane scratch(QRect(0, 0, work.width() * 2 * BlockSize, 1));
    std::vector<float> limits(static_cast<size_t>(blocks));
    std::vector<float> upper(static_cast<size_t>(work.width())), lower(upper.size());

    for (int row = 0; row < blockRows; ++row) {
        const int y = work.top() + row * BlockStep;
        luma.ReadRow(work.left(), y + 2, work.width(), upper.data());
        luma.ReadRow(work.left(), y + 5, work.width(), lower.data());
        for (size_t i = 0; i < limits.size(); ++i) {
            const float brightness = (upper[2 * i + 2] + upper[2 * i + 5] + lower[2 * i + 2] + lower[2 * i + 5]) / 4;
            limits[i] = 3 * Mix(sigma, sigmaInWhite, Limited(brightness));
        }
        DenoiseBlockRow({source.Row(y), sums.Row(y), source.Stride(), work.width(), limits.data(), weights.Row(row),
            scratch.Row(0)});
    }

    // Each square of two by two lies in the same four by four blocks.
    const auto ofFour = [](float a, float b, float c, float d) { return a + b + c + d; };
    const auto sumOfFour = [&](const CPlane& plane, QSize size, QPoint step) {
        return Combined(QRect({}, size), ofFour, plane, plane.Translated(-step), plane.Translated(-2 * step),
            plane.Translated(-3 * step));
    };
    const int squares = band.width() / BlockStep;
    const CPlane totals = sumOfFour(sumOfFour(weights, {squares, blockRows}, {1, 0}), {squares, blockRows - 3}, {0, 1});
    for (int y = band.top(); y <= band.bottom(); ++y) {
        const float *sum = sums.At(band.left(), y), *total = totals.Row((y - band.top()) / BlockStep);
        float* __restrict result = to.At(band.left(), y);
        for (int i = 0; i < squares; ++i) {
            const float factor = 1 / (total[i] * BlockSize * BlockSize);
            result[2 * i] = sum[2 * i] * factor;
            result[2 * i + 1] = sum[2 * i + 1] * factor;
        }
    }
}

// Adds the neighbours at one offset to a row's sums.
ORV_WIDE_VECTORS void AddLikeNeighbours(const float* own, ptrdiff_t stride, ptrdiff_t offset, float strictness,
    float* __restrict columns, float* __restrict sums, float* __restrict weights, int count)
{
    const float* other = own + offset;
    for (int x = -1; x <= count; ++x) {
        const float above = own[x - stride] - other[x - stride], level = own[x] - other[x],
                    below = own[x + stride] - other[x + stride];
        columns[x + 1] = above * above + level * level + below * below;
    }
    for (int x = 0; x < count; ++x) {
        // (1 - t / 8) to the eighth is near enough to e^-t.
        float weight = std::max(1 - (columns[x] + columns[x + 1] + columns[x + 2]) * (strictness / 9 / 8), 0.0F);
        weight *= weight;
        weight *= weight;
        weight *= weight;
        sums[x] += other[x] * weight;
        weights[x] += weight;
    }
}

} // namespace

CPlane DenoiseByDct(const CPlane& noisy, const CPlane& luma, float sigma, float sigmaInWhite, const QRect& area)
{
    const CPlane result(area);
    ForEachBand(area, [&](const QRect& band) { DenoiseBand(noisy, luma, sigma, sigmaInWhite, band, result); });
    return result;
}

CPlane DenoiseByPatches(const CPlane& noisy, float strictness, const QRect& area)
{
    constexpr int search = 2;
    const CPlane source = Copied(noisy, Grown(area, search + 1)), result(area);
    const int width = area.width();
    ForEachBand(area, [&](const QRect& band) {
        std::vector<float> columns(size_t(width) + 2), sums, weights;
        for (int y = band.top(); y <= band.bottom(); ++y) {
            const float* own = source.At(area.left(), y);
            sums.assign(own, own + width);
            weights.assign(size_t(width), 1);
            for (int down = -search; down <= search; ++down)
                for (int right = -search; right <= search; ++right)
                    if (down != 0 || right != 0)
                        AddLikeNeighbours(own, source.Stride(), down * source.Stride() + right, strictness,
                            columns.data(), sums.data(), weights.data(), width);
            std::ranges::transform(sums, weights, result.Row(y), std::divides());
        }
    });
    return result;
}

CPlane DenoiseByStatistics(const CPlane& noisy, float noiseVariance, const QRect& area)
{
    constexpr float radius = 4;
    const CPlane squares = Combined(noisy.Area(), std::multiplies(), noisy, noisy);
    const auto estimate = [noiseVariance](float own, float mean, float meanSquare) {
        return Mix(own, mean, noiseVariance / std::max(meanSquare - mean * mean, noiseVariance));
    };
    return Combined(area, estimate, Copied(noisy, area), BoxMean(noisy, radius, area), BoxMean(squares, radius, area));
}

} // namespace orv
