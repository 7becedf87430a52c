#include "Common/PImage/Filters/Nature/CPerlinNoise2D.h"

#include <cmath>
#include <cstdint>
#include <numbers>

namespace orv {

namespace {

float Eased(double place)
{
    return float(1 - std::cos((place - std::floor(place)) * std::numbers::pi)) / 2;
}

} // namespace

CPerlinNoise2D::CPerlinNoise2D(int width, int octaves, double baseFrequency, double persistence, double pixelScale)
    : m_width(width)
    , m_margin(2 + int(1 / baseFrequency))
{
    for (int i = 1; i <= octaves; ++i) {
        Octave octave{i * i * baseFrequency / pixelScale, float(std::pow(persistence, i))};
        if (octave.frequency > (pixelScale < 1 ? 2 : 15)) // in a preview such waves would cancel out
            break;
        for (int x = 0; x < width; ++x) {
            octave.columns.push_back(int(x * octave.frequency));
            octave.parts.push_back(Eased(x * octave.frequency));
        }
        m_octaves.push_back(std::move(octave));
    }
}

float CPerlinNoise2D::Noise(int column, int row)
{
    uint32_t bits = uint32_t(column) * 0x9E3779B1 ^ uint32_t(row) * 0x85EBCA77;
    bits = (bits ^ bits >> 15) * 0x2C1B3C6D;
    bits = (bits ^ bits >> 12) * 0x297A2D39;
    return float(int32_t(bits)) / 2147483648.0F;
}

std::vector<float> CPerlinNoise2D::Row(int y) const
{
    std::vector<float> sums(size_t(m_width), 0), lattice;
    for (const Octave& octave : m_octaves) {
        // Each lattice value is smoothed 1 2 1 both ways, so four rows have a share in this one.
        const int row = m_margin + int(y * octave.frequency), count = octave.columns.back() + 4, left = m_margin - 1;
        const float above = Eased(y * octave.frequency), below = 1 - above;
        lattice.resize(size_t(count));
        float* values = lattice.data();
        for (int i = 0; i < count; ++i)
            values[i] = below * Noise(left + i, row - 1) + (1 + below) * Noise(left + i, row)
                + (1 + above) * Noise(left + i, row + 1) + above * Noise(left + i, row + 2);
        for (int i = 0; i < count - 2; ++i)
            values[i] = (values[i] + 2 * values[i + 1] + values[i + 2]) * (octave.amplitude / 16);
        const int* column = octave.columns.data();
        const float* part = octave.parts.data();
        for (float& sum : sums) {
            const float* around = values + *column++;
            sum += around[0] + (around[1] - around[0]) * *part++;
        }
    }
    return sums;
}

} // namespace orv
