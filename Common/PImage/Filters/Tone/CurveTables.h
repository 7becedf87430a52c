// The fixed curves of filters and brushes, as tables of `count` entries that run from 0 to `count`.
#pragma once

#include <QPoint>

#include <vector>

namespace orv {

// A smooth curve through points of 0 to 256 both ways, in the order of x.
[[nodiscard]] std::vector<int> BuildCurveTable(const std::vector<QPoint>& points, int count = 256);

[[nodiscard]] std::vector<int> BuildFadedContrastCurveTable(int count = 256);
[[nodiscard]] std::vector<int> BuildLinearCurveTable(int lift, int count = 256); // black becomes `lift`
[[nodiscard]] std::vector<int> BuildContrastCurveTable(int amount, int count = 256);
[[nodiscard]] std::vector<int> BuildToneShiftCurveTable(int amount, int shift, int count = 256); // contrast, off centre

// Lift one part of the tones by `amount`; `range` (0 to 100) says how far that reaches into the others.
[[nodiscard]] std::vector<int> BuildShadowToneCurveTable(int amount, int range, int count = 256);
[[nodiscard]] std::vector<int> BuildMidtoneToneCurveTable(int amount, int count = 256);
[[nodiscard]] std::vector<int> BuildHighlightToneCurveTable(int amount, int range, int count = 256);

// How much each of 256 tones belongs to a part, from 0 to 255.
[[nodiscard]] std::vector<int> BuildShadowWeightTable();
[[nodiscard]] std::vector<int> BuildMidtoneWeightTable();
[[nodiscard]] std::vector<int> BuildHighlightWeightTable();
[[nodiscard]] std::vector<int> BuildPlateauCurveTable(); // 48, but towards both ends

} // namespace orv
