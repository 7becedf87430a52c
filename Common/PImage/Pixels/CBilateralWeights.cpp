#include "Common/PImage/Pixels/CBilateralWeights.h"

#include <cmath>
#include <numbers>

namespace orv {

namespace {

template<typename Formula>
std::vector<uint32_t> MakeTable(int range, int shift, const Formula& formula)
{
    std::vector<uint32_t> table;
    for (int difference = 0; difference <= range; ++difference)
        table.push_back(uint32_t(std::min(std::ldexp(formula(double(difference) / range), shift), 4e9)));
    return table;
}

} // namespace

void CBilateralWeights::BuildRangeTable(int shift, double width)
{
    const double half = std::max(width, 1e-6) / 2;
    m_radius = 0;
    m_tables
        = {MakeTable(m_range, shift, [half](double t) { return half / (std::numbers::pi * (t * t + half * half)); })};
}

void CBilateralWeights::BuildSpatialRangeTables(
    int shift, double base, double rangeSigma, double spatialSigma, int radius)
{
    const double range = std::max(rangeSigma, 1e-6), spread = std::max(spatialSigma, 1e-6) * std::max(radius, 1);
    m_radius = radius;
    m_tables.clear();
    for (int y = 0; y <= radius; ++y)
        for (int x = 0; x <= radius; ++x)
            m_tables.push_back(MakeTable(m_range, shift, [&](double t) {
                return std::pow(base, -0.5 * (x * x + y * y) / (spread * spread) - t * t / (range * range));
            }));
}

} // namespace orv
