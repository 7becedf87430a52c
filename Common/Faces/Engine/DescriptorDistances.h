#pragma once

#include <cstddef>

constexpr size_t QueriesAtOnce = 4;

// The squared distances of each query to `count` rows of 128 values that lie one behind the other.
void MeasureDescriptors(const float* const (&queries)[QueriesAtOnce], const float* rows, size_t count,
    float* const (&distances)[QueriesAtOnce]);
