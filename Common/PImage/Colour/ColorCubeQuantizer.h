// ColorCubeQuantizer: maps pictures to a palette that is the same for all of them, in one pass.
//
// The palette has a few levels of each primary colour in all their combinations. Rows have 24 bits.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/PImage/Colour/CErrorDiffuser.h"

#include <array>
#include <vector>

namespace orv {

enum class Dithering { None, Ordered, ErrorDiffusion };

class ColorCubeQuantizer {
public:
    // Takes as many of the colours (8 to 256) as make a cube.
    ColorCubeQuantizer(int colours, Dithering dithering, int width);

    [[nodiscard]] const std::vector<ColorQuad>& GetPalette() const { return m_palette; }

    // `row` counts all rows; it chooses the place in the dither pattern.
    void MapRow(const uint8_t* from, uint8_t* to, int row);

private:
    [[nodiscard]] int FindNearest(int blue, int green, int red) const
    {
        return m_numbers[0][size_t(blue)] + m_numbers[1][size_t(green)] + m_numbers[2][size_t(red)];
    }

    Dithering m_dithering;
    int m_width;
    std::array<int, 3> m_levels{};                     // of blue, green and red
    std::array<std::array<uint8_t, 256>, 3> m_numbers; // what a value adds to the colour's number
    std::vector<ColorQuad> m_palette;
    CErrorDiffuser m_diffuser;
};

// Pixels of 5 bits a colour; `ordered` spreads the lost bits over a pattern.
void MapRowTo555(const uint8_t* from, uint16_t* to, int pixels, int row, bool ordered);

} // namespace orv
