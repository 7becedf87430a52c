// Dims a picture in place.
#pragma once

#include "Common/PImage/CDIB.h"

namespace orv {

// Halfway towards the colour. Only pictures of 24 bits change, and those of 8, which take its blue.
void IP_TintHalf(const CDIBPtr& picture, ColorQuad colour);

} // namespace orv
