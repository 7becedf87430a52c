// The mask of a round or cornered shape that lies at any angle, with a soft rim.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"

#include <QPoint>
#include <QSize>

namespace orv {

struct MaskShape {
    QPoint start, end; // of its length, in columns and rows from the bottom
    double width = 0;
    bool isInverted = false; // the shape is white on black; else black on white
    int feather = 0;         // percent
    int roundness = 0;       // 0 is an ellipse; above it a rectangle whose corners get sharper up to 100
};

// 8-bit grey. Empty when stopped and without memory.
[[nodiscard]] CDIBPtr IP_MakeShapeMask(QSize canvas, const MaskShape& shape, const Progress& progress = {});

} // namespace orv
