#include "Common/PImage/Filters/Nature/CTurbulenceField.h"

#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Private/FilterTools.h"

#include <numeric>

namespace orv {

namespace {

using Channels = float __attribute__((ext_vector_type(4))); // red, green, blue, alpha

class CLattice {
public:
    explicit CLattice(int seed)
    {
        CDice dice(seed);
        std::iota(m_order.begin(), m_order.end(), 0);
        for (size_t i = 0; i < 256; ++i) {
            std::swap(m_order[i], m_order[size_t(dice.Throw(256))]);
            for (int channel = 0; channel < 4; ++channel) {
                const auto angle = float(dice.Between(0, 360) * Degree);
                m_across[i][channel] = std::cos(angle);
                m_up[i][channel] = std::sin(angle);
            }
        }
    }

    [[nodiscard]] Channels Noise(double x, double y) const
    {
        const auto column = size_t(x), row = size_t(y);
        const auto right = float(x - double(column)), above = float(y - double(row));
        const auto corner = [&](size_t across, size_t up) {
            const size_t index = m_order[(m_order[(column + across) % 256] + row + up) % 256];
            return m_across[index] * (right - float(across)) + m_up[index] * (above - float(up));
        };
        const auto mix
            = [](Channels a, Channels b, float part) { return a + (b - a) * (part * part * (3 - 2 * part)); };
        return mix(mix(corner(0, 0), corner(1, 0), right), mix(corner(0, 1), corner(1, 1), right), above);
    }

private:
    std::array<uint8_t, 256> m_order{};
    std::array<Channels, 256> m_across{}, m_up{};
};

} // namespace

bool CTurbulenceField::Make(
    QSize size, double diagonal, int octaves, float baseFrequency, int seed, const Progress& progress)
{
    const double frequency = (101 - baseFrequency) / std::max(diagonal, 1.0);
    m_width = size.width();
    m_step = std::clamp(int(1 / (frequency * (1 << (octaves - 1)) * 8)), 1, 64);
    m_columns = m_width / m_step + 2;
    const int rows = size.height() / m_step + 2;
    m_grid.resize(size_t(m_columns) * size_t(rows));
    const CLattice lattice(seed);
    return EachRow(
        rows, progress,
        [&](int row) {
            for (int column = 0; column < m_columns; ++column) {
                Channels sum = 0;
                for (int waves = 1; waves < 1 << octaves; waves *= 2)
                    sum += lattice.Noise(
                               column * m_step * frequency * waves + 0.37, row * m_step * frequency * waves + 0.61)
                        / float(waves);
                const Channels colour = (sum + 1) / 2;
                m_grid[size_t(row) * size_t(m_columns) + size_t(column)] = std::clamp(
                    1 - colour.w * (1 - 0.3F * colour.x - 0.59F * colour.y - 0.11F * colour.z), 0.0F, 1.0F);
            }
        },
        4);
}

std::vector<float> CTurbulenceField::Row(int y) const
{
    const float *below = m_grid.data() + ptrdiff_t(y / m_step) * m_columns, *above = below + m_columns;
    const auto at = [&, part = float(y % m_step) / float(m_step)](
                        int column) { return below[column] + (above[column] - below[column]) * part; };
    std::vector<float> row(size_t(m_width + m_step));
    float* to = row.data();
    for (int column = 0; column * m_step < m_width; ++column) {
        const float first = at(column), rise = (at(column + 1) - first) / float(m_step);
        for (int i = 0; i < m_step; ++i)
            *to++ = first + rise * float(i);
    }
    return row;
}

} // namespace orv
