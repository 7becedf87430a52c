#include "Common/Catalog/Convert/OldWhiteBalance.h"

#include "Common/PImage/Develop/Settings/DevelopSettingsText.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

struct Light {
    int temperature, tint;
};

constexpr int s_temperatures[] = {1500, 1920, 2500, 3000, 3500, 4000, 5000, 10000, 50000};
constexpr int FirstTint = -150, TintStep = 50, TintCount = 7;

// clang-format off
constexpr Light s_lights[std::size(s_temperatures)][TintCount] = {
    {{3980, -72}, {4130, -9}, {4500, -3}, {4800, 10}, {5000, 10}, {6000, 28}, {8700, 61}},
    {{4000, -79}, {4370, -56}, {4810, -6}, {5000, 0}, {5210, 12}, {5340, 53}, {5500, 119}},
    {{5440, -70}, {5500, -28}, {5520, -16}, {5500, 7}, {5500, 21}, {6900, 46}, {7390, 122}},
    {{5920, -74}, {6750, -54}, {7000, 9}, {7100, 10}, {7490, 43}, {7560, 54}, {7600, 132}},
    {{6500, -80}, {6600, -28}, {6750, -10}, {6800, 0}, {6900, 30}, {7060, 56}, {13500, 122}},
    {{7060, -104}, {7060, -23}, {7920, 14}, {9050, 27}, {9050, 38}, {9150, 86}, {10000, 125}},
    {{6460, -122}, {7220, -93}, {7310, -7}, {7400, 15}, {7600, 56}, {8500, 80}, {9000, 130}},
    {{9100, -84}, {11950, -41}, {12500, -19}, {13500, 28}, {18000, 70}, {18000, 101}, {18000, 140}},
    {{49923, 0}, {50000, -5}, {50000, 16}, {50000, 50}, {50000, 83}, {50000, 101}, {50000, 150}},
};
// clang-format on

Light Convert(Light old)
{
    const auto* const above = std::ranges::upper_bound(s_temperatures, old.temperature);
    auto row = std::max<ptrdiff_t>(above - s_temperatures - 1, 0);
    if (above != s_temperatures && above != std::end(s_temperatures)
        && old.temperature - *(above - 1) >= *above - old.temperature)
        ++row;
    const int tint = std::clamp(old.tint, FirstTint, FirstTint + (TintCount - 1) * TintStep);
    const int column = (tint - FirstTint) / TintStep;
    const Light here = s_lights[row][column], next = s_lights[row][std::min(column + 1, TintCount - 1)];
    const double part = (tint - FirstTint) % TintStep / double(TintStep);
    const auto move = [&](int from, int to) { return static_cast<int>(from + std::abs(to - from) * part); };
    return {move(here.temperature, next.temperature), move(here.tint, next.tint)};
}

} // namespace

QString ConvertFirstDevelopText(const QString& text)
{
    orv::DevelopSettingsText settings(text);
    if (!settings.UsesAsShotMultipliers()) {
        Light light{};
        static_cast<void>(settings.GetWhiteBalance(light.temperature, light.tint));
        light = Convert(light);
        settings.SetWhiteBalance(light.temperature, light.tint);
    }
    settings.ResetGeometry();
    return settings.GetText();
}
