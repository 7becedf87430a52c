#include "Common/UIControls/Wallpaper/WallpaperPicture.h"

#include "Common/PImage/Scaling.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/OutputPage.h"

#include <QColorSpace>
#include <QPainter>

#include <cmath>

using namespace orv;

namespace {

// What isn't covered stays black. Tiles begin in the upper left corner.
QImage PutOnScreen(const QImage& picture, QSize screen, bool isTiled)
{
    QImage canvas(screen, QImage::Format_RGB32);
    canvas.fill(Qt::black);
    QPainter painter(&canvas);
    if (isTiled)
        painter.fillRect(canvas.rect(), QBrush(picture));
    else
        painter.drawImage((screen.width() - picture.width()) / 2, (screen.height() - picture.height()) / 2, picture);
    return canvas;
}

} // namespace

Result<QImage> MakeWallpaperPicture(const WallpaperOrder& order, QSize screen, const Progress& progress)
{
    const QRectF part = order.part.isEmpty() ? QRectF(0, 0, 1, 1) : order.part;
    const QSize target = RotatedSize(screen, order.turnDegrees);
    const auto image = OpenImageShared(order.path);
    if (!image->CanOpen() || image->SetCurrentPage(order.page) != PlugInOk)
        return Failure(image->GetErrorText().toStdString(), image->GetLastError());

    // Decoded no larger than the screen needs it.
    const QSizeF full(image->GetNativeWidth(), image->GetNativeHeight());
    const QSizeF wanted(full.width() * part.width(), full.height() * part.height());
    const bool isStretched = order.style == WallpaperStyle::Stretched;
    const QSizeF fitted = wanted.scaled(target, isStretched ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio);
    const double scale = std::min(fitted.width() / std::max(wanted.width(), 1.0), 1.0);
    const auto page = MakeOutputPage(*image,
        {.page = order.page,
            .box = {int(std::ceil(full.width() * scale)), int(std::ceil(full.height() * scale))},
            .progress = progress});
    if (!page)
        return tl::unexpected(page.error());

    QImage picture = ToQImage(*page);
    const QRectF cut(part.x() * picture.width(), part.y() * picture.height(), part.width() * picture.width(),
        part.height() * picture.height());
    picture = picture.copy(cut.toAlignedRect() & picture.rect())
                  .transformed(QTransform().rotate(order.turnDegrees))
                  .convertToFormat(QImage::Format_RGB32);
    if (isStretched || order.style == WallpaperStyle::Fitted) {
        const QSize size = picture.size()
                               .scaled(screen, isStretched ? Qt::IgnoreAspectRatio : Qt::KeepAspectRatio)
                               .expandedTo({1, 1});
        if (size != picture.size())
            picture = ToQImage(IP_Resize(FromQImage(picture), size, ResizeKind::Filtered, progress));
    }
    if (picture.isNull())
        return Failure("no memory", PlugInNoMemory);
    picture = PutOnScreen(picture, screen, order.style == WallpaperStyle::Tiled);
    picture.setColorSpace(QColorSpace::SRgb);
    return picture;
}
