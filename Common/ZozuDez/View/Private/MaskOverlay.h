// Paints a grey mask over the picture: as marching ants, or as a veil. Only what is in the area is looked at.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/ZozuDez/View/CEditDIBView.h"

namespace orv {

struct MaskOverlay {
    CDIBPtr mask;        // of 8 or 16 bits
    QTransform toScreen; // from its pixels, counted from the top left
    MaskOverlayStyle style;
    int feathering = 0; // pixels of the screen
    int antsPhase = 0;
};

// The painter and the area count in pixels of the screen.
void PaintMaskOverlay(QPainter& painter, const MaskOverlay& overlay, const QRect& area);

} // namespace orv
