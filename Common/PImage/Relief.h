// Textures that are pressed into a picture.
#pragma once

#include "Common/PImage/CDIB.h"

namespace orv {

inline constexpr int FlatRelief = 98;

// Brightens a 24-bit picture where the 8-bit relief is above its flat grey, and darkens it below. False for other
// formats, and for a relief that is smaller than the picture.
bool AddReliefToImage(CDIB& image, const CDIB& relief);

} // namespace orv
