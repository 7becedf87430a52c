// What cropping and resizing make of a picture's size: for the run, and for the tools that show it on the preview.
#pragma once

#include "Common/ZozuDez/Filters/FilterValues.h"

#include <QRect>

// Empty when the settings give none.
[[nodiscard]] QRect GetBatchCropRect(const orv::FilterValues& values, QSize size);

struct BatchResizeTarget {
    QSize canvas, picture; // they differ when bars are added
};
// Nothing when a side would be empty, or larger than any picture may be.
[[nodiscard]] std::optional<BatchResizeTarget> GetBatchResizeTarget(const orv::FilterValues& values, QSize size);

[[nodiscard]] int GetPrintResolution(const orv::FilterValues& resize); // pixels per inch; 0: no print size is set
