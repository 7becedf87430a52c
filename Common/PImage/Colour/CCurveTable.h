// CCurveTable, CSurfaceTable: a costly function of one or two numbers from 0 to 1, worked out once and then looked up.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <vector>

namespace orv {

// Not-a-number becomes 0.
[[nodiscard]] inline float Unit(float value)
{
    return value > 0 ? (value < 1 ? value : 1) : 0;
}

// Its points lie closer towards 0, where the curves of light are steep.
class CCurveTable {
public:
    explicit CCurveTable(const std::function<double(double)>& function);

    [[nodiscard]] float operator()(float value) const { return At(std::sqrt(Unit(value)) * s_steps); }
    void Apply(float* values, int count) const;

private:
    static constexpr int s_steps = 1024;

    [[nodiscard]] float At(float place) const
    {
        const auto& [value, slope] = m_points[size_t(int(place))];
        return value + slope * (place - float(int(place)));
    }

    std::vector<std::array<float, 2>> m_points;
};

class CSurfaceTable {
public:
    explicit CSurfaceTable(const std::function<double(double value, double amount)>& function);

    [[nodiscard]] float operator()(float value, float amount) const
    {
        const float x = std::sqrt(Unit(value)) * s_steps, y = Unit(amount) * s_steps;
        const float* at = m_points.data() + int(y) * s_stride + int(x);
        const float right = x - float(int(x)), low = at[0] + (at[1] - at[0]) * right;
        return low + (at[s_stride] + (at[s_stride + 1] - at[s_stride]) * right - low) * (y - float(int(y)));
    }

private:
    static constexpr int s_steps = 256, s_stride = s_steps + 2;

    std::vector<float> m_points;
};

[[nodiscard]] double EncodeSrgb(double light);
[[nodiscard]] double DecodeSrgb(double value);

// A tone of a finished picture under so many times the light; it nears white slowly, as on film.
[[nodiscard]] double ExposureToneCurve(double tone, double factor);
// The same for -8 to 8 stops, as an amount of 0 to 1.
[[nodiscard]] const CSurfaceTable& ExposureToneTable();
[[nodiscard]] inline float ExposureAmount(float stops)
{
    return (stops + 8) / 16;
}

} // namespace orv
