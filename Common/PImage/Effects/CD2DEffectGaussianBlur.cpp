#include "Common/PImage/Effects/CD2DEffectGaussianBlur.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace orv {

namespace {

constexpr float MostDirect = 4; // wider blurs work on a copy

std::vector<float> MakeWeights(float deviation)
{
    std::vector<float> weights{1};
    float sum = 1;
    for (int i = 1; i <= int(std::ceil(3 * deviation)); ++i) {
        weights.push_back(std::exp(-float(i * i) / (2 * deviation * deviation)));
        sum += 2 * weights.back();
    }
    for (float& weight : weights)
        weight /= sum;
    return weights;
}

// to[x] = the sum of the weighted neighbours `step` apart; `from` has them on both sides.
void WeighNeighbours(const float* from, ptrdiff_t step, float* to, int count, const std::vector<float>& weights)
{
    for (int x = 0; x < count; ++x)
        to[x] = from[x] * weights[0];
    for (size_t k = 1; k < weights.size(); ++k) {
        const float *before = from - ptrdiff_t(k) * step, *after = from + ptrdiff_t(k) * step;
        for (int x = 0; x < count; ++x)
            to[x] += (before[x] + after[x]) * weights[k];
    }
}

} // namespace

QRect CD2DEffectGaussianBlur::MapOutputRectToInputRect(size_t /*input*/, const QRect& output) const
{
    return m_reduction > 1 ? QRect() : output.adjusted(-Reach(), -Reach(), Reach(), Reach());
}

bool CD2DEffectGaussianBlur::PrepareForRender(const QRect& image, const Progress& progress)
{
    m_reduction = 1;
    while (m_reduction < 16 && m_deviation / float(m_reduction) > MostDirect)
        m_reduction *= 2;
    m_weights = MakeWeights(m_deviation / float(m_reduction));
    if (m_reduction == 1)
        return true;

    for (Plane& plane : m_reduced) {
        plane.width = (image.width() + m_reduction - 1) / m_reduction;
        plane.height = (image.height() + m_reduction - 1) / m_reduction;
        plane.values.assign(size_t(plane.width) * size_t(plane.height), 0);
    }
    if (!RenderPrepared(
            *Inputs()[0], image, [this](const EffectTile& tile) { TakeReduced(tile); }, progress))
        return false;
    for (Plane& plane : m_reduced)
        BlurReduced(plane);
    return true;
}

// Tiles begin at whole blocks, so each writes its own part.
void CD2DEffectGaussianBlur::TakeReduced(const EffectTile& tile)
{
    const int step = m_reduction, width = tile.area.width(), height = tile.area.height();
    std::vector<float> sums;
    for (int plane = 0; plane < 4; ++plane) {
        Plane& reduced = m_reduced[size_t(plane)];
        for (int y = 0; y < height; y += step) {
            const int bottom = std::min(y + step, height);
            sums.assign(size_t(width), 0);
            for (int row = y; row < bottom; ++row) {
                const float* from = tile.Row(plane, tile.area.top() + row);
                for (int x = 0; x < width; ++x)
                    sums[size_t(x)] += from[x];
            }
            float* to = &reduced.values[size_t((tile.area.top() + y) / step) * size_t(reduced.width)
                + size_t(tile.area.left() / step)];
            for (int x = 0; x < width; x += step) {
                const int right = std::min(x + step, width);
                *to++
                    = std::accumulate(sums.begin() + x, sums.begin() + right, 0.0F) / float((right - x) * (bottom - y));
            }
        }
    }
}

void CD2DEffectGaussianBlur::BlurReduced(Plane& plane) const
{
    const int reach = Reach();
    Plane across = plane;
    (void)ParallelRows(plane.height, 8, [&](int first, int end) {
        std::vector<float> row(size_t(plane.width + 2 * reach));
        for (int y = first; y < end; ++y) {
            const float* from = plane.Row(y);
            std::fill_n(row.begin(), reach, from[0]);
            std::copy_n(from, plane.width, row.begin() + reach);
            std::fill_n(row.end() - reach, reach, from[plane.width - 1]);
            WeighNeighbours(
                &row[size_t(reach)], 1, &across.values[size_t(y) * size_t(plane.width)], plane.width, m_weights);
        }
    });
    (void)ParallelRows(plane.height, 8, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            float* to = &plane.values[size_t(y) * size_t(plane.width)];
            std::fill_n(to, plane.width, 0.0F);
            for (int k = -reach; k <= reach; ++k)
                for (int x = 0; x < plane.width; ++x)
                    to[x] += across.Row(y + k)[x] * m_weights[size_t(std::abs(k))];
        }
    });
}

void CD2DEffectGaussianBlur::RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const
{
    const QRect& area = output.area;
    if (m_reduction == 1) {
        const EffectTile& input = inputs[0];
        const int stride = EffectTile::Stride(input.area.width());
        std::vector<float> columns;
        columns.resize(size_t(stride));
        for (int plane = 0; plane < 4; ++plane)
            for (int y = area.top(); y <= area.bottom(); ++y) {
                WeighNeighbours(input.Row(plane, y), stride, columns.data(), input.area.width(), m_weights);
                WeighNeighbours(&columns[size_t(Reach())], 1, output.Row(plane, y), area.width(), m_weights);
            }
        return;
    }

    // Where each pixel lies between the pixels of the copy.
    const auto place = [&](int at) { return (float(at) + 0.5F) / float(m_reduction) - 0.5F; };
    const int first = int(std::floor(place(area.left()))), count = area.width() / m_reduction + 3;
    std::vector<int> left;
    std::vector<float> across, between(size_t(count) + 1);
    for (int x = 0; x < area.width(); ++x) {
        const float column = place(area.left() + x);
        left.push_back(int(std::floor(column)) - first);
        across.push_back(column - std::floor(column));
    }
    for (int plane = 0; plane < 4; ++plane) {
        const Plane& reduced = m_reduced[size_t(plane)];
        for (int y = area.top(); y <= area.bottom(); ++y) {
            const float row = place(y), low = std::floor(row), down = row - low;
            const float *upper = reduced.Row(int(low)), *lower = reduced.Row(int(low) + 1);
            for (int i = 0; i < int(between.size()); ++i) {
                const int column = std::clamp(first + i, 0, reduced.width - 1);
                between[size_t(i)] = upper[column] + (lower[column] - upper[column]) * down;
            }
            float* to = output.Row(plane, y);
            for (int x = 0; x < area.width(); ++x) {
                const float* from = &between[size_t(left[size_t(x)])];
                to[x] = from[0] + (from[1] - from[0]) * across[size_t(x)];
            }
        }
    }
}

} // namespace orv
