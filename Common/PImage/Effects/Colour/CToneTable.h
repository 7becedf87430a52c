// CToneTable: a curve over 0 to 1 that is too dear to compute for each pixel.
#pragma once

#include "Common/PImage/Effects/Luma.h"

#include <functional>
#include <span>
#include <vector>

namespace orv {

class CToneTable {
public:
    // For loops over pixels, which take it by value.
    struct View {
        const float* values;
        float steps;

        [[nodiscard]] float operator()(float x) const
        {
            const float place = Limited(x) * steps;
            const int before = int(place);
            return Mix(values[before], values[before + 1], place - float(before));
        }
    };

    CToneTable(); // changes nothing
    explicit CToneTable(const std::function<float(float)>& curve);
    explicit CToneTable(std::span<const float> values); // evenly spread, at least one; cut to 0 to 1

    [[nodiscard]] View Curve() const { return {m_values.data(), float(m_values.size() - 2)}; }

private:
    std::vector<float> m_values; // the last one twice
};

// Between stored values and amounts of light, by the sRGB curve.
[[nodiscard]] float SrgbToLinear(float value);
[[nodiscard]] float LinearToSrgb(float light);
[[nodiscard]] CToneTable::View SrgbToLinearCurve();
[[nodiscard]] CToneTable::View LinearToSrgbCurve();

} // namespace orv
