// How large a picture wants to be printed, for files that say so beside their EXIF data.
#pragma once

#include <QString>

struct PictureDensity {
    double x = 0, y = 0; // pixels per inch; 0: the file doesn't tell
};
[[nodiscard]] PictureDensity ReadPictureDensity(const QString& path); // of PNG, BMP, PSD and JFIF files
