// The commands for photo discs.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"
#include "Products/Mirell/Chrome/Help.h"

// clang-format off
ORV_COMMAND(2082, NewPhotoDisc, "Put a whole disc into the catalog, so that you find and see its pictures while it lies on the shelf\nAdd a photo disc…", .icon = "disc")
ORV_COMMAND(2383, UpdatePhotoDisc, "Read the disc again: what was added to it comes into the catalog\nUpdate the photo disc…")
ORV_COMMAND(2226, ImportPhotoDisc, "Take over ratings, keywords and thumbnails from the catalog that lies on a disc\nTake over a disc's catalog…")
// clang-format on

namespace Topic {
inline constexpr int PhotoDiscs = 1015;
}
