// What the retouching brushes show through their strokes: a part of the picture lightened, blurred, or from elsewhere.
#pragma once

#include "Common/PImage/Drawing/PaintSurface.h"

namespace orv {

class CAirbrushInstructions;

// The settings for which a recorded stroke has no place. It is drawn again with these defaults.
struct BrushEffectSettings {
    int toneReach = 0; // of dodging and burning into the other tones, 0 to 100
    bool useVibrance = false;
    int sharpenRadius = 4, sharpenThreshold = 0;
};

[[nodiscard]] QPoint ToStrokePixel(QPointF fraction, QSize picture);
[[nodiscard]] QPoint GetCloneOffset(const CAirbrushInstructions& stroke, QSize picture); // from the brush to its source

// Of the area's size, from the pixels before the stroke. Parts that were made one by one fit together.
[[nodiscard]] CDIBPtr MakeBrushEffect(const IPaintSurface& surface, const QRect& area,
    const CAirbrushInstructions& stroke, const BrushEffectSettings& settings);

} // namespace orv
