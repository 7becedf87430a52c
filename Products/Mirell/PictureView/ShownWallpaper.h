// What is seen in a view as a wallpaper: its page, and the selected part of it if there is a selection.
#pragma once

#include "Common/UIControls/Wallpaper/WallpaperPicture.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"

[[nodiscard]] inline WallpaperOrder MakeShownWallpaper(
    const CImageViewWnd& view, const QString& path, WallpaperStyle style)
{
    const orv::ViewPage& page = view.GetPage();
    const QRectF selected = view.GetSelection();
    const double width = std::max(page.nativeSize.width(), 1), height = std::max(page.nativeSize.height(), 1);
    return {.path = path,
        .style = style,
        .page = page.isAnimated ? 0 : page.page,
        .part = {selected.x() / width, selected.y() / height, selected.width() / width, selected.height() / height}};
}
