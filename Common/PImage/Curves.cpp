#include "Common/PImage/Curves.h"

#include <algorithm>
#include <cmath>

namespace orv {

std::array<uint8_t, 256> IP_MakeTrapezoidTable(double a, double b, double c, double d)
{
    std::array<uint8_t, 256> table{};
    for (int i = 0; i < 256; ++i)
        table[size_t(i)] = uint8_t(i < a ? 0
                : i < b                  ? (i - a) / (b - a) * 255
                : i <= c                 ? 255
                : i < d                  ? 255 - (i - c) / (d - c) * 255
                                         : 0);
    return table;
}

std::vector<float> IP_MakeGaussianCurve(float centre, float base, float height, float width, int count)
{
    std::vector<float> curve(size_t(std::max(count, 0)));
    for (size_t i = 0; i < curve.size(); ++i) {
        const float away = float(i) - centre;
        curve[i] = base + height * std::exp(-away * away / (2 * width * width));
    }
    return curve;
}

int AmountToRadius(double amount, int maximum)
{
    const double x = std::floor(std::clamp(amount, 0.0, 1.0) * 100);
    if (x < 1)
        return 0;
    // The natural spline through (1, 1), (25, k) and (100, maximum).
    const double k = std::min(maximum / 4, 100);
    const double before = 24, after = 75;
    const double bend = 3 * ((maximum - k) / after - (k - 1) / before) / (before + after); // second derivative at 25
    const bool isLeft = x <= 25;
    const double width = isLeft ? before : after, part = isLeft ? (x - 1) / before : (100 - x) / after;
    const double end = isLeft ? 1 : maximum;
    return int(end + (k - end) * part + (part * part * part - part) * bend * width * width / 6 + 1e-9);
}

int DiagonalFraction(QSize size, double fraction)
{
    return std::max(1, int(std::floor(std::hypot(size.width(), size.height())) * fraction));
}

double SliderToLogScale(int low, int position, int high)
{
    const int steps = high - low - 2;
    return std::pow(10, double(position - low - 1) * 2 / (steps ? steps : 1) - 1);
}

ColorQuad OffsetColor(ColorQuad colour, int offset)
{
    const auto moved = [&](uint8_t value) { return uint8_t(std::clamp(value + offset, 0, 255)); };
    return {moved(colour.blue), moved(colour.green), moved(colour.red), colour.reserved};
}

void IP_MarkClipping(int& red, int& green, int& blue, int most, int shadows, int highlights)
{
    const auto count = [&](const auto& test) { return int(test(red)) + int(test(green)) + int(test(blue)); };
    const int burnt = count([&](int value) { return value >= highlights; });
    const int drowned = burnt ? 0 : count([&](int value) { return value <= shadows; });
    const float mark = float(burnt + drowned) / 3;
    for (int* value : {&red, &green, &blue}) {
        const bool isMarked = (burnt && value == &red) || (drowned && value == &green);
        *value = int(std::lround(float(*value) * (1 - mark) + (isMarked ? float(most) * mark : 0)));
    }
}

} // namespace orv
