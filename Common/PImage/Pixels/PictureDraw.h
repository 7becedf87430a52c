// Draws pixel buffers onto the screen at any scale: the innermost part of every picture view.
//
// Made smaller, each pixel is the average of what it covers; made larger, pixels blend into each other or stay
// squares. Only the asked part is touched, spread over all cores.
#pragma once

#include "Common/PImage/CDIB.h"

class QImage;

namespace orv {

enum class Enlarging { Smooth, Squares, Quick }; // Quick: one pixel for each, made smaller too

// `target` has the format RGB32. `place`: where the whole picture lies in it, mostly beyond its edges when zoomed in.
// `area` is the part of the target to fill; what the picture doesn't cover stays. The buffer has 24 bits or 8-bit grey.
void DrawPicture(const CDIB& dib, const QRect& place, QImage& target, const QRect& area, Enlarging enlarging);

} // namespace orv
