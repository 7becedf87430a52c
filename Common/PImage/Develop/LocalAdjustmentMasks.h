#pragma once

#include "Common/PImage/CDIBPtr.h"

#include <QSize>

namespace orv {

class CDevelopParams;

// The masks of the local adjustments that have none, from their strokes and gradients. Smart strokes look at `picture`.
void BuildLocalAdjustmentMasks(CDevelopParams& params, QSize size, const CDIBPtr& picture);

} // namespace orv
