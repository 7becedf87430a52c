// Pixel buffers onto anything that a QPainter draws on: prints, thumbnails, previews in dialogs.
//
// Views of whole pictures have their own, faster way: Pixels/PictureDraw.h.
#pragma once

#include "Common/PImage/CDIBPtr.h"

#include <QColor>

class QPainter;
class QRect;

namespace orv {

// Stretches the picture to `target`. See-through parts show the painter's ground, or `background` when it is valid.
// False when there was nothing to draw or no memory.
bool IP_DrawDIB(const CDIBPtr& dib, QPainter& painter, const QRect& target, const QColor& background = {});

} // namespace orv
