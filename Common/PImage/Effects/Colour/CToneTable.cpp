#include "Common/PImage/Effects/Colour/CToneTable.h"

#include <cmath>

namespace orv {

CToneTable::CToneTable()
    : m_values{0, 1, 1}
{
}

CToneTable::CToneTable(const std::function<float(float)>& curve)
{
    constexpr int steps = 255 * 16; // every value of 8 bits has an entry of its own
    m_values.reserve(steps + 2);
    for (int i = 0; i <= steps; ++i)
        m_values.push_back(curve(float(i) / steps));
    m_values.push_back(m_values.back());
}

CToneTable::CToneTable(std::span<const float> values)
{
    for (const float value : values)
        m_values.push_back(Limited(value));
    m_values.push_back(m_values.back());
}

float SrgbToLinear(float value)
{
    return value > 0.04045F ? std::pow((value + 0.055F) / 1.055F, 2.4F) : value / 12.92F;
}

float LinearToSrgb(float light)
{
    return light > 0.0031308F ? 1.055F * std::pow(light, 1 / 2.4F) - 0.055F : 12.92F * light;
}

CToneTable::View SrgbToLinearCurve()
{
    static const CToneTable table(&SrgbToLinear);
    return table.Curve();
}

CToneTable::View LinearToSrgbCurve()
{
    static const CToneTable table(&LinearToSrgb);
    return table.Curve();
}

} // namespace orv
