// CBilateralWeights: the mean of a sample's neighbours in which those count most that are like it. Whole numbers only.
//
// Build one of the two kinds of table; any number of threads may then ask for means.
#pragma once

#include <QPoint>
#include <QSize>

#include <cstdint>
#include <span>
#include <vector>

namespace orv {

class CBilateralWeights {
public:
    explicit CBilateralWeights(uint16_t largestSample)
        : m_range(largestSample)
    {
    }

    // A weight of 1 is 2 to the power of `shift`. Widths and sigmas are parts of the range, and of the radius.
    void BuildRangeTable(int shift, double width); // Cauchy's bell, wherever the neighbour lies
    void BuildSpatialRangeTables(int shift, double base, double rangeSigma, double spatialSigma, int radius);

    // `rows[0]` is the sample's own row. Only neighbours count that lie in the picture and aren't 0 in `mask`, a square
    // of `radius` around the sample.
    template<typename Sample>
    [[nodiscard]] Sample Average(
        const Sample* const* rows, QPoint at, QSize size, int radius, std::span<const int> mask) const
    {
        const int own = rows[0][at.x()];
        uint64_t weights = 0, total = 0;
        for (int y = std::max(-radius, -at.y()); y <= std::min(radius, size.height() - 1 - at.y()); ++y)
            for (int x = std::max(-radius, -at.x()); x <= std::min(radius, size.width() - 1 - at.x()); ++x)
                if (mask[size_t((y + radius) * (2 * radius + 1) + x + radius)] != 0) {
                    const int neighbour = rows[y][at.x() + x];
                    const size_t table = m_radius == 0 ? 0 : size_t(std::abs(y) * (m_radius + 1) + std::abs(x));
                    const uint64_t weight = m_tables[table][size_t(std::abs(own - neighbour))];
                    weights += weight;
                    total += weight * uint64_t(neighbour);
                }
        return Sample(weights == 0 ? uint64_t(own) : (total + weights / 2) / weights);
    }

private:
    int m_range, m_radius = 0;
    std::vector<std::vector<uint32_t>> m_tables; // for each offset, by difference
};

} // namespace orv
