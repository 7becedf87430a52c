// What is drawn around thumbnails: folders with their first pictures, and shadows.
#pragma once

#include "Products/Mirell/FileList/IThumbnailInterface.h"

class QPainter;

// A folder without `contents` is a mere shape.
void DrawFolder(QPainter& painter, const QRect& box, const QImage& contents, const ThumbnailLook& look);
void DrawFolderName(QPainter& painter, const QRect& box, const QString& name); // on it, where cells have no names

void DrawDropShadow(QPainter& painter, const QRect& rect); // right of it and below
