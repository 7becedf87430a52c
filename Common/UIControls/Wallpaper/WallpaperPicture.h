// WallpaperPicture: a picture shaped for the screen.
//
// It always covers the screen exactly, since the portal of a desktop takes no wishes, and every desktop shows such a
// picture as it is.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Threads/Parallel.h"

#include <QImage>

enum class WallpaperStyle { Centred, Tiled, Fitted, Stretched };

struct WallpaperOrder {
    QString path;
    WallpaperStyle style = WallpaperStyle::Fitted;
    int page = 0;
    QRectF part = {};    // that is wanted, in shares of the picture's sides; empty: all of it
    int turnDegrees = 0; // full quarters, clockwise
};

// Any thread. The failure is a sentence for people; its code is a PlugInError.
[[nodiscard]] orv::Result<QImage> MakeWallpaperPicture(
    const WallpaperOrder& order, QSize screen, const orv::Progress& progress = {});
