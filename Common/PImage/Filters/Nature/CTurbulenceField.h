// CTurbulenceField: clouds of gradient noise over a picture, as SVG's feTurbulence sums them, in grey on white.
//
// They are smooth, so they are worked out on a coarser grid. Several threads may read one field.
#pragma once

#include "Common/Threads/Parallel.h"

#include <QSize>

#include <vector>

namespace orv {

class CTurbulenceField {
public:
    static constexpr float Mean = 0.75F;

    // The first octave has 101 waves less `baseFrequency` along the diagonal. False when stopped.
    [[nodiscard]] bool Make(
        QSize size, double diagonal, int octaves, float baseFrequency, int seed, const Progress& progress);
    [[nodiscard]] std::vector<float> Row(int y) const; // from 0 to 1

private:
    int m_width = 0, m_step = 1, m_columns = 0;
    std::vector<float> m_grid;
};

} // namespace orv
