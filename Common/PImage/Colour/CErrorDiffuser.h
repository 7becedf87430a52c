// CErrorDiffuser: spreads what a palette can't show over the neighbouring pixels, so that areas keep their colour.
//
// Rows are given in order; they run to and fro, which avoids stripes.
#pragma once

#include "Common/PImage/CDIB.h"

#include <algorithm>
#include <array>
#include <vector>

namespace orv {

class CErrorDiffuser {
public:
    explicit CErrorDiffuser(int width)
        : m_now(size_t(width + 2) * 3)
        , m_next(m_now.size())
    {
    }

    // `nearest(blue, green, red)` answers a colour number, `colour(number)` what it shows. Where `keep`, if given,
    // isn't 0, the result stays as it is.
    template<typename Nearest, typename Colour>
    void MapRow(const uint8_t* from, uint8_t* to, const uint8_t* keep, const Nearest& nearest, const Colour& colour)
    {
        const int width = int(m_now.size() / 3) - 2, step = m_backwards ? -1 : 1;
        std::array<int, 3> carried{};
        for (int i = 0, x = m_backwards ? width - 1 : 0; i < width; ++i, x += step) {
            if (keep && keep[x])
                continue;
            std::array<int, 3> wanted{};
            for (size_t channel = 0; channel < 3; ++channel) {
                const int error = (carried[channel] + m_now[size_t(x + 1) * 3 + channel]) / 16;
                wanted[channel] = std::clamp(from[size_t(x) * 3 + channel] + error, 0, 255);
            }
            const int number = nearest(wanted[0], wanted[1], wanted[2]);
            to[x] = uint8_t(number);
            const ColorQuad shown = colour(number);
            const std::array<int, 3> got{shown.blue, shown.green, shown.red};
            for (size_t channel = 0; channel < 3; ++channel) {
                const int error = wanted[channel] - got[channel];
                carried[channel] = error * 7;
                m_next[size_t(x + 1 - step) * 3 + channel] += error * 3;
                m_next[size_t(x + 1) * 3 + channel] += error * 5;
                m_next[size_t(x + 1 + step) * 3 + channel] += error;
            }
        }
        std::swap(m_now, m_next);
        std::ranges::fill(m_next, 0);
        m_backwards = !m_backwards;
    }

private:
    std::vector<int> m_now, m_next; // in 16ths, with a pixel more on each side
    bool m_backwards = false;
};

} // namespace orv
