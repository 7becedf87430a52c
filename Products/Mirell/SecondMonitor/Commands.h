// The commands for the second screen. Each shows its view there, or hides it again.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(22807, PictureOnSecondScreen, "Show the picture large on another screen\nPicture", .icon = "display")
ORV_COMMAND(22811, ThumbnailsOnSecondScreen, "Show the thumbnails on another screen\nThumbnails")
