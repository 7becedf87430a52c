// The commands for the desktop's wallpaper.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2178, SetWallpaper, "Make the picture the wallpaper of the desktop\nSet as wallpaper")
ORV_COMMAND(21897, StretchWallpaper, "Cover the whole desktop, even if the picture is distorted\nStretched")
ORV_COMMAND(2179, TileWallpaper, "Cover the desktop with small copies of the picture\nTiled")
ORV_COMMAND(2180, RestoreWallpaper, "Bring back the wallpaper that the desktop had before\nBring back the old one")
