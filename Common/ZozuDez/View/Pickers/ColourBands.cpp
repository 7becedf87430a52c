#include "Common/ZozuDez/View/Pickers/ColourBands.h"

#include <lcms2.h>

#include <algorithm>
#include <cmath>
#include <memory>

namespace orv {

float ColorToHueTurns(const QColor& colour)
{
    const auto linear
        = [](double value) { return value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4); };
    const double red = linear(colour.redF()), green = linear(colour.greenF()), blue = linear(colour.blueF());
    const cmsCIEXYZ xyz{0.4124 * red + 0.3576 * green + 0.1805 * blue, 0.2126 * red + 0.7152 * green + 0.0722 * blue,
        0.0193 * red + 0.1192 * green + 0.9505 * blue};
    const cmsViewingConditions viewing{{95.047, 100, 108.883}, 20, 4, AVG_SURROUND, D_CALCULATE};
    const std::unique_ptr<void, void (*)(cmsHANDLE)> model(cmsCIECAM02Init(nullptr, &viewing), cmsCIECAM02Done);
    cmsJCh seen{};
    if (model)
        cmsCIECAM02Forward(model.get(), &xyz, &seen);
    return float(std::fmod((seen.h + 328) / 360, 1.0));
}

HueSegment FindHueSegment(float hueTurns)
{
    constexpr std::array Anchors{0.0, 23.5, 63.5, 111.5, 169.0, 215.0, 270.0, 303.5, 343.5}; // the last is red again
    if (!(hueTurns >= 0))
        return {};
    const double degrees = hueTurns * 360.0;
    const auto nearest = size_t(std::ranges::min_element(Anchors, {}, [&](double anchor) {
        return std::abs(anchor - degrees);
    }) - Anchors.begin());
    const double away = degrees - Anchors[nearest];
    const size_t other = std::abs(away) < 1e-4 ? nearest : (nearest + (away > 0 ? 1 : 8)) % 9;
    if (nearest % 8 == other % 8)
        return {int(nearest % 8), -1, 1, 0};
    const double weight = std::abs((Anchors[other] - degrees) / (Anchors[other] - Anchors[nearest]));
    return {int(nearest % 8), int(other % 8), weight, std::max(1 - weight, 0.0)};
}

std::array<double, 256> MakeGaussianTable(double centre, double base, double amplitude, double sigma)
{
    std::array<double, 256> table{};
    for (size_t tone = 0; tone < table.size(); ++tone)
        table[tone] = amplitude * std::exp(-std::pow(double(tone) - centre, 2) / (2 * sigma * sigma)) + base;
    return table;
}

} // namespace orv
