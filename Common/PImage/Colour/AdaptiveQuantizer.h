// AdaptiveQuantizer: finds the palette that suits a picture and maps the picture to it.
//
// Either count the colours of all rows and select, or set a palette; then map the rows in order. Rows have 24 bits.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/PImage/Colour/CErrorDiffuser.h"

#include <span>
#include <vector>

namespace orv {

class AdaptiveQuantizer {
public:
    // Similar colours, and what they are on average.
    struct Cell {
        uint64_t count = 0;
        std::array<uint64_t, 3> sums{};

        void Add(const uint8_t* pixel)
        {
            ++count;
            for (size_t channel = 0; channel < 3; ++channel)
                sums[channel] += pixel[channel];
        }
    };

    explicit AdaptiveQuantizer(int width);

    void CountColours(const uint8_t* row);
    void SelectColours(int count); // median cut; fewer when the picture has fewer
    void SetPalette(std::span<const ColorQuad> colours);
    [[nodiscard]] const std::vector<ColorQuad>& GetPalette() const { return m_palette; }

    // One byte a pixel: the colour's number. `keep`: see CErrorDiffuser.
    void MapRow(const uint8_t* from, uint8_t* to, const uint8_t* keep = nullptr);

private:
    [[nodiscard]] int FindNearest(int blue, int green, int red);

    int m_width;
    std::vector<Cell> m_histogram;
    std::vector<ColorQuad> m_palette;
    std::vector<int16_t> m_nearest; // for each cell of the histogram, -1 until it is first asked for
    CErrorDiffuser m_diffuser;
};

} // namespace orv
