// CPerlinNoise2D: smooth value noise of several octaves, row by row. Several threads may read one.
#pragma once

#include <vector>

namespace orv {

class CPerlinNoise2D {
public:
    // Octave i has (i + 1) squared times the base frequency, in waves for each pixel, and `persistence` to the power of
    // i + 1. Those finer than the pixels can show are left out.
    CPerlinNoise2D(int width, int octaves, double baseFrequency, double persistence, double pixelScale = 1);

    [[nodiscard]] std::vector<float> Row(int y) const;
    [[nodiscard]] static float Noise(int column, int row); // from -1 to 1

private:
    struct Octave {
        double frequency;
        float amplitude;
        std::vector<int> columns = {}; // of the lattice, for each pixel
        std::vector<float> parts = {}; // of the next one
    };

    int m_width, m_margin;
    std::vector<Octave> m_octaves;
};

} // namespace orv
