#include "Common/PImage/Filters/Tone/CurveTables.h"

#include "Common/Utils/CurveSpline.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace orv {

namespace {

std::vector<int> Weights(const std::vector<QPoint>& points)
{
    std::vector<int> table = BuildCurveTable(points);
    for (int& weight : table)
        weight = std::clamp(weight, 0, 255);
    return table;
}

} // namespace

std::vector<int> BuildCurveTable(const std::vector<QPoint>& points, int count)
{
    const CurveSpline curve({points.begin(), points.end()});
    std::vector<int> table(size_t(std::max(count, 0)));
    for (size_t i = 0; i < table.size(); ++i)
        table[i] = int(std::lround(curve.Evaluate(256.0 * double(i) / count) * count / 256));
    return table;
}

std::vector<int> BuildFadedContrastCurveTable(int count)
{
    return BuildCurveTable({{0, 32}, {64, 64}, {192, 224}, {256, 256}}, count);
}

std::vector<int> BuildLinearCurveTable(int lift, int count)
{
    return BuildCurveTable({{0, lift}, {256, 256}}, count);
}

std::vector<int> BuildContrastCurveTable(int amount, int count)
{
    return BuildToneShiftCurveTable(amount, 0, count);
}

std::vector<int> BuildToneShiftCurveTable(int amount, int shift, int count)
{
    const bool isUp = shift > 0;
    const int step = isUp ? shift / 2 : int(shift * 0.8);
    const int low = step > 15 ? step - 15
        : isUp                ? 0
                              : step / 2,
              high = step < -15 ? int((-15 - step) * 2.5)
        : isUp                  ? step / 2
                                : 0;
    return BuildCurveTable({{0, 0}, {std::max(1, 64 + (isUp ? 2 : 1) * step), 64 - amount + low},
                               {std::min(255, 192 + (isUp ? 1 : 2) * step), 192 + amount - high}, {256, 256}},
        count);
}

std::vector<int> BuildShadowToneCurveTable(int amount, int range, int count)
{
    const int end = 192 - int((100 - std::clamp(range, 0, 100)) * 0.92);
    std::vector<int> table = BuildCurveTable({{0, 0}, {64, 64 + amount}, {end, end}, {256, 256}}, count);
    std::iota(table.begin() + end * count / 256, table.end(), end * count / 256);
    return table;
}

std::vector<int> BuildMidtoneToneCurveTable(int amount, int count)
{
    return BuildCurveTable({{0, 0}, {128, 128 + amount}, {256, 256}}, count);
}

std::vector<int> BuildHighlightToneCurveTable(int amount, int range, int count)
{
    const int start = 64 + int((100 - std::clamp(range, 0, 100)) * 0.92);
    std::vector<int> table = BuildCurveTable({{0, 0}, {start, start}, {192, 192 + amount}, {256, 256}}, count);
    std::iota(table.begin(), table.begin() + start * count / 256, 0);
    return table;
}

std::vector<int> BuildShadowWeightTable()
{
    return Weights({{0, 256}, {33, 228}, {66, 128}, {130, 16}, {192, 0}, {256, 0}});
}

std::vector<int> BuildMidtoneWeightTable()
{
    return Weights({{0, 1}, {27, 15}, {55, 66}, {92, 224}, {128, 256}, {160, 224}, {197, 66}, {225, 15}, {256, 0}});
}

std::vector<int> BuildHighlightWeightTable()
{
    return Weights({{0, 0}, {64, 0}, {128, 32}, {176, 128}, {224, 228}, {256, 256}});
}

std::vector<int> BuildPlateauCurveTable()
{
    return Weights({{0, 0}, {48, 32}, {64, 48}, {128, 48}, {192, 48}, {208, 32}, {256, 0}});
}

} // namespace orv
