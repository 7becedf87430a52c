// CColourCube: a look-up table from every colour to another, as a grid of equally many levels for each channel.
#pragma once

#include "Common/PImage/Effects/TilePixels.h"

namespace orv {

class CColourCube {
public:
    static constexpr int MostLevels = 256;

    // `formula` is asked for each point of the grid, on several threads.
    CColourCube(int levels, const std::function<TileColour(TileColour)>& formula);

    // Red, green and blue of each point; the blue level counts fastest, the red one slowest. Null unless there are 2 to
    // MostLevels and the numbers are as many as that takes.
    [[nodiscard]] static std::shared_ptr<const CColourCube> FromData(int levels, std::vector<float> data);
    [[nodiscard]] static size_t NumbersFor(int levels); // 0 for a number of levels that no table has

    [[nodiscard]] int Levels() const { return m_levels; }
    [[nodiscard]] const std::vector<float>& Data() const { return m_data; }
    bool operator==(const CColourCube&) const = default;

    // Between the four points of the tetrahedron around the colour: greys then depend on grey points alone.
    [[nodiscard]] TileColour At(TileColour colour) const
    {
        const auto last = float(m_levels - 1);
        const TileColour place = EachChannel([last](float value) { return Limited(value) * last; }, colour);
        const int red = std::min(int(place.red), m_levels - 2), green = std::min(int(place.green), m_levels - 2),
                  blue = std::min(int(place.blue), m_levels - 2);
        const TileColour part{place.red - float(red), place.green - float(green), place.blue - float(blue)};
        const int stepBlue = 3, stepGreen = 3 * m_levels, stepRed = stepGreen * m_levels;

        const float most = part.Most(), least = part.Least(), middle = part.red + part.green + part.blue - most - least;
        const int stepOfMost = part.red == most ? stepRed : part.green == most ? stepGreen : stepBlue;
        const int stepOfLeast = part.blue == least ? stepBlue : part.green == least ? stepGreen : stepRed;
        const int first = red * stepRed + green * stepGreen + blue * stepBlue,
                  fourth = first + stepRed + stepGreen + stepBlue;
        const float* data = m_data.data();
        const auto channel = [&](int i) {
            return data[first + i] * (1 - most) + data[first + stepOfMost + i] * (most - middle)
                + data[fourth - stepOfLeast + i] * (middle - least) + data[fourth + i] * least;
        };
        return {channel(0), channel(1), channel(2)};
    }

    void Apply(float* reds, float* greens, float* blues, int count) const; // the same for a row, several times as fast

private:
    CColourCube() = default;

    int m_levels = 0;
    std::vector<float> m_data;
};

} // namespace orv
