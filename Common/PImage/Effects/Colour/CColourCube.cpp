#include "Common/PImage/Effects/Colour/CColourCube.h"

#include "Common/PImage/Effects/CPlane.h"

#include <cmath>
#include <cstring>

namespace orv {

namespace {

constexpr int Piece = 64;

// For each colour of a piece: where the four points of its tetrahedron lie, and their weights.
struct Tetrahedra {
    int places[4][Piece];
    float weights[4][Piece];
};

ORV_WIDE_VECTORS void Locate(
    const float* reds, const float* greens, const float* blues, int count, int levels, Tetrahedra& __restrict found)
{
    const int stepBlue = 3, stepGreen = 3 * levels, stepRed = stepGreen * levels;
    for (int i = 0; i < count; ++i) {
        int first = 0;
        const auto partOf = [&](float value, int step) {
            const float place = (value > 0 ? (value < 1 ? value : 1) : 0) * float(levels - 1);
            const int level = std::min(int(place), levels - 2);
            first += level * step;
            return place - float(level);
        };
        const float red = partOf(reds[i], stepRed), green = partOf(greens[i], stepGreen),
                    blue = partOf(blues[i], stepBlue);
        const float most = std::max(std::max(red, green), blue), least = std::min(std::min(red, green), blue);
        const float middle = red + green + blue - most - least;
        const int fourth = first + stepRed + stepGreen + stepBlue;
        found.places[0][i] = first;
        found.places[1][i] = first + (red == most ? stepRed : green == most ? stepGreen : stepBlue);
        found.places[2][i] = fourth - (blue == least ? stepBlue : green == least ? stepGreen : stepRed);
        found.places[3][i] = fourth;
        found.weights[0][i] = 1 - most;
        found.weights[1][i] = most - middle;
        found.weights[2][i] = middle - least;
        found.weights[3][i] = least;
    }
}

} // namespace

void CColourCube::Apply(float* reds, float* greens, float* blues, int count) const
{
    using Quad = float __attribute__((ext_vector_type(4)));
    const auto load = [data = m_data.data()](int place) {
        Quad point;
        std::memcpy(&point, data + place, sizeof point);
        return point;
    };
    for (Tetrahedra found; count > 0; count -= Piece) {
        Locate(reds, greens, blues, std::min(count, Piece), m_levels, found);
        for (int i = 0; i < std::min(count, Piece); ++i) {
            Quad sum = load(found.places[3][i] - 1).yzwx * found.weights[3][i]; // nothing follows the last point
            for (int corner = 0; corner < 3; ++corner)
                sum += load(found.places[corner][i]) * found.weights[corner][i];
            *reds++ = sum.x;
            *greens++ = sum.y;
            *blues++ = sum.z;
        }
    }
}

CColourCube::CColourCube(int levels, const std::function<TileColour(TileColour)>& formula)
    : m_levels(levels)
    , m_data(NumbersFor(levels))
{
    const auto value = [levels](int level) { return float(level) / float(levels - 1); };
    (void)ParallelRows(levels * levels, levels, [&](int first, int end) {
        float* to = &m_data[size_t(first) * size_t(levels) * 3];
        for (int row = first; row < end; ++row)
            for (int blue = 0; blue < levels; ++blue) {
                const TileColour colour = formula({value(row / levels), value(row % levels), value(blue)});
                to = std::ranges::copy(std::array{colour.red, colour.green, colour.blue}, to).out;
            }
    });
}

size_t CColourCube::NumbersFor(int levels)
{
    return levels < 2 || levels > MostLevels ? 0 : size_t(levels * levels * levels) * 3;
}

std::shared_ptr<const CColourCube> CColourCube::FromData(int levels, std::vector<float> data)
{
    if (data.empty() || data.size() != NumbersFor(levels))
        return nullptr;
    std::ranges::replace_if(
        data, [](float value) { return !std::isfinite(value); }, 0);
    CColourCube cube;
    cube.m_levels = levels;
    cube.m_data = std::move(data);
    return std::make_shared<const CColourCube>(std::move(cube));
}

} // namespace orv
