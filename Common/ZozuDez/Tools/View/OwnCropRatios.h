// The ratios that a person has made for crops: one list for Develop and for the filter.
#pragma once

#include <QSize>

#include <optional>
#include <vector>

class QWidget;

namespace orv {

constexpr int MostCropRatio = 10'000;

[[nodiscard]] std::vector<QSize> GetOwnCropRatios();                // the longer side first
[[nodiscard]] std::optional<QSize> AskForCropRatio(QWidget* owner); // which then is in the list
void AskToForgetCropRatios(QWidget* owner);

} // namespace orv
