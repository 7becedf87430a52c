// Weighted sums of rows and of neighbours in a row: the work of all resampling.
//
// Every processor gives the same results, with vectors as long as it has.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace orv {

// Which pixels of a line make each pixel of the result: `taps` neighbours from `first` on.
struct LineWeights {
    int taps = 0;
    std::vector<int> first;
    std::vector<float> weights; // `taps` for each result pixel
};

// to[i] = the sum of rows[k][i] * weights[k]
void SumOfRows(const uint8_t* const* rows, const float* weights, int taps, float* to, size_t count);
void SumOfRows(const uint16_t* const* rows, const float* weights, int taps, float* to, size_t count);

// Pixels of 1, 3 or 4 channels. `row` has a number more than its pixels need.
void SumOfPixels(const float* row, const LineWeights& weights, int channels, float* to);

// Rounded, and cut off at the ends of their range.
void ToSamples(const float* from, uint8_t* to, size_t count);
void ToSamples(const float* from, uint16_t* to, size_t count);

} // namespace orv
