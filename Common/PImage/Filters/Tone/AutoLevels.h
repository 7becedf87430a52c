// Measures where a picture's tones begin and end, and stretches them to the full range.
//
// The percentages are of the pixels that may become black and white. What has no range to stretch stays as it is.
#pragma once

#include "Common/PImage/Colour/Rgb.h"
#include "Common/PImage/Filters/Tone/Levels.h"
#include "Common/PImage/ImageHistogram.h"

#include <optional>

namespace orv {

[[nodiscard]] ChannelLevels FindClipLevels(const ImageHistogram& histogram, double darkPercent, double brightPercent,
    ImageHistogram::Channel channel = ImageHistogram::Luminance);
[[nodiscard]] RgbLevels FindClipLevelsRGB(const ImageHistogram& histogram, double darkPercent, double brightPercent);
[[nodiscard]] ChannelLevels ToWholeLevels(ChannelLevels levels); // for pages and actions, which have no finer ones

struct ShadowHighlightColors {
    Rgb dark, bright; // as deep as the picture
};
// The mean colours of the darkest and the brightest pixels that are left. Nothing without memory.
[[nodiscard]] std::optional<ShadowHighlightColors> FindShadowHighlightColors(
    const CDIBPtr& picture, double darkPercent, double brightPercent);

// The percentage for a strength from -51 to 49.
[[nodiscard]] double ExposureClipPercentFromStrength(int centredStrength);

// The stops that bring the bright end to white.
[[nodiscard]] double EstimateAutoExposure(const ImageHistogram& histogram, double brightPercent = 0.1);

struct AutoLevelsOptions {
    double darkPercent = 0.1, brightPercent = 0.1;
    const ImageHistogram* pHistogram = nullptr; // of the whole picture; null: that of the source
    bool showClipping = false;
};
// By the brightness, which keeps the colours; and channel by channel. Results as those of IP_ApplyLevels.
[[nodiscard]] CDIBPtr IP_AutoLevelsGray(
    const CDIBPtr& source, const AutoLevelsOptions& options, const Progress& progress = {});
[[nodiscard]] CDIBPtr IP_AutoLevels(
    const CDIBPtr& source, const AutoLevelsOptions& options, const Progress& progress = {});

} // namespace orv
