#pragma once

#include "Common/PImage/CDIBPtr.h"

#include <QSize>

namespace orv {

class CDevelopParams;

// Masks are soft, and the engine stretches them. What a brush keeps to is looked up at this size on the screen and when
// the picture is saved: at another one it would be other places.
[[nodiscard]] QSize GetMaskSize(QSize picture);

// The masks of the local adjustments that have none, from their strokes and gradients. Smart strokes look at `picture`.
void BuildLocalAdjustmentMasks(CDevelopParams& params, QSize size, const CDIBPtr& picture);

} // namespace orv
