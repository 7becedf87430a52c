// CHueLuminanceTable: how bright a half-saturated colour of each hue looks, from yellow's 0.69 to blue's 0.31.
#pragma once

#include <array>

namespace orv {

class CHueLuminanceTable {
public:
    CHueLuminanceTable();

    [[nodiscard]] float operator[](int hueStep) const { return m_table[size_t(hueStep)]; } // 0 to 255, both red
    [[nodiscard]] float Midpoint() const { return m_midpoint; }

private:
    std::array<float, 256> m_table{};
    float m_midpoint = 0;
};

} // namespace orv
