// What text and watermark have beside their rows: their places on a picture, which people also drag.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/ZozuDez/Filters/FilterRow.h"

#include <QRect>

inline constexpr auto TextOverlayKey = ".Text.Text@value"; // its fields are filled in for each picture

[[nodiscard]] QRect GetTextBox(const orv::FilterValues& values, QSize picture);
// The settings that put it there, told from the nearer sides.
[[nodiscard]] orv::FilterValues PlaceTextBox(orv::FilterValues values, const QRect& wanted, QSize picture);

inline constexpr auto WatermarkPathKey = ".Image.File@path";
inline constexpr auto BuiltInWatermark = "[Mirell]"; // in the place of a path

[[nodiscard]] orv::CDIBPtr LoadWatermark(const QString& path); // empty when it is gone or damaged; any thread
[[nodiscard]] QRect GetWatermarkPlace(const orv::FilterValues& values, QSize mark, QSize picture);

[[nodiscard]] std::vector<orv::FilterChoice> OverlayBlendModes(int first); // the number of Normal
