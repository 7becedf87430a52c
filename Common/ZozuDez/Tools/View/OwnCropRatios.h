// The ratios that a person has made for crops: one list for Develop and for the filter.
#pragma once

#include <QSize>
#include <QString>

#include <optional>
#include <vector>

class QWidget;

namespace orv {

constexpr int MostCropRatio = 10'000;

[[nodiscard]] QString NameCropRatio(QSize sides, QChar between = u':'); // "7 : 3"; "2.35 : 1" for 235 and 100
[[nodiscard]] std::vector<QSize> GetOwnCropRatios();                    // the longer side first
[[nodiscard]] std::optional<QSize> AskForCropRatio(QWidget* owner);     // which then is in the list
void AskToForgetCropRatios(QWidget* owner);

} // namespace orv
