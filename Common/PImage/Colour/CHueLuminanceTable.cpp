#include "Common/PImage/Colour/CHueLuminanceTable.h"

#include "Common/PImage/Colour/Hsl.h"

namespace orv {

CHueLuminanceTable::CHueLuminanceTable()
{
    for (size_t i = 0; i < m_table.size(); ++i) {
        const auto [red, green, blue] = HSLToRGB({float(i) / 255, 0.5F, 0.5F}, 255);
        m_table[i] = float((306 * red + 601 * green + 117 * blue + 512) >> 10) / 255;
    }
    const auto [darkest, brightest] = std::ranges::minmax(m_table);
    m_midpoint = (darkest + brightest) / 2;
}

} // namespace orv
