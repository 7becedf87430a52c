// SetDesktopWallpaper: a picture becomes the wallpaper of the desktop, and the one from before can be brought back.
//
//     SetDesktopWallpaper(this, {.path = entry->GetPath(), .style = WallpaperStyle::Tiled});
//
// For all programs. Shows its progress and tells failures itself; the picture's file is never touched.
#pragma once

#include "Common/UIControls/Wallpaper/WallpaperPicture.h"

class QWidget;

bool SetDesktopWallpaper(QWidget* owner, const WallpaperOrder& order);

// As it was before this program changed it first. With nothing to bring back it says so and changes nothing.
bool RestoreDesktopWallpaper(QWidget* owner);
