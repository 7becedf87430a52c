#include "Common/PImage/Colour/CCurveTable.h"

namespace orv {

CCurveTable::CCurveTable(const std::function<double(double)>& function)
    : m_points(s_steps + 1)
{
    for (int i = s_steps; i >= 0; --i) {
        const auto value = float(function(double(i * i) / (s_steps * s_steps)));
        m_points[size_t(i)] = {value, i < s_steps ? m_points[size_t(i) + 1][0] - value : 0};
    }
}

void CCurveTable::Apply(float* values, int count) const
{
    for (int i = 0; i < count; ++i) // apart, so that the roots are taken several at a time
        values[i] = std::sqrt(Unit(values[i])) * s_steps;
    for (int i = 0; i < count; ++i)
        values[i] = At(values[i]);
}

CSurfaceTable::CSurfaceTable(const std::function<double(double, double)>& function)
    : m_points(size_t(s_stride) * s_stride)
{
    for (int y = 0; y <= s_steps; ++y)
        for (int x = 0; x <= s_steps; ++x)
            m_points[size_t(y * s_stride + x)]
                = float(function(double(x * x) / (s_steps * s_steps), double(y) / s_steps));
}

double EncodeSrgb(double light)
{
    return light <= 0.0031308 ? light * 12.92 : 1.055 * std::pow(light, 1 / 2.4) - 0.055;
}

double DecodeSrgb(double value)
{
    return value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4);
}

double ExposureToneCurve(double tone, double factor)
{
    const double range = std::log(500.0);
    return std::min(
        std::cbrt(std::log1p(std::expm1(range * tone * tone * tone) * factor * factor * factor) / range), 1.0);
}

const CSurfaceTable& ExposureToneTable()
{
    static const CSurfaceTable s_table(
        [](double tone, double amount) { return ExposureToneCurve(tone, std::exp2(amount * 16 - 8)); });
    return s_table;
}

} // namespace orv
